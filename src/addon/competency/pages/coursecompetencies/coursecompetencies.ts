import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreHeaderComponent } from '@components/header/header';
import { toId } from '@singletons/to-id';

import { AddonCompetencyCourseComponent } from '../../components/course/course';

/** The competencies of a course, as one person has them. */
@Component({
    selector: 'page-addon-competency-coursecompetencies',
    template: `
        <core-header [heading]="'addon.competency.coursecompetencies' | translate" />
        <addon-competency-course [courseId]="courseId()" [userId]="userId()" />
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonCompetencyCourseComponent, CoreHeaderComponent, TranslatePipe],
})
export class AddonCompetencyCourseCompetenciesPage {
    readonly courseId = input.required({ transform: Number });
    readonly userId = input(undefined, { transform: toId });
}
