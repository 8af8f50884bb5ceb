import { ChangeDetectionStrategy, Component, effect, inject, input, signal, untracked } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { TranslatePipe } from '@ngx-translate/core';

import { injectOpeningNav } from '@components/split-view/split-view-ref';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreCourseOpening } from '@core/course/opening/opening';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreNamePipe } from '@pipes/name';

import { EnrolmentType } from '../../constants';
import { CoreCoursesProvider } from '../../providers/courses';
import { CoreCoursesCatalogueCourse } from '../../providers/records';
import { CoreCoursesCourseNameComponent } from '../course-name/course-name';

/** A way into a course, as a mark on its row. */
export interface CoreCoursesEnrolmentBadge {
    /** Key of a text. */
    name: string;
    icon: string;
}

const BADGES: Record<string, CoreCoursesEnrolmentBadge> = {
    [EnrolmentType.self]: { name: 'core.courses.selfenrolment', icon: 'enter-outline' },
    [EnrolmentType.guest]: { name: 'core.courses.allowguests', icon: 'person-outline' },
    [EnrolmentType.paypal]: { name: 'core.courses.paypalaccepted', icon: 'card-outline' },
};
const NOT_ENROLLABLE: CoreCoursesEnrolmentBadge = { name: 'core.courses.notenrollable', icon: 'lock-closed-outline' };

/** One course of the catalogue as a row: it opens the course, or shows how to get in. */
@Component({
    selector: 'core-courses-course-list-item',
    template: `
        @let item = course();
        <ion-item
            button
            [detail]="true"
            [class.core-course-invisible]="item.visible === 0"
            [title]="item.displayname || item.fullname | coreName"
            (click)="openCourse(item)"
        >
            <core-icon slot="start" name="school-outline" fixed-width />
            <ion-label class="ion-text-wrap">
                <core-courses-course-name [course]="item" />
                @if (showCategory() && item.categoryname) {
                    <p>{{ item.categoryname | coreName }}</p>
                }
            </ion-label>
            @for (badge of enrollment(); track badge.icon) {
                <core-icon
                    slot="end"
                    class="core-course-way"
                    [name]="badge.icon"
                    [label]="badge.name | translate"
                    [title]="badge.name | translate"
                />
            }
        </ion-item>
    `,
    styles: `
        :host {
            display: block;
        }

        core-icon[slot] {
            color: var(--core-text-quiet);
            font-size: 22px;
        }

        .core-course-way {
            margin-inline: var(--core-space-2) 0;
            font-size: 20px;
        }

        .core-course-invisible {
            opacity: 0.5;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreNamePipe, CoreCoursesCourseNameComponent, CoreIconComponent, IonItem, IonLabel, TranslatePipe],
})
export class CoreCoursesCourseListItemComponent {
    readonly course = input.required<CoreCoursesCatalogueCourse>();
    /** Whether the row says which category the course is in. */
    readonly showCategory = input(true);

    readonly isEnrolled = signal(false);
    /** The ways in, once it is known that the user is not. */
    readonly enrollment = signal<CoreCoursesEnrolmentBadge[]>([]);

    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly courses = inject(CoreCoursesProvider);
    protected readonly screen = new CoreContentScreen(
        () => this.load(),
        ({ cacheKey }) => cacheKey === this.courses.getUserCoursesCacheKey(),
    );
    private readonly getNav = injectOpeningNav();

    constructor() {
        // Another record of the course comes when the list is read anew.
        effect(() => {
            this.course();
            untracked(() => void this.load());
        });
        this.screen.on(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, ({ added, removed }) => {
            if ([...added, ...removed].includes(this.course().id)) {
                void this.load();
            }
        });
    }

    @CoreReads()
    private async load(): Promise<void> {
        try {
            await this.courses.getUserCourse(this.course().id);
            this.isEnrolled.set(true);
            this.enrollment.set([]);
        } catch {
            this.isEnrolled.set(false);
            const badges = (this.course().enrollmentmethods ?? []).flatMap((method) => BADGES[method] ?? []);
            this.enrollment.set(badges.length ? badges : [NOT_ENROLLABLE]);
        }
    }

    protected openCourse(course: CoreCoursesCatalogueCourse): void {
        if (this.isEnrolled()) {
            void this.courseOpening.showCourse(this.getNav(), course);
        } else {
            void this.getNav()?.push('CoreCoursesCoursePreviewPage', { course });
        }
    }
}
