import { ChangeDetectionStrategy, Component, computed, inject, input, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreQuestionComponent } from '@core/question/components/question/question';
import type { CoreQuestionField } from '@core/question/providers/records';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizAttemptWSData, AddonModQuizQuestionWSData, AddonModQuizQuizWSData } from '../../providers/records';

/** A question of an attempt, with its number, how it stands, and its marks. */
@Component({
    selector: 'addon-mod-quiz-question',
    templateUrl: './question.html',
    styleUrl: './question.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreQuestionComponent, TranslatePipe],
})
export class AddonModQuizQuestionComponent {
    readonly question = input.required<AddonModQuizQuestionWSData>();
    readonly quiz = input.required<AddonModQuizQuizWSData>();
    readonly attempt = input.required<AddonModQuizAttemptWSData>();
    readonly offline = input(false);
    readonly review = input(false);

    readonly buttonClicked = output<CoreQuestionField>();

    protected readonly component = AddonModQuizProvider.COMPONENT;
    /** Whether it turned out that the app cannot show it. */
    protected readonly isAborted = signal(false);
    protected readonly unsupported = computed(() => this.quizzes.getUnsupportedQuestions([this.question().type])[0]);
    protected readonly facts = computed(() => {
        const { readableMark, status } = this.question();

        return [status, readableMark].filter(Boolean).join(' · ');
    });

    private readonly quizzes = inject(AddonModQuizProvider);
}
