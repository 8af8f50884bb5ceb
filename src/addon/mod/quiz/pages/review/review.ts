import { ChangeDetectionStrategy, Component, computed, inject, input, OnInit, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreQuestionComponent } from '@core/question/components/question/question';
import { CoreQuestionHelperProvider } from '@core/question/providers/question-helper';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizQuizWSData, AddonModQuizReview } from '../../providers/records';

/** What became of an attempt, question by question. */
@Component({
    selector: 'page-addon-mod-quiz-review',
    templateUrl: './review.html',
    styleUrl: '../player/player.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreLoadingComponent,
        CoreQuestionComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModQuizReviewPage implements OnInit {
    readonly quizId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    readonly attemptId = input.required({ transform: Number });

    protected readonly component = AddonModQuizProvider.COMPONENT;
    protected readonly quiz = signal<AddonModQuizQuizWSData | undefined>(undefined);
    protected readonly reviewed = signal<AddonModQuizReview | undefined>(undefined);
    protected readonly loaded = signal(false);
    protected readonly loadError = signal('');
    protected readonly grade = computed(() => {
        const [quiz, reviewed] = [this.quiz(), this.reviewed()];

        return quiz && reviewed
            ? this.quizzes.formatGrade(this.quizzes.rescaleGrade(reviewed.attempt.sumgrades, quiz), quiz.decimalpoints)
            : '';
    });

    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly helper = inject(CoreQuestionHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    ngOnInit(): Promise<void> {
        return this.load();
    }

    protected async load(): Promise<void> {
        this.loaded.set(false);
        this.loadError.set('');
        const options = { siteId: this.siteId };
        try {
            const quiz = await this.quizzes.getQuizById(this.courseId(), this.quizId(), options);
            const reviewed = await this.quizzes.getAttemptReview(this.attemptId(), { ...options, cmId: quiz.coursemodule });
            reviewed.questions.forEach((question) => {
                this.helper.extractQuestionInfoBox(question, '.info');
                question.preferredBehaviour = quiz.preferredbehaviour;
            });
            this.quiz.set(quiz);
            this.reviewed.set(reviewed);
            void this.utils.ignoreErrors(this.quizzes.logViewAttemptReview(this.attemptId(), quiz.id, quiz.name, this.siteId));
        } catch (error) {
            this.loadError.set(this.dom.getErrorMessage(error) || this.translate.instant('addon.mod_quiz.errorgetquestions'));
        } finally {
            this.loaded.set(true);
        }
    }
}
