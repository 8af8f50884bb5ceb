import { ChangeDetectionStrategy, Component, inject, input, OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CorePageComponent } from '@components/page/page';
import { CorePageContent } from '@navigation/page-content';
import { CoreScreen } from '@navigation/screen';
import { CoreError } from '@classes/error';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { promiseWorks } from '@providers/utils/promises';

import { AddonModQuizQuestionListComponent } from '../../components/question-list/question-list';
import { AddonModQuizProvider } from '../../providers/quiz';
import { AddonModQuizHelperProvider } from '../../providers/quiz-helper';
import { AddonModQuizSyncProvider } from '../../providers/quiz-sync';
import type { AddonModQuizAttemptData, AddonModQuizQuestionWSData, AddonModQuizQuizData } from '../../providers/records';

interface Shown {
    quiz: AddonModQuizQuizData;
    attempt: AddonModQuizAttemptData;
    /** HTML. */
    feedback: string;
    canReview: boolean;
    /** What was handed in here, as long as the site has nothing to review. */
    waiting: AddonModQuizQuestionWSData[];
}

/** How one attempt of the user stands, and the way into its review. */
@Component({
    selector: 'page-addon-mod-quiz-attempt',
    templateUrl: './attempt.html',
    styleUrls: ['../player/player.scss', '../review/review.scss'],
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [AddonModQuizQuestionListComponent, CorePageComponent, CoreFormatTextDirective, IonButton, TranslatePipe],
})
export class AddonModQuizAttemptPage implements OnInit {
    readonly attemptId = input.required({ transform: Number });
    readonly quizId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });

    protected readonly component = AddonModQuizProvider.COMPONENT;
    protected readonly content = new CorePageContent(
        () => this.read(),
        'addon.mod_quiz.errorgetattempt',
        () => this.quizzes.invalidateWithAttempt(this.quizId(), this.courseId(), this.attemptId(), this.siteId),
    );
    protected readonly shown = this.content.value;

    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly nav = inject(NavController);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly translate = inject(TranslateService);

    constructor() {
        // What waited can be reviewed now, or has to be done again.
        this.screen.on(
            AddonModQuizSyncProvider.AUTO_SYNCED,
            ({ activityId }) => Number(activityId) === this.quizId() && void this.content.load(),
            this.siteId,
        );
    }

    ngOnInit(): void {
        void this.content.load();
    }

    protected openReview(): void {
        const { attemptId, courseId, quizId } = this;
        void this.nav.push('AddonModQuizReviewPage', { attemptId: attemptId(), courseId: courseId(), quizId: quizId() });
    }

    private async read(): Promise<Shown> {
        const { siteId } = this;
        const record = await this.quizzes.getQuizById(this.courseId(), this.quizId(), { siteId });
        const options = { siteId, cmId: record.coursemodule };
        const [attempts, reviewOptions, canReview] = await Promise.all([
            this.quizzes.getUserAttempts(record.id, options),
            this.quizzes.getCombinedReviewOptions(record.id, options),
            this.canReview(record.id, options),
        ]);
        const found = attempts.find(({ id }) => id === this.attemptId());
        if (!found) {
            throw new CoreError(this.translate.instant('addon.mod_quiz.errorgetattempt'));
        }
        await this.quizzes.loadFinishedOfflineData([found], siteId);

        const quiz = this.helper.setQuizCalculatedData(record, reviewOptions);
        const attempt = this.helper.setAttemptCalculatedData(quiz, found);
        const { finished, rescaledGrade } = attempt;
        const hasFeedback = quiz.showFeedbackColumn && finished && reviewOptions.someoptions['overallfeedback'];
        // The grade tells enough where its text cannot be had.
        const feedback =
            hasFeedback && rescaledGrade !== undefined
                ? await this.quizzes.getFeedbackForGrade(quiz.id, rescaledGrade, options).catch(() => undefined)
                : undefined;

        return {
            quiz,
            attempt,
            feedback: feedback?.feedbacktext ?? '',
            canReview,
            waiting: found.finishedOffline ? await this.readWaiting(options) : [],
        };
    }

    /** From the device alone: it has all questions, and the site would want to know again what it was told at the start. */
    private readWaiting(options: { siteId: string; cmId: number }): Promise<AddonModQuizQuestionWSData[]> {
        const stored = { ...options, readingStrategy: CoreSitesReadingStrategy.OnlyCache, loadLocal: true };

        return this.quizzes.getAttemptSummary(this.attemptId(), {}, stored).catch(() => []);
    }

    /** Whether this attempt may be looked at now. Some may only be later, so an older refusal does not count. */
    private async canReview(quizId: number, options: { siteId: string; cmId: number }): Promise<boolean> {
        const { canreviewmyattempts } = await this.quizzes.getQuizAccessInformation(quizId, options);
        if (!canreviewmyattempts) {
            return false;
        }
        const latest = { ...options, readingStrategy: CoreSitesReadingStrategy.PreferNetwork };

        return promiseWorks(this.quizzes.getAttemptReview(this.attemptId(), latest));
    }
}
