import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { AddonModWorkshopAssessmentStrategyComponentBase } from '../../../classes/strategy-component';
import { AddonModWorkshopChoiceComponent, AddonModWorkshopLevel } from '../../../components/choice/choice';
import { AddonModWorkshopCriterionComponent } from '../../../components/criterion/criterion';

/** Reviewers choose the level of each criterion that fits. */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy-rubric',
    template: `
        @for (field of criteria(); track field.number) {
            @let index = field.number - 1;
            @let value = selectedValues()[index];
            <addon-mod-workshop-criterion [form]="this" [field]="field" [value]="value">
                <addon-mod-workshop-choice
                    [label]="'addon.mod_workshop_assessment_rubric.chooselevel' | translate"
                    [levels]="levels()[$index]"
                    [chosen]="+$any(value['chosenlevelid'])"
                    [edit]="edit()"
                    [error]="fieldErrors()['chosenlevelid_' + index]"
                    [moduleId]="moduleId()"
                    [courseId]="courseId()"
                    (choose)="value['chosenlevelid'] = $event"
                />
            </addon-mod-workshop-criterion>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopChoiceComponent, AddonModWorkshopCriterionComponent, TranslatePipe],
})
export class AddonModWorkshopAssessmentStrategyRubricComponent extends AddonModWorkshopAssessmentStrategyComponentBase {
    protected readonly levels = computed(() =>
        this.criteria().map(({ fields = [] }) =>
            fields.map(({ definition, levelid }): AddonModWorkshopLevel => ({
                value: Number(levelid),
                text: String(definition ?? ''),
            })),
        ),
    );
}
