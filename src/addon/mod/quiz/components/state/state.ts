import { ChangeDetectionStrategy, Component, computed, inject, input } from '@angular/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';

const ICONS: Record<string, string> = {
    answersaved: 'checkmark-outline',
    complete: 'checkmark-outline',
    correct: 'checkmark-circle',
    incorrect: 'close-circle',
    invalidanswer: 'alert-outline',
    partiallycorrect: 'remove-circle',
    requiresgrading: 'hourglass-outline',
};

/** How a question stands, at a glance. What it means is said beside it. */
@Component({
    selector: 'addon-mod-quiz-state',
    template: `
        @if (icon(); as icon) {
            <core-icon [name]="icon" />
        }
    `,
    styles: `
        :host {
            display: inline-block;
            width: 1em;
            height: 1em;
            font-size: 1.25rem;
            line-height: 1;
        }

        :host(.core-question-correct) {
            color: var(--ion-color-success);
        }

        :host(.core-question-incorrect) {
            color: var(--ion-color-danger);
        }

        :host(.core-question-partiallycorrect),
        :host(.core-question-invalidanswer) {
            color: var(--ion-color-warning);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    host: { '[class]': 'stateClass()' },
    imports: [CoreIconComponent],
})
export class AddonModQuizStateComponent {
    readonly state = input('');

    protected readonly stateClass = computed(() => this.helper.getQuestionStateClass(this.state()));
    protected readonly icon = computed(() => ICONS[this.stateClass().replace('core-question-', '')]);

    private readonly helper = inject(CoreQuestionHelperProvider);
}
