import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreInputErrorsComponent } from '@components/input-errors/input-errors';
import { CoreMarkRequiredComponent } from '@components/mark-required/mark-required';
import { CoreFormatTextDirective } from '@directives/format-text';
import { AddonModWorkshopAssessmentStrategyComponentBase } from '../../../classes/strategy-component';
import { AddonModWorkshopCriterionComponent } from '../../../components/criterion/criterion';

/** Reviewers choose the level of each criterion that fits. */
@Component({
    selector: 'addon-mod-workshop-assessment-strategy-rubric',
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
            >
                <fieldset class="core-field" [disabled]="!edit()">
                    <legend [core-mark-required]="edit()">
                        {{ 'addon.mod_workshop_assessment_rubric.chooselevel' | translate }}
                    </legend>
                    @for (level of field.fields; track level.number) {
                        <label class="core-field-check">
                            <input
                                type="radio"
                                [name]="'chosenlevelid_' + index"
                                [checked]="'' + value['chosenlevelid'] === '' + level['levelid']"
                                (change)="value['chosenlevelid'] = level['levelid']"
                            />
                            <core-format-text
                                [text]="$any(level['definition'])"
                                contextLevel="module"
                                [contextInstanceId]="moduleId()"
                                [courseId]="courseId()"
                            />
                        </label>
                    }
                    <core-input-errors [errorText]="fieldErrors()['chosenlevelid_' + index]" />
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
export class AddonModWorkshopAssessmentStrategyRubricComponent extends AddonModWorkshopAssessmentStrategyComponentBase {}
