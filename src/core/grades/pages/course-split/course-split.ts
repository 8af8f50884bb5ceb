import { ChangeDetectionStrategy, Component, input } from '@angular/core';

import { CoreHeaderComponent } from '@components/header/header';
import { CoreSplitViewComponent } from '@components/split-view/split-view';

import { CoreGradesCourseComponent } from '../../components/course/course';
import { CoreGradesTitleComponent } from '../../components/title/title';

/** The grades of one user in one course, and one of them beside the table. */
@Component({
    selector: 'page-core-grades-course-split',
    template: `
        <core-header><core-grades-title pageTitle [courseId]="courseId()" /></core-header>
        <core-split-view>
            <core-grades-course [courseId]="courseId()" [userId]="userId()" [gradeId]="gradeId()" />
        </core-split-view>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreGradesCourseComponent, CoreGradesTitleComponent, CoreHeaderComponent, CoreSplitViewComponent],
})
export class CoreGradesCourseSplitPage {
    readonly courseId = input.required<number>();
    readonly userId = input<number>();
    readonly gradeId = input<number>();
}
