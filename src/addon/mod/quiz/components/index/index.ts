import { ChangeDetectionStrategy, Component, computed, effect, inject, Injector, signal, untracked } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonNote } from '@ionic/angular/ion-note';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { CoreQuestionBehaviourDelegate } from '@core/question/providers/behaviour-delegate';
import { CoreQuestionDelegate } from '@core/question/providers/question-delegate';
import { isDeviceFull } from '@device/databases';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { CoreSyncProvider } from '@providers/sync';
import type { CoreSyncResult } from '@providers/sync/base-sync';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';

import { AddonModQuizAccessRuleDelegate } from '../../providers/access-rules-delegate';
import { AddonModQuizProvider } from '../../providers/quiz';
import { AddonModQuizHelperProvider } from '../../providers/quiz-helper';
import { AddonModQuizSyncProvider } from '../../providers/quiz-sync';
import type {
    AddonModQuizAccessInformation,
    AddonModQuizAttemptAccessInformation,
    AddonModQuizAttemptData,
    AddonModQuizQuizData,
    AddonModQuizQuizWSData,
} from '../../providers/records';
import { AddonModQuizResult, AddonModQuizResultReader } from './result';

/** A quiz: what it is about, the user's attempts and what they came to, and the way into the next. */
@Component({
    selector: 'addon-mod-quiz-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreCourseActivityComponent,
        CoreFormatTextDirective,
        IonButton,
        IonItem,
        IonLabel,
        IonList,
        IonNote,
        IonSpinner,
        TranslatePipe,
    ],
})
export class AddonModQuizIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModQuizQuizWSData> {
    protected override fetchContentDefaultError = 'addon.mod_quiz.errorgetquiz';

    private readonly accessRules = inject(AddonModQuizAccessRuleDelegate);
    private readonly behaviours = inject(CoreQuestionBehaviourDelegate);
    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly injector = inject(Injector);
    private readonly questionTypes = inject(CoreQuestionDelegate);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly results = inject(AddonModQuizResultReader);
    protected readonly records = this.quizzes.records;
    protected readonly offlineWork = inject(AddonModQuizSyncProvider);
    protected override readonly rulings = [
        'mod_quiz_get_quizzes_by_courses',
        'mod_quiz_get_quiz_access_information',
        'mod_quiz_get_attempt_access_information',
        'mod_quiz_get_user_attempts',
    ];
    private readonly syncs = inject(CoreSyncProvider);

    protected readonly quiz = signal<AddonModQuizQuizData | undefined>(undefined);
    protected readonly access = signal<AddonModQuizAccessInformation | undefined>(undefined);
    protected readonly attempts = signal<AddonModQuizAttemptData[]>([]);
    protected readonly result = signal<AddonModQuizResult | undefined>(undefined);
    protected readonly isDownloading = signal(false);
    /** What the app cannot show or follow, in the words of the site. */
    protected readonly unsupported = signal<string[]>([]);
    /** When answers were last exchanged with the site, in words. Only for a quiz that can be taken without it. */
    protected readonly syncTime = signal('');
    /** Whether that keeps the user from taking the quiz here. */
    private readonly isBeyondApp = signal(false);
    private readonly attemptAccess = signal<AddonModQuizAttemptAccessInformation | undefined>(undefined);

    /** Whether the site has the last attempt as open. */
    private readonly isOpen = computed(() => this.attempts().at(-1)?.finished === false);
    /** Whether it was handed in offline, and there is nothing to do until the site has it. */
    private readonly isWaiting = computed(
        () => this.isOpen() && !!this.attempts().at(-1)?.finishedOffline && this.quizzes.isQuizOffline(this.activity()!),
    );
    /** Whether all attempts are made, as far as can be told while the site cannot: some may have been given more. */
    private readonly isUsedUp = computed(() => {
        const allowed = Number(this.activity()?.attempts);

        return !this.isOnline() && !!allowed && this.attempts().filter(({ preview }) => !preview).length >= allowed;
    });
    private readonly hasMoreAttempts = computed(() => this.isOpen() || !(this.attemptAccess()?.isfinished || this.isUsedUp()));

    /** Why the user cannot begin now, in the words of the site. */
    protected readonly preventMessages = computed(() => {
        const access = this.access();
        const later = !this.isOpen() && access?.canattempt ? (this.attemptAccess()?.preventnewattemptreasons ?? []) : [];

        return [...new Set([...(access?.preventaccessreasons ?? []), ...later])];
    });

