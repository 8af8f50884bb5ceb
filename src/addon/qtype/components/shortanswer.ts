import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreQuestionInputLayout, readInput } from '@core/question/classes/layouts';
import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import { AddonQtypeAnswerInputComponent } from './answer-input';

@Component({
    selector: 'addon-qtype-shortanswer',
    template: `
        @if (layout(); as layout) {
            <core-question-text class="addon-qtype-shortanswer-text" [text]="layout.text" [context]="context()" />
            @if (!layout.input.isInline) {
                <addon-qtype-answer-input [input]="layout.input" />
            }
        }
    `,
    styleUrl: './qtype.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypeAnswerInputComponent, CoreQuestionTextComponent],
})
export class AddonQtypeShortAnswerComponent extends CoreQuestionBaseComponent<CoreQuestionInputLayout> {
    protected override read(question: CoreQuestionRecord): CoreQuestionInputLayout {
        const { text, input } = readInput(question);

        return { text, input };
    }
}
