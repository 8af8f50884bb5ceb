import { ChangeDetectionStrategy, Component, computed } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreQuestionPartComponent } from '@core/question/classes/question-component';

/** Asks how certain people are of an answer. */
@Component({
    selector: 'addon-qbehaviour-deferredcbm',
    template: `
        @if (options().length) {
            <fieldset>
                <legend class="addon-qbehaviour-deferredcbm-certainty-title">{{ 'core.question.certainty' | translate }}</legend>
                @for (option of options(); track option.value) {
                    <label class="core-field-check">
                        <input
                            type="radio"
                            [name]="option.name"
                            [value]="option.value"
                            [checked]="option.value === question().behaviourCertaintySelected"
                            [disabled]="option.disabled"
                        />
                        {{ option.text }}
                    </label>
                }
            </fieldset>
        }
    `,
    styles: `
        fieldset {
            margin: var(--core-space-4) 0 0;
            padding: 0;
            border: 0;
        }

        legend {
            padding: 0;
            font-weight: 600;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [TranslatePipe],
})
export class AddonQbehaviourDeferredCBMComponent extends CoreQuestionPartComponent {
    protected readonly options = computed(() => this.question().behaviourCertaintyOptions ?? []);
}
