import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreQuestionChoiceLayout, readChoices } from '@core/question/classes/layouts';
import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import { AddonQtypeCorrectMarkComponent } from './correct-mark';

@Component({
    selector: 'addon-qtype-multichoice',
    template: `
        @if (layout(); as layout) {
            <core-question-text [text]="layout.text" [context]="context()" />
            <fieldset>
                @if (layout.prompt) {
                    <legend><core-question-text [text]="layout.prompt" [context]="context()" /></legend>
                }
                @for (option of layout.options; track option.id) {
                    <label class="core-field-check">
                        <input
                            [type]="layout.multi ? 'checkbox' : 'radio'"
                            [name]="option.name"
                            [value]="option.value"
                            [checked]="option.checked"
                            [disabled]="option.disabled"
                        />
                        <core-question-text [text]="option.text" [context]="context()" />
                        <addon-qtype-correct-mark [isCorrect]="option.isCorrect" />
                    </label>
                    @if (option.feedback) {
                        <core-question-text class="addon-qtype-feedback" [text]="option.feedback" [context]="context()" />
                    }
                }
                @if (layout.clear; as clear) {
                    <label class="core-field-check addon-qtype-clear">
                        <input type="radio" [name]="clear.name" [value]="clear.value" />
                        {{ clear.text }}
                    </label>
                }
            </fieldset>
        }
    `,
    styleUrl: './qtype.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypeCorrectMarkComponent, CoreQuestionTextComponent],
})
export class AddonQtypeMultichoiceComponent extends CoreQuestionBaseComponent<CoreQuestionChoiceLayout> {
    protected override read(question: CoreQuestionRecord): CoreQuestionChoiceLayout {
        return readChoices(question);
    }
}