    /** Key of the text of the button; nothing if there is none. */
    protected readonly needsConnection = computed(
        () => !!this.activity() && this.isOutOfReach(this.quizzes.isQuizOffline(this.activity()!)),
    );
    protected readonly buttonText = computed(() => {
        const access = this.access();
        const hasNothingToAnswer = this.activity()?.hasquestions === 0 || !this.hasMoreAttempts() || this.isWaiting();
        if (!access || hasNothingToAnswer || this.isBeyondApp()) {
            return '';
        }
        if (access.canattempt) {
            const name = this.isOpen() ? 'continueattemptquiz' : this.attempts().length ? 'reattemptquiz' : 'attemptquiznow';

            return this.preventMessages().length ? '' : `addon.mod_quiz.${name}`;
        }

        return access.canpreview ? `addon.mod_quiz.${this.isOpen() ? 'continuepreview' : 'previewquiznow'}` : '';
    });

    /** The attempt that the user has just handed in, until its review was shown. */
    private finished?: { attemptId: number; synced: boolean };
    private hasPlayed = false;

    constructor() {
        super();
        void this.pageRegistry.loadAhead('AddonModQuizPlayerPage');
        let before: CorePackageStatus | undefined;
        effect(() => {
            const status = this.prefetchStatus();
            if (before === CoreConstants.DOWNLOADING && status === CoreConstants.DOWNLOADED && !this.isDownloading()) {
                // It may have come with a new attempt.
                untracked(() => void this.loadContent(true));
            }
            before = status;
        });
    }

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
        this.screen.on(
            CoreEventsProvider.SITE_PLUGINS_LOADED,
            () => void this.takeInPlugins(),
            this.sitesProvider.getCurrentSiteId(),
        );
        await super.ngOnInit();
    }

    override ionViewDidEnter(): void {
        super.ionViewDidEnter();
        if (!this.hasPlayed) {
            this.finished = undefined;

            return;
        }
        this.hasPlayed = false;
        if (this.finished?.synced) {
            void this.showReview(this.finished.attemptId);
            this.finished = undefined;
        }
        void this.showLoadingAndRefresh(true);
    }

    protected override invalidateContent(): Promise<unknown> {
        return this.quizzes.invalidateContent(this.module()!.id, this.courseId(), this.siteId);
    }

    /** Once there is something to see, the user can be asked, should the quiz want its password before it takes what waits. */
    protected override async sync(): Promise<CoreSyncResult> {
        const quiz = await this.quizzes.getQuiz(this.courseId(), this.module()!.id, { siteId: this.siteId });

        return this.offlineWork.syncQuiz(quiz, !!this.activity(), this.siteId);
    }

    protected override async loadActivity(record: AddonModQuizQuizWSData): Promise<void> {
        const { id, preferredbehaviour } = record;
        const options = this.readOptions;
        const [access, attemptAccess, attempts, reviewOptions, types] = await Promise.all([
            this.quizzes.getQuizAccessInformation(id, options),
            this.quizzes.getAttemptAccessInformation(id, 0, options),
            this.quizzes.getUserAttempts(id, options),
            this.quizzes.getCombinedReviewOptions(id, options),
            this.quizzes.getQuizRequiredQtypes(id, options),
        ]);
        await this.quizzes.loadFinishedOfflineData(attempts, this.siteId);
        const syncTime = this.quizzes.isQuizOffline(record) ? await this.offlineWork.getReadableSyncTime(id, this.siteId) : '';
        const quiz = this.helper.setQuizCalculatedData(record, reviewOptions);
        const result = await this.results.read(quiz, attempts, {
            hasMoreAttempts: attempts.some(({ state }) => !this.quizzes.isAttemptFinished(state)) || !attemptAccess.isfinished,
            reviewOptions,
            siteId: this.siteId,
        });
        this.showLastReview(attempts);

        void this.questionTypes.preloadComponents(this.injector, types);

        const rules = this.quizzes.getUnsupportedRules(access.activerulenames);
        const unsupportedTypes = this.quizzes.getUnsupportedQuestions(types);
        const behaviour = preferredbehaviour && !this.behaviours.isBehaviourSupported(preferredbehaviour);
        this.unsupported.set([...unsupportedTypes, ...rules, ...(behaviour ? [preferredbehaviour] : [])]);
        const isSupported = (type: string) => type !== 'random' && !unsupportedTypes.includes(type);
        this.isBeyondApp.set(!types.some(isSupported) || rules.length > 0 || !!behaviour);

        this.syncTime.set(syncTime);
        this.quiz.set(quiz);
        this.access.set(access);
        this.attemptAccess.set(attemptAccess);
        this.attempts.set(
            attempts.map((attempt) => this.helper.setAttemptCalculatedData(quiz, attempt, result?.highlightedGrade)),
        );
        this.result.set(result);
    }

    protected override getOpening({ timeopen }: AddonModQuizQuizWSData): number | undefined {
        return timeopen;
    }

    /** What seemed to be beyond the app may be what they bring. */
    private async takeInPlugins(): Promise<void> {
        await Promise.all([this.questionTypes, this.behaviours, this.accessRules].map((delegate) => delegate.updateHandlers()));
        if (!this.activity() || this.unsupported().length) {
            await this.loadContent();
        }
    }

    protected async attemptQuiz(): Promise<void> {
        const isContinuing = this.isOpen();
        const isPlayable = !this.quizzes.isQuizOffline(this.activity()!) || (await this.makePlayableOffline(isContinuing));
        if (isPlayable && (await this.isStillHere())) {
            const params = { quizId: this.activity()!.id, courseId: this.courseId(), isContinuing };
            // Noted once it has come: this page may still be coming in itself, back from the last time.
            this.hasPlayed = !!(await this.navCtrl?.push('AddonModQuizPlayerPage', params));
        }
    }

    protected openAttempt(attemptId: number): void {
        void this.navCtrl?.push('AddonModQuizAttemptPage', {
            quizId: this.activity()!.id,
            courseId: this.courseId(),
            attemptId,
        });
    }

    /** Downloads a quiz that is answered offline, unless the copy is new. Gives whether it can be answered. */
    private async makePlayableOffline(isContinuing: boolean): Promise<boolean> {
        const module = this.module()!;
        const status = this.prefetchStatus() ?? (await this.prefetchDelegate.getModuleStatus(module, this.courseId()));
        if (status === CoreConstants.DOWNLOADED && this.prefetchDelegate.canCheckUpdates()) {
            return true;
        }
        this.isDownloading.set(true);
        try {
            // Without an open attempt a download begins the next one.
            const options = { ...this.readOptions, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
            if (!isContinuing || this.quizzes.getOpenAttempt(await this.quizzes.getUserAttempts(this.activity()!.id, options))) {
                await this.prefetchDelegate.prefetchModule(module, this.courseId(), true, this.siteId);
            }

            return true;
        } catch (error) {
            const isThere = status === CoreConstants.DOWNLOADED || status === CoreConstants.OUTDATED || this.hasOffline();
            // An older copy is as good on the train. With a connection none is needed, but room for the answers.
            if ((isThere || (this.isOnline() && !isDeviceFull(error))) && !this.domUtils.isCanceledError(error)) {
                return true;
            }
            this.screen.showError(error, 'core.errordownloading');

            return false;
        } finally {
            this.isDownloading.set(false);
        }
    }

    /** Shows the review of an attempt that was handed in offline, once the site has it. */
    private showLastReview(attempts: Parameters<AddonModQuizProvider['getLastFinishedAttemptFromList']>[0]): void {
        const last = this.quizzes.getLastFinishedAttemptFromList(attempts);
        if (this.finished && last && last.id >= this.finished.attemptId) {
            if (this.isCurrentView) {
                void this.showReview(this.finished.attemptId);
            }
            this.finished = undefined;
        }
    }

    /** Opens the review of what was just handed in, if the user may see it. */
    private async showReview(attemptId: number): Promise<void> {
        const module = this.module()!;
        this.courseProvider.checkModuleCompletion(this.courseId(), module.completiondata, this.siteId);
        const options = { cmId: module.id, siteId: this.siteId };
        const place = { activityId: module.instance! };
        if ((await this.syncs.getRefusedWork(AddonModQuizProvider.COMPONENT, place, this.siteId)).length) {
            // A review without these answers would come before the reason for it, which stands here.
            return;
        }
        const canReview =
            this.access()?.canreviewmyattempts &&
            (await this.utils.promiseWorks(this.quizzes.getAttemptReview(attemptId, options)));
        if (canReview && (await this.isStillHere())) {
            const quizId = Number(module.instance);
            void this.navCtrl?.push('AddonModQuizReviewPage', { quizId, courseId: this.courseId(), attemptId });
        }
    }
}
