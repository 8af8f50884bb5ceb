import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import type { AddonModQuizQuestionWSData } from '../../providers/records';
import { AddonModQuizStateComponent } from '../state/state';

/** The questions of an attempt, and how each stands. */
@Component({
    selector: 'addon-mod-quiz-question-list',
    template: `
        <ol>
            @for (question of asked(); track question.slot) {
                <li>
                    <button type="button" [disabled]="!canChoose()" (click)="chosen.emit(question)">
                        <span>{{ 'core.question.questionno' | translate: { $a: question.number ?? question.slot } }}</span>
                        <span class="core-quiet">{{ question.status }}</span>
                        <addon-mod-quiz-state [state]="question.state ?? ''" />
                    </button>
                </li>
            }
        </ol>
    `,
    styles: `
        ol {
            margin: 0 0 var(--core-space-6);
            padding: 0;
            list-style: none;
        }

        button {
            display: flex;
            gap: var(--core-space-3);
            align-items: center;
            width: 100%;
            min-height: var(--core-target);
            padding: var(--core-space-2) 0;
            border: 0;
            border-bottom: 1px solid var(--core-line);
            background: none;
            color: inherit;
            font: inherit;
            text-align: start;
        }

        .core-quiet {
            flex: 1;
            text-align: end;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModQuizStateComponent, TranslatePipe],
})
export class AddonModQuizQuestionListComponent {
    readonly questions = input.required<AddonModQuizQuestionWSData[]>();
    readonly canChoose = input(false);
    readonly chosen = output<AddonModQuizQuestionWSData>();

    protected readonly asked = computed(() => this.questions().filter(({ type }) => type !== 'description'));
}
