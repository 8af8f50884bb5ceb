import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';

import { AddonCourseCompletionReportComponent } from '../../components/report/report';

/** How far one user is with a course. */
@Component({
    selector: 'page-addon-course-completion-report',
    template: `
        <core-header [heading]="'addon.coursecompletion.coursecompletion' | translate" />
        <addon-course-completion-report [courseId]="courseId()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCourseCompletionReportComponent, CoreHeaderComponent, TranslatePipe],
})
export class AddonCourseCompletionReportPage {
    readonly courseId = input.required<number>();
    readonly userId = input<number>();
}
