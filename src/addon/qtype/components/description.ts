import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreQuestionText, readText } from '@core/question/classes/layouts';
import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { findNamedValue } from '@core/question/classes/question-html';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionNamedValue, CoreQuestionRecord } from '@core/question/providers/records';

interface Layout extends CoreQuestionText {
    /** Should the site's page have more than one of them, as the behaviour takes the first. */
    seenInput?: CoreQuestionNamedValue;
}

@Component({
    selector: 'addon-qtype-description',
    template: `
        @if (layout(); as layout) {
            @if (layout.seenInput; as seen) {
                <input type="hidden" [name]="seen.name" [value]="seen.value" />
            }
            <core-question-text [text]="layout.text" [context]="context()" />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreQuestionTextComponent],
})
export class AddonQtypeDescriptionComponent extends CoreQuestionBaseComponent<Layout> {
    protected override read(question: CoreQuestionRecord): Layout {
        const { text } = readText(question);

        return { text, seenInput: findNamedValue(question.html, 'input[type="hidden"][name*=seen]') };
    }
}
