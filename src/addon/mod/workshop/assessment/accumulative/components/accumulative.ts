import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import type { CoreGradesMenuItem } from '@core/grades/providers/records';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModWorkshopAssessmentStrategyComponentBase } from '../../../classes/strategy-component';
import { AddonModWorkshopCriterionComponent } from '../../../components/criterion/criterion';
import type { AddonModWorkshopFormField } from '../../../providers/records';

/** Reviewers give points, or a word of a scale, for each criterion, and may write something. */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy-accumulative',
    template: `
        @for (field of criteria(); track field.number) {
            @let index = field.number - 1;
            @let value = selectedValues()[index];
            <addon-mod-workshop-criterion
                [form]="this"
                [field]="field"
                [value]="value"
                [commentLabel]="
                    'addon.mod_workshop_assessment_accumulative.dimensioncommentfor' | translate: { $a: field['dimtitle'] }
                "
            >
                @let label =
                    'addon.mod_workshop_assessment_accumulative.dimensiongradefor' | translate: { $a: field['dimtitle'] };
                @if (edit()) {
                    <div class="core-field">
                        <label [for]="id + '-' + index" core-mark-required="true">{{ label }}</label>
                        <select
                            required
                            [id]="id + '-' + index"
                            [attr.aria-invalid]="!!fieldErrors()['grade_' + index]"
                            (change)="value['grade'] = +$any($event.target).value"
                        >
                            @for (grade of $any(field['grades']); track grade.value) {
                                <option [value]="grade.value" [selected]="grade.value === value['grade']">
                                    {{ grade.label }}
                                </option>
                            }
                        </select>
                        <core-input-errors [errorText]="fieldErrors()['grade_' + index]" />
                    </div>
                } @else {
                    <p>{{ 'core.labelled' | translate: { label, value: getGrade(field, value['grade']) } }}</p>
                }
            </addon-mod-workshop-criterion>
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModWorkshopCriterionComponent, CoreInputErrorsComponent, CoreMarkRequiredComponent, TranslatePipe],
})
export class AddonModWorkshopAssessmentStrategyAccumulativeComponent extends AddonModWorkshopAssessmentStrategyComponentBase {
    protected readonly id = `addon-mod-workshop-grade-${inject(CoreUtilsProvider).getUniqueId('AddonModWorkshopGrade')}`;

    /** The label of a grade in the menu of a criterion. */
    protected getGrade(field: AddonModWorkshopFormField, value: unknown): string {
        const grades = field['grades'] as CoreGradesMenuItem[];

        return grades.find((grade) => grade.value === value)?.label ?? '';
    }
}
