import { ChangeDetectionStrategy, Component, computed, input } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { CoreQuestionInput } from '@core/question/classes/layouts';

import { AddonQtypeCorrectMarkComponent } from './correct-mark';

const CORRECTNESS: Record<string, 0 | 0.5 | 1 | undefined> = {
    'core-question-incorrect': 0,
    'core-question-partiallycorrect': 0.5,
    'core-question-correct': 1,
};

/** The line that an answer is typed into. */
@Component({
    selector: 'addon-qtype-answer-input',
    template: `
        <label>
            <span class="core-field-label">{{ 'addon.mod_quiz.answercolon' | translate }}</span>
            <input
                type="text"
                autocapitalize="none"
                autocomplete="off"
                autocorrect="off"
                spellcheck="false"
                dir="auto"
                [name]="input().name"
                [value]="input().value"
                [disabled]="input().readOnly"
                [placeholder]="input().readOnly ? '' : ('core.question.answer' | translate)"
            />
        </label>
        <addon-qtype-correct-mark [isCorrect]="isCorrect()" />
    `,
    styles: `
        label {
            display: grid;
            gap: var(--core-space-2);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonQtypeCorrectMarkComponent, TranslatePipe],
    host: { class: 'core-field' },
})
export class AddonQtypeAnswerInputComponent {
    readonly input = input.required<CoreQuestionInput>();

    protected readonly isCorrect = computed(() => CORRECTNESS[this.input().correctClass]);
}
