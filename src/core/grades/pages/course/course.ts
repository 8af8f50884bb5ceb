import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';

import { CoreHeaderComponent } from '@components/header/header';

import { CoreGradesCourseComponent } from '../../components/course/course';
import { CoreGradesTitleComponent } from '../../components/title/title';

/** The grades of one user in one course. */
@Component({
    selector: 'page-core-grades-course',
    template: `
        <core-header><core-grades-title pageTitle [courseId]="id()" /></core-header>
        <core-grades-course [courseId]="id()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreGradesCourseComponent, CoreGradesTitleComponent, CoreHeaderComponent],
})
export class CoreGradesCoursePage {
    readonly courseId = input<number>();
    /** Whoever has a record of the course may give that; only its id is read. */
    readonly course = input<{ id: number }>();
    readonly userId = input<number>();

    protected readonly id = computed(() => Number(this.course()?.id ?? this.courseId()));
}
