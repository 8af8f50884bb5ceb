import { ChangeDetectionStrategy, Component } from '@angular/core';

import { CoreQuestionMatchLayout, readMatch } from '@core/question/classes/layouts';
import { CoreQuestionBaseComponent } from '@core/question/classes/question-component';
import { CoreQuestionTextComponent } from '@core/question/components/text';
import type { CoreQuestionRecord } from '@core/question/providers/records';

import { AddonQtypeCorrectMarkComponent } from './correct-mark';
import { AddonQtypeSelectComponent } from './select';

@Component({
    selector: 'addon-qtype-match',
    template: `
        @if (layout(); as layout) {
            <core-question-text [text]="layout.text" [context]="context()" />
            <div class="addon-qtype-match-container">
                @for (row of layout.rows; track row.name) {
                    <div class="addon-qtype-match-row">
                        <core-question-text
                            [id]="'addon-qtype-match-question-' + row.id"
                            [text]="row.text"
                            [context]="context()"
                        />
                        <addon-qtype-select [select]="row" [labelledBy]="'addon-qtype-match-question-' + row.id" />
                        <addon-qtype-correct-mark [isCorrect]="row.isCorrect" />
                    </div>
                }
            </div>
        }
    `,
    styleUrl: './qtype.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypeCorrectMarkComponent, AddonQtypeSelectComponent, CoreQuestionTextComponent],
})
export class AddonQtypeMatchComponent extends CoreQuestionBaseComponent<CoreQuestionMatchLayout> {
    protected override read(question: CoreQuestionRecord): CoreQuestionMatchLayout {
        return readMatch(question);
    }
}
