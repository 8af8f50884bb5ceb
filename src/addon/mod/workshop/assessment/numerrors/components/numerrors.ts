import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@directives/format-text';
import { AddonModWorkshopAssessmentStrategyComponentBase } from '../../../classes/strategy-component';
import { AddonModWorkshopCriterionComponent } from '../../../components/criterion/criterion';

/** Reviewers say of each criterion whether it is met, and may write something. */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy-numerrors',
    template: `
        @for (field of criteria(); track field.number) {
            @let index = field.number - 1;
            @let value = selectedValues()[index];
            <addon-mod-workshop-criterion
                [field]="field"
                [value]="value"
                [edit]="edit()"
                [moduleId]="moduleId()"
                [courseId]="courseId()"
                [commentLabel]="
                    'addon.mod_workshop_assessment_numerrors.dimensioncommentfor' | translate: { $a: field['dimtitle'] }
                "
            >
                <fieldset class="core-field" [disabled]="!edit()">
                    <legend [core-mark-required]="edit()">
                        {{ 'addon.mod_workshop.yourassessmentfor' | translate: { $a: field['dimtitle'] } }}
                    </legend>
                    @for (grade of [-1, 1]; track grade) {
                        <label class="core-field-check">
                            <input
                                type="radio"
                                [name]="'grade_' + index"
                                [checked]="+$any(value['grade']) === grade"
                                (change)="value['grade'] = grade"
                            />
                            <core-format-text [text]="$any(field[grade < 0 ? 'grade0' : 'grade1'])" [filter]="false" />
                        </label>
                    }
                    <core-input-errors [errorText]="fieldErrors()['grade_' + index]" />
                </fieldset>
            </addon-mod-workshop-criterion>
        }
    `,
    styleUrl: '../../choices.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModWorkshopCriterionComponent,
        CoreFormatTextDirective,
        CoreInputErrorsComponent,
        CoreMarkRequiredComponent,
        TranslatePipe,
    ],
})
export class AddonModWorkshopAssessmentStrategyNumErrorsComponent extends AddonModWorkshopAssessmentStrategyComponentBase {}
