import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreQuestionText, readOriginal } from '@core/question/classes/layouts';
import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

const template = `
    @if (layout(); as layout) {
        <core-question-text class="addon-qtype-gaps" [text]="layout.text" [context]="context()" />
    }
`;

/** Words to choose, where the site put them into the text. */
@Component({
    selector: 'addon-qtype-gapselect',
    template,
    styleUrl: './qtype.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreQuestionTextComponent],
})
export class AddonQtypeGapSelectComponent extends CoreQuestionBaseComponent<CoreQuestionText> {
    protected override read(question: CoreQuestionRecord): CoreQuestionText {
        return readOriginal(question, '.qtext');
    }
}

/** Small questions, where the site put them into the text. */
@Component({
    selector: 'addon-qtype-multianswer',
    template,
    styleUrl: './qtype.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreQuestionTextComponent],
})
export class AddonQtypeMultiAnswerComponent extends CoreQuestionBaseComponent<CoreQuestionText> {
    protected override read(question: CoreQuestionRecord): CoreQuestionText {
        return readOriginal(question, '.formulation');
    }
}
