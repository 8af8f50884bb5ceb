import { ChangeDetectionStrategy, Component, computed, DestroyRef, effect, inject, input, untracked } from '@angular/core';
import { readFlag } from '@singletons/flag';

import { CoreCoursesUserCourse } from '../../providers/records';
import { CoreCoursesCourseCardComponent } from '../course-card/course-card';
import { CoreCoursesGrowingList, CoreCoursesListEndComponent } from '../list-end/list-end';

/** For how long a shape that went counts as still there, in milliseconds. */
const CHANGE_TIME = 1500;
/** When the last shape of a list went without its courses: another one takes its place. */
let shapeWentAt = -CHANGE_TIME;

/** A list of courses as cards; while there is none yet, the shape of what comes. */
@Component({
    selector: 'core-courses-course-grid',
    template: `
        @if (courses()) {
            @for (course of list.shown(); track course.id) {
                <core-courses-course-card [course]="course" [showAll]="showAll()" [showDownload]="showDownload()" />
            }
            @if (list.hasMore()) {
                <core-courses-list-end (near)="list.grow()" />
            }
        } @else {
            @for (card of [1, 2, 3, 4, 5, 6]; track card) {
                <div class="core-courses-shape" aria-hidden="true"><span></span><span></span></div>
            }
        }
    `,
    styleUrl: './course-grid.scss',
    host: { '[attr.aria-busy]': '!courses()', '[class.core-courses-goes-on]': 'goesOn' },
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCoursesCourseCardComponent, CoreCoursesListEndComponent],
})
export class CoreCoursesCourseGridComponent {
    readonly courses = input<readonly CoreCoursesUserCourse[]>();
    readonly showAll = input(false, { transform: readFlag });
    readonly showDownload = input(true, { transform: readFlag });

    /** Whether people saw the shape a moment ago on the screen before this one. It must not fade in again. */
    protected readonly goesOn = performance.now() - shapeWentAt < CHANGE_TIME;

    protected readonly list = new CoreCoursesGrowingList(
        computed(() => this.courses() ?? []),
        true,
    );

    constructor() {
        inject(DestroyRef).onDestroy(() => (shapeWentAt = this.courses() ? shapeWentAt : performance.now()));
        let before: readonly CoreCoursesUserCourse[] = [];
        effect(() => {
            const courses = this.courses() ?? [];
            // After a change of one course the list comes anew: whoever has scrolled down to it stays there.
            const isSameList = courses[0]?.id === before[0]?.id && Math.abs(courses.length - before.length) <= 1;
            before = courses;
            if (!isSameList) {
                untracked(() => this.list.restart());
            }
        });
    }
}
