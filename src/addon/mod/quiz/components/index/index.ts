import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseModuleMainActivityComponent } from '@core/course/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/course/components/activity/activity';
import { CoreQuestionBehaviourDelegate } from '@core/question/providers/behaviour-delegate';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizAccessInformation, AddonModQuizAttemptWSData, AddonModQuizQuizWSData } from '../../providers/records';

interface Attempt extends AddonModQuizAttemptWSData {
    readableState: string[];
    readableGrade: string;
    canReview: boolean;
}

/** A quiz: what it is about, the user's attempts, and the way into the next. */
@Component({
    selector: 'addon-mod-quiz-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, IonButton, IonItem, IonLabel, IonList, IonNote, TranslatePipe],
})
export class AddonModQuizIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModQuizQuizWSData> {
    protected override fetchContentDefaultError = 'addon.mod_quiz.errorgetquiz';

    private readonly behaviours = inject(CoreQuestionBehaviourDelegate);
    private readonly quizzes = inject(AddonModQuizProvider);
    protected readonly records = this.quizzes.records;
    /** Attempts need the site. */
    protected readonly offlineWork = undefined;

    protected readonly access = signal<AddonModQuizAccessInformation | undefined>(undefined);
    protected readonly attempts = signal<Attempt[]>([]);
    protected readonly bestGrade = signal('');
    /** Why the app cannot show this quiz. */
    protected readonly unsupported = signal<string[]>([]);
    protected readonly preventMessages = signal<string[]>([]);
    private readonly moreAttempts = signal(true);

    /** Key of the text of the button; nothing if there is none. */
    protected readonly buttonText = computed(() => {
        const access = this.access();
        const last = this.attempts().at(-1);
        if (!access || !this.activity()?.hasquestions || this.unsupported().length || !this.moreAttempts()) {
            return '';
        }
        if (access.canattempt && this.preventMessages().length) {
            return '';
        }
        const isOpen = !!last && !this.quizzes.isAttemptFinished(last.state);
        if (access.canattempt) {
            return `addon.mod_quiz.${isOpen ? 'continueattemptquiz' : last ? 'reattemptquiz' : 'attemptquiznow'}`;
        }

        return access.canpreview ? `addon.mod_quiz.${isOpen ? 'continuepreview' : 'previewquiznow'}` : '';
    });

    private finished?: { attemptId: number; synced: boolean };
    private hasPlayed = false;

    override async ngOnInit(): Promise<void> {
        this.screen.on(
            AddonModQuizProvider.ATTEMPT_FINISHED_EVENT,
            (data) => {
                if (Number(data.quizId) === Number(this.module()?.instance)) {
                    this.finished = data;
                }
            },
            this.sitesProvider.getCurrentSiteId(),
        );
        await super.ngOnInit();
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        if (!this.hasPlayed) {
            return;
        }
        this.hasPlayed = false;
        const { finished } = this;
        this.finished = undefined;
        if (finished?.synced && this.access()?.canreviewmyattempts) {
            this.openReview(finished.attemptId);
        }
        void this.showLoadingAndRefresh();
    }

    protected override async loadActivity(quiz: AddonModQuizQuizWSData): Promise<void> {
        const { id, preferredbehaviour = '' } = quiz;
        const options = { cmId: this.module()!.id, siteId: this.siteId };
        const [access, attemptAccess, attempts, best, types] = await Promise.all([
            this.quizzes.getQuizAccessInformation(id, options),
            this.quizzes.getAttemptAccessInformation(id, 0, options),
            this.quizzes.getUserAttempts(id, options),
            this.quizzes.getUserBestGrade(id, options),
            this.quizzes.getQuizRequiredQtypes(id, options),
        ]);
        const last = attempts.at(-1);
        const isOpen = !!last && !this.quizzes.isAttemptFinished(last.state);

        this.access.set(access);
        this.moreAttempts.set(isOpen || !attemptAccess.isfinished);
        this.preventMessages.set([...access.preventaccessreasons, ...(isOpen ? [] : attemptAccess.preventnewattemptreasons)]);
        this.unsupported.set([
            ...this.quizzes.getUnsupportedQuestions(types),
            ...(this.behaviours.isBehaviourSupported(preferredbehaviour) ? [] : [preferredbehaviour]),
            ...this.quizzes.getUnsupportedRules(access.activerulenames),
        ]);
        this.bestGrade.set(best.hasgrade ? this.quizzes.formatGrade(best.grade, quiz.decimalpoints) : '');
        this.attempts.set(
            attempts.map((attempt) => ({
                ...attempt,
                readableState: this.quizzes.getAttemptReadableState(quiz, attempt),
                readableGrade: this.quizzes.isAttemptFinished(attempt.state)
                    ? this.quizzes.formatGrade(this.quizzes.rescaleGrade(attempt.sumgrades, quiz), quiz.decimalpoints)
                    : '',
                canReview: access.canreviewmyattempts && this.quizzes.isAttemptFinished(attempt.state),
            })),
        );
    }

    protected override logActivityView(id: number, name: string): Promise<void> {
        return this.quizzes.logViewQuiz(id, name, this.siteId);
    }

    protected attemptQuiz(): void {
        this.hasPlayed = true;
        void this.navCtrl?.push('AddonModQuizPlayerPage', { quizId: this.activity()!.id, courseId: this.courseId() });
    }

    protected openReview(attemptId: number): void {
        void this.navCtrl?.push('AddonModQuizReviewPage', { quizId: this.activity()!.id, courseId: this.courseId(), attemptId });
    }
}
