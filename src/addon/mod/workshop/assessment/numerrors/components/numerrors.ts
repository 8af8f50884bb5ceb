import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { AddonModWorkshopAssessmentStrategyComponentBase } from '../../../classes/strategy-component';
import { AddonModWorkshopChoiceComponent, AddonModWorkshopLevel } from '../../../components/choice/choice';
import { AddonModWorkshopCriterionComponent } from '../../../components/criterion/criterion';

/** Reviewers say of each criterion whether it is met, and may write something. */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy-numerrors',
    template: `
        @for (field of criteria(); track field.number) {
            @let index = field.number - 1;
            @let value = selectedValues()[index];
            <addon-mod-workshop-criterion
                [form]="this"
                [field]="field"
                [value]="value"
                [commentLabel]="
                    'addon.mod_workshop_assessment_numerrors.dimensioncommentfor' | translate: { $a: field['dimtitle'] }
                "
            >
                <addon-mod-workshop-choice
                    [label]="'addon.mod_workshop.yourassessmentfor' | translate: { $a: field['dimtitle'] }"
                    [levels]="levels()[$index]"
                    [chosen]="+$any(value['grade'])"
                    [edit]="edit()"
                    [error]="fieldErrors()['grade_' + index]"
                    [filter]="false"
                    [moduleId]="moduleId()"
                    [courseId]="courseId()"
                    (choose)="value['grade'] = $event"
                />
            </addon-mod-workshop-criterion>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopChoiceComponent, AddonModWorkshopCriterionComponent, TranslatePipe],
})
export class AddonModWorkshopAssessmentStrategyNumErrorsComponent extends AddonModWorkshopAssessmentStrategyComponentBase {
    protected readonly levels = computed(() =>
        this.criteria().map((field) =>
            [-1, 1].map((value): AddonModWorkshopLevel => ({
                value,
                text: String(field[value < 0 ? 'grade0' : 'grade1'] ?? ''),
            })),
        ),
    );
}
