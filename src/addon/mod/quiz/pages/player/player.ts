import {
    afterNextRender,
    ChangeDetectionStrategy,
    ChangeDetectorRef,
    Component,
    computed,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    Injector,
    input,
    OnDestroy,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { Platform } from '@ionic/angular/platform';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';
import { merge } from 'rxjs';

import { CoreError } from '@classes/error';
import { CoreTurns } from '@classes/turns';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefusedWorkComponent } from '@components/refused-work/refused-work';
import { ACTIVITY_WRITTEN_EVENT, CoreCourseActivitySender } from '@core/activity/providers/activity-sender';
import { getQuestionSlotFromName } from '@core/question/classes/names';
import type { CoreQuestionField } from '@core/question/providers/records';
import { DeviceNetwork } from '@device/network';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreUnsavedForm } from '@navigation/unsaved-form';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { leaveContext } from '@singletons/async-context';
import { whenIdle } from '@singletons/idle';

import { AddonModQuizCountdownComponent } from '../../components/countdown/countdown';
import { AddonModQuizQuestionListComponent } from '../../components/question-list/question-list';
import { AddonModQuizQuestionsComponent } from '../../components/questions/questions';
import { AddonModQuizAttemptRules } from '../../providers/attempt-rules';
import { AddonModQuizEndings, GRACE, isForgiving, ON_THE_WAY } from '../../providers/endings';
import { AddonModQuizLateAnswers } from '../../providers/late-answers';
import { AddonModQuizHandIn, AddonModQuizProvider } from '../../providers/quiz';
import { AddonModQuizHelperProvider } from '../../providers/quiz-helper';
import { getChecks } from '../../providers/quiz-offline';
import { AddonModQuizSyncProvider } from '../../providers/quiz-sync';
import type {
    AddonModQuizAttemptPage,
    AddonModQuizPlay,
    AddonModQuizQuestionWSData,
    AddonModQuizQuizWSData,
} from '../../providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';
import { AddonModQuizAnswers, AddonModQuizUnsentAnswer } from './answers';
import { AddonModQuizAttemptOpener } from './attempt-opener';
import { awaitStorage } from './kept-answers';
import { waitForNextTry } from '../../classes/next-try';
import { AddonModQuizOverview } from './overview';

/** The place of the summary among the pages of an attempt. */
const SUMMARY = -1;

/** How people begin to answer. Screen readers send nothing but a click. */
const TOUCHES = ['pointerdown', 'keydown', 'click'];

/** How people work on a page. */
const WORK = ['click', 'input', 'change', 'core-attachments-change'];
/** Where a tap begins some work. Who taps on a text is only impatient. */
const CONTROLS = 'button, ion-button, ion-item, a, label, input, select, textarea, [contenteditable], [tabindex="0"]';

/** Milliseconds between two hand-ins of an attempt whose time is up, if the first one fails at once. */
const END_PAUSE = 3000;
/** How often what was left of an attempt is sent before people go on with what the site has. */
const LEFT_TRIES = 2;
/** For how long a line may be gone, in milliseconds, before people who go to another page are told. */
const GAP = 3000;
/** Milliseconds after which the site is asked again whether the time is up. */
const ASK_INTERVAL = 30_000;
/** Milliseconds in which questions that are drawn anew find their heights. */
const SETTLING = 1000;

/** What is about to be handed in. */
interface LastAnswers {
    /** What the site may not have of the page. An attempt that is made offline has that on the device. */
    unsent: AddonModQuizUnsentAnswer[];
    /** Whether most sites would take it now. */
    isInTime: boolean;
    hasFiles: boolean;
}

/** An attempt: its questions page by page, and what they came to before it is handed in. */
@Component({
    selector: 'page-addon-mod-quiz-player',
    templateUrl: './player.html',
    styleUrl: './player.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModQuizCountdownComponent,
        AddonModQuizQuestionListComponent,
        AddonModQuizQuestionsComponent,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefusedWorkComponent,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonProgressBar,
        IonTitle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonModQuizPlayerPage implements OnInit, OnDestroy {
    readonly quizId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    /** Whether to go on with an attempt, and to begin none. */
    readonly isContinuing = input<boolean>();

    protected readonly play = signal<AddonModQuizPlay | undefined>(undefined);
    protected readonly quiz = signal<AddonModQuizQuizWSData | undefined>(undefined);
    protected readonly rules = signal<string[]>([]);
    /** When the attempt ends by the clock of the site, in seconds; 0 if it does not, or if nobody can tell when that is. */
    protected readonly endTime = signal(0);
    protected readonly questions = signal<AddonModQuizQuestionWSData[]>([]);
    protected readonly nextPage = signal(SUMMARY);
    /** All questions, shown in place of a page of them. */
    protected readonly summary = signal<AddonModQuizQuestionWSData[] | undefined>(undefined);
    protected readonly loaded = signal(false);
    protected readonly screen = new CoreContentScreen(
        (tellAge) => tellAge(),
        ({ component }) => component === AddonModQuizProvider.COMPONENT,
    );
    /** Whether answers are on their way. Nothing can be changed meanwhile. */
    protected readonly isBusy = signal(false);

    /** There while somebody who wants to go on waits for files, with the number that was missing. The page can be used meanwhile. */
    private readonly leaving = signal<{ missing: number } | undefined>(undefined);
    /** How much of these files is up, in percent; 0 also where nobody can tell. */
    protected readonly uploaded = computed(() => {
        const leaving = this.leaving();

        return leaving && Math.round(100 * (1 - this.answers.countMissingFiles() / leaving.missing) || 0);
    });

    protected readonly isSequential = computed(() => !!this.play() && this.quizzes.isNavigationSequential(this.play()!.quiz));
    protected readonly previousPage = computed(() => (this.isSequential() ? -1 : (this.play()?.attempt.currentpage ?? 0) - 1));
    protected readonly canReturn = computed(() => {
        const attempt = this.play()?.attempt;

        return attempt?.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS && !attempt.finishedOffline;
    });
    protected readonly dueDateWarning = computed(() => {
        const play = this.play();

        return play && this.quizzes.getAttemptDueDateWarning(play.quiz, play.attempt);
    });
    protected readonly state = computed(() => {
        const play = this.play();

        return play ? this.quizzes.getAttemptReadableState(play.quiz, play.attempt) : [];
    });
    /** Why the app cannot hand the attempt in. */
    protected readonly preventMessages = computed(() => this.quizzes.getPreventSubmitMessages(this.summary() ?? []));

    private readonly form = viewChild<ElementRef<HTMLFormElement>>('form');
    private readonly list = viewChild(AddonModQuizQuestionsComponent);
    private readonly content = viewChild.required<IonContent, ElementRef<HTMLElement>>(IonContent, { read: ElementRef });

    private readonly app = inject(CoreAppProvider);
    private readonly attemptRules = inject(AddonModQuizAttemptRules);
    private readonly changes = inject(ChangeDetectorRef);
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly endings = inject(AddonModQuizEndings);
    private readonly events = inject(CoreEventsProvider);
    private readonly injector = inject(Injector);
    private readonly late = inject(AddonModQuizLateAnswers);
    private readonly modals = inject(CoreModals);
    private readonly nav = inject(NavController);
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly network = inject(DeviceNetwork);
    private readonly opener = inject(AddonModQuizAttemptOpener);
    private readonly page = inject(NAV_PAGE);
    private readonly quizHelper = inject(AddonModQuizHelperProvider);
    protected readonly quizzes = inject(AddonModQuizProvider);
    private readonly sites = inject(CoreSitesProvider);
    protected readonly siteId = this.sites.getCurrentSiteId();
    private readonly sync = inject(AddonModQuizSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    protected readonly answers = new AddonModQuizAnswers({
        play: this.play,
        questions: this.questions,
        list: this.list,
        form: () => this.form()?.nativeElement,
        noteRefusal: (error) => void this.utils.ignoreErrors(this.passRules(error)),
        isLeaving: () => !!this.leaving(),
    });
    protected readonly autoSave = this.answers.autoSave;
    protected readonly component = AddonModQuizProvider.COMPONENT;
    private readonly overview = new AddonModQuizOverview(this.play, this.autoSave);

    private readonly turns = new CoreTurns();
    private editing?: CoreSyncEditing;
    /** The end, also while it is not shown. */
    private knownEnd = 0;
    /** Whether another page is in front of this one, or it is gone. */
    private isCovered = false;
    /** Asks the user what the rules want to know by now. */
    private renewing?: Promise<boolean>;
    /** Hands the attempt in, or did so last. */
    private ending?: Promise<void>;
    /** Whether the user has handed the attempt in, although the site may not know yet. */
    private wasHandedIn = false;
    /** Whether the attempt was handed in, or is beyond that. */
    private isOver = false;
    private workCount = 0;

    constructor() {
        new CoreUnsavedForm({
            element: this.form,
            hasChanged: async () => this.hasUnsaved() && !(await this.answers.keep()),
            isUnkept: () => this.hasUnsaved(),
            // The page may stay: the user has not left yet, and can decide otherwise.
            keep: () => this.handInPage().then(() => void this.answers.catchUp()),
            question: 'addon.mod_quiz.confirmleavequizonerror',
        });
        const returning = merge(inject(Platform).resume, this.network.onConnect()).subscribe(() => this.noteReturn());
        inject(DestroyRef).onDestroy(() => returning.unsubscribe());
        effect(() => {
            const form = this.form()?.nativeElement;
            for (const touch of TOUCHES) {
                // Before a question hears of it, and changes.
                form?.addEventListener(touch, (event) => this.answers.noteTouch(event), true);
            }
            for (const work of WORK) {
                form?.addEventListener(
                    work,
                    ({ type, target }) => (type !== 'click' || (target as Element).closest(CONTROLS)) && this.stay(),
                    true,
                );
            }
        });
    }

    ngOnInit(): void {
        void this.start();
    }

    ionViewWillUnload(): void {
        void this.utils.ignoreErrors(this.answers.leavePage());
    }

    ngOnDestroy(): void {
        void this.utils.ignoreErrors(this.answers.leavePage(true));
    }

    ionViewWillEnter(): void {
        this.isCovered = false;
        void this.answers.catchUp();
        if (this.play()?.offline && !this.editing && !this.isOver) {
            void this.takeUpAgain().then((isOpen) => {
                if (!isOpen) {
                    // It was handed in from another page.
                    this.isOver = true;
                    void this.nav.remove(this.page);
                }
            });
        }
    }

    ionViewWillLeave(): void {
        if (this.screen.isGone && this.play()?.offline === false && !this.isOver) {
            void this.utils.ignoreErrors(this.leaveToDevice());
        }
    }

    ionViewDidLeave(): void {
        this.isCovered = true;
        if (this.play()?.offline && !this.isOver) {
            void this.layDown();
        }
    }

    /** Nobody waits for the site whose answers the device keeps: from there they go by themselves. */
    async ionViewCanLeave(isCovered: boolean): Promise<void> {
        this.stay();
        await this.awaitEnding();
        if (!(await this.answers.keep())) {
            await this.utils.ignoreErrors(this.insist(() => this.handInPage()));
        } else if (isCovered && !this.isPast(ON_THE_WAY)) {
            // The same questions may be opened above this page, and answered there.
            void this.utils.ignoreErrors(this.handInQuietly());
        }
    }

    @CoreReads()
    protected async start(): Promise<void> {
        this.loaded.set(false);
        this.screen.loadError.set('');
        // Answers that were given offline stay where they are while the attempt goes on.
        this.editing ??= this.screen.hold(() => this.sync.startEditing(this.quizId(), this.siteId));
        try {
            await this.editing.ready;
            const quiz = await this.quizzes.getQuizById(this.courseId(), this.quizId(), { siteId: this.siteId });
            this.quiz.set(quiz);
            // Asked while the site is, so that the questions wait for one of them.
            const [{ access, page, play, rules }, hasLeft] = await Promise.all([
                this.opener.open(quiz, this.siteId, this.screen, this.isContinuing()),
                this.sync.hasDataToSync(quiz.id, this.siteId),
            ]);
            const { attempt } = play;
            if (this.screen.isGone) {
                // The clock of an attempt that began just now runs all the same.
                this.events.trigger(ACTIVITY_WRITTEN_EVENT, { cmId: quiz.coursemodule, isSent: true }, this.siteId);
            }
            this.play.set(play);
            this.rules.set(rules);
            const place = { nav: this.nav, page: this.page, giveUp: () => this.giveUp() };
            const wasElsewhere = await this.opener.settle(play, place, this.screen);
            // What was read before the other page went may lack what that has left.
            const isCurrent =
                play.offline || !(hasLeft || wasElsewhere) || !(await this.sendLeft(wasElsewhere ? undefined : page));
            const [{ endtime }] = await Promise.all([
                access,
                page && isCurrent
                    ? this.showPage(attempt.currentpage, page, hasLeft)
                    : this.canReturn()
                      ? this.loadPage(attempt.currentpage)
                      : this.loadSummary(),
            ]);
            if (this.canReturn()) {
                this.takeEnd(endtime);
            }
            void this.keepTime();
        } catch (error) {
            if (this.dom.isCanceledError(error)) {
                // There is nothing to see without what the rules want to know.
                this.isOver = true;
                await this.nav.close(this.page);

                return;
            }
            // What was answered before can leave while there is nothing to answer: the time may run out meanwhile.
            this.editing?.end();
            this.editing = undefined;
            const fallback = this.quiz() ? 'addon.mod_quiz.errorgetquestions' : 'addon.mod_quiz.errorgetquiz';
            this.screen.showLoadError(error, fallback);
        } finally {
            this.loaded.set(true);
        }
    }

    /** People are back, or the line. They may have missed that there is more time. */
    private noteReturn(): void {
        const play = this.play();
        void (play && isForgiving(play.quiz) ? this.followEnd() : this.keepTime());
    }

    /**
     * Has the site tell its time as long as there is some left: after the end that would close the attempt. A phone that was locked may
     * not know any more how much has passed. Never fails.
     */
    private async keepTime(): Promise<void> {
        if (this.knownEnd && !this.clock.isKnown(this.siteId)) {
            // A hand-in that left minutes before them may still overtake the last answers.
            await this.utils.ignoreErrors(this.mayAsk(2 * GRACE).then((mayAsk) => (mayAsk ? this.learnTime() : undefined)));
        }
    }

    /**
     * Whether the site can be asked about the attempt. What leaves on a dead line may arrive after the end, and close the attempt. So near the
     * end first goes a question that does no harm then.
     *
     * @param near So many milliseconds before the end.
     */
    private async mayAsk(near = GRACE): Promise<boolean> {
        if (this.isPast(near) && this.isAnswered(ON_THE_WAY)) {
            await this.quizzes.getQuizAccessInformation(this.play()!.quiz.id, this.getFreshOptions());
        }

        return this.isAnswered(ON_THE_WAY);
    }

    /** Whether people are at it, and have time left, also some milliseconds later. */
    private isAnswered(later = 0): boolean {
        return this.canReturn() && !this.isOver && !this.screen.isGone && !this.isPast(later);
    }

    /** The site tells its time with a hand-in, even of nothing. Who goes on with an attempt would not hear of it before the next page. */
    private async learnTime(): Promise<void> {
        const { attempt, preflightData, quiz } = this.play()!;
        const options = this.getFreshOptions();
        await this.quizzes.processAttemptOnline(attempt.id, {}, preflightData, {}, this.siteId);
        // The page itself may have changed there. An attempt that is made offline must not go on with half of that.
        const attempts = await this.quizzes.getUserAttempts(quiz.id, options);
        this.clock.noteChange(attempt.id, attempts.find(({ id }) => id === attempt.id)?.timemodified, this.siteId);
    }

    /** Takes over the end that the site knows now: some get more time while they are at it. Nobody waits for that. Never fails. */
    protected async followEnd(): Promise<void> {
        await this.keepTime();
        try {
            const endtime = (await this.mayAsk()) ? await this.readEnd() : undefined;
            if (endtime !== undefined && this.isAnswered()) {
                this.hearEnd(endtime);
            }
        } catch {
            // The site is asked again at the end, with the last answers.
        }
    }

    /** For what only the site can tell. */
    private getFreshOptions() {
        return { ...this.opener.getOptions(this.play()!), readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
    }

    private async readEnd(): Promise<number> {
        const { attempt, quiz } = this.play()!;
        const options = this.getFreshOptions();

        return (await this.quizzes.getAttemptAccessInformation(quiz.id, attempt.id, options)).endtime;
    }

    private hearEnd(endtime: number): void {
        this.endings.noteAsked(this.play()!.attempt.id, this.siteId);
        if (endtime !== this.knownEnd) {
            this.takeEnd(endtime);
        }
    }

    /** Whether a site that is asked anything now, or some milliseconds later, may close the attempt before the last answers are there. */
    private isPast(later = 0): boolean {
        return !!this.knownEnd && this.clock.now(this.siteId) + later >= this.knownEnd * 1000;
    }

    private takeEnd(endtime: number): void {
        this.knownEnd = endtime;
        // The record of the quiz may have the times from before somebody was given more.
        const times = { timelimit: 0, timeclose: endtime };
        this.play.update((play) => play && { ...play, quiz: { ...play.quiz, ...times } });
        this.endTime.set(endtime);
    }

    private restartCountdown(): void {
        this.endTime.set(0);
        this.changes.detectChanges();
        this.endTime.set(this.knownEnd);
    }

    private hasUnsaved(): boolean {
        return !this.isOver && this.autoSave.hasChanges();
    }

    private async handInPage(): Promise<void> {
        await this.awaitEnding();
        const isEnding = !!this.ending && this.isPast();
        if (!isEnding && !this.isOver && this.autoSave.isTouched()) {
            await this.work(() => this.answers.handIn());
        }
    }

    /** Who goes back while the attempt is handed in wants to see there what came of it, unless the site is silent. */
    private async awaitEnding(): Promise<void> {
        if (this.ending) {
            await (await this.sites.getSite(this.siteId)).outlasts(this.ending);
        }
    }

    /** Lets what was answered offline be sent while another page is in front, such as the quiz itself after a link. */
    private async layDown(): Promise<void> {
        if (this.autoSave.isTouched()) {
            await this.utils.ignoreErrors(this.work(() => this.answers.handIn()));
        }
        if (this.isCovered) {
            await this.sendStored();
        }
    }

    /** Has the device bring what the page has not: at once, unless that is on its way. */
    private async leaveToDevice(): Promise<void> {
        const site = await this.sites.getSite(this.siteId);
        const [endLeaving] = await Promise.all([
            this.sync.noteLeft(this.play()!),
            site.outlasts(this.turns.run('page', async () => undefined)),
        ]);
        try {
            await this.answers.leavePage();
            await this.sendStored();
        } finally {
            endLeaving();
        }
    }

    /** Takes what was answered offline to the site, if that can be reached. Never fails: what stays is sent later. */
    private async sendStored(): Promise<void> {
        this.letGo();
        await this.utils.ignoreErrors(this.sync.syncActivity(this.quizId(), this.siteId));
    }

    /** Lets what is on the device be sent. */
    private letGo(): void {
        const { attempt, preflightData } = this.play()!;
        this.attemptRules.remember(attempt.id, this.siteId, preflightData);
        this.editing?.end();
        this.editing = undefined;
    }

    /**
     * Sends what the site did not get before the app was closed: another device may have newer answers. What is left then comes back with
     * its page.
     *
     * @param page The page to go on with, if it was read already.
     * @return Whether that may have changed meanwhile.
     */
    private async sendLeft(page?: AddonModQuizAttemptPage): Promise<boolean> {
        await this.sync.takeOver(this.quizId(), this.play()!.attempt.id, this.siteId);
        if (page && (await this.answers.lacksOnlyFiles(page))) {
            return false;
        }
        // One request may get lost.
        for (let tries = 0, isThere = false; !isThere && tries < LEFT_TRIES; tries++) {
            this.letGo();
            isThere = await this.sync.sendWords(this.quizId(), this.siteId);
            this.editing = this.screen.hold(() => this.sync.startEditing(this.quizId(), this.siteId));
            await this.editing.ready;
        }

        return true;
    }

    /** Goes on with what the site has made of the attempt meanwhile. Gives whether there is anything left to do. Never fails. */
    private async takeUpAgain(): Promise<boolean> {
        const { attempt, quiz } = this.play()!;
        this.editing = this.screen.hold(() => this.sync.startEditing(this.quizId(), this.siteId));
        const { ready } = this.editing;
        let isOpen = true;
        await this.work(async () => {
            await ready;
            const attempts = await this.quizzes.getUserAttempts(quiz.id, this.opener.getOptions(this.play()!)).catch(() => []);
            await this.quizzes.loadFinishedOfflineData(attempts, this.siteId);
            const current = attempts.find(({ id }) => id === attempt.id);
            isOpen = !current || (!current.finishedOffline && !this.quizzes.isAttemptFinished(current.state));
            try {
                await (!isOpen || (this.summary() ? this.loadSummary() : this.loadPage(attempt.currentpage)));
            } catch (error) {
                this.screen.showError(error, 'addon.mod_quiz.errorgetquestions');
            }
        });

        return isOpen;
    }

    /** @param page -1 for the summary. */
    protected async changePage(page: number, slot?: number): Promise<void> {
        let isHandedIn = false;
        const task = async () => {
            const isShown = this.summary() ? page === SUMMARY : page === this.play()!.attempt.currentpage;
            if (isShown || (page !== SUMMARY && !this.canReturn())) {
                if (isShown && slot) {
                    this.goTo(slot);
                }

                return;
            }
            await (this.summary() ? this.answers.takeBack() : this.answers.handIn());
            this.wasHandedIn = false;
            isHandedIn = true;
            void this.followEnd();
            await (page === SUMMARY ? this.loadSummary() : this.loadPage(page));
            this.goTo(slot);
        };
        try {
            if (await this.awaitFiles(page)) {
                await this.insist(() => this.work(() => this.bridgeGap(task)));
            }
        } catch (error) {
            this.screen.showError(error, `addon.mod_quiz.${isHandedIn ? 'errorgetquestions' : 'errorsaveattempt'}`);
            if (isHandedIn) {
                void this.answers.catchUp();
            }
        }
    }

    /**
     * Waits until the files of the page are up, before another one takes its place. Gives whether its user still wants to go there, and has
     * not worked on it meanwhile.
     */
    private async awaitFiles(page: number): Promise<boolean> {
        // Who was about to go elsewhere thinks better of it.
        this.stay();
        if (this.play()!.offline || page === this.play()!.attempt.currentpage || this.answers.hasAllFiles()) {
            return true;
        }
        const leaving = { missing: this.answers.countMissingFiles() };
        const isLeaving = () => this.leaving() === leaving;
        this.leaving.set(leaving);
        try {
            await this.bridgeGap(() => this.answers.bringFiles());

            return isLeaving();
        } catch (error) {
            if (isLeaving()) {
                throw error;
            }

            // Files that are added go up again by themselves.
            return false;
        } finally {
            if (isLeaving()) {
                this.stay();
            }
        }
    }

    private stay(): void {
        this.leaving.set(undefined);
    }

    protected async openNavigation(): Promise<void> {
        const choice = await this.modals.open(
            'AddonModQuizNavigationModalPage',
            {
                load: () => this.overview.readNow(),
                current: this.summary() ? SUMMARY : this.play()!.attempt.currentpage,
                canChoose: this.canReturn() && !this.isSequential(),
            },
            { lateral: true },
        );
        if (choice) {
            await this.changePage(choice.page, choice.slot);
        }
    }

    /** A button in a question, such as one that has the answer checked. Only the site can do that. */
    protected async behaviourButtonClicked(button: CoreQuestionField): Promise<void> {
        try {
            await this.dom.showConfirm(this.translate.instant('core.areyousure'));
            const task = async () => {
                await this.answers.press(button);
                this.keepHeight();
                // What was read before does not know of it.
                await this.loadPage(this.play()!.attempt.currentpage, CoreSitesReadingStrategy.OnlyNetwork);
                if (this.play()!.offline) {
                    await this.utils.ignoreErrors(this.overview.read(CoreSitesReadingStrategy.OnlyNetwork));
                }
            };
            await this.insist(() => this.work(task));
            const tell = () => void this.list()?.tellResult(getQuestionSlotFromName(button.name));
            afterNextRender(tell, { injector: this.injector });
        } catch (error) {
            this.screen.showError(error, 'addon.mod_quiz.erroraction');
            void this.answers.catchUp();
        }
    }

    protected async finishAttempt(): Promise<void> {
        try {
            if (this.play()!.attempt.state === AddonModQuizProvider.ATTEMPT_IN_PROGRESS) {
                await this.dom.showConfirm(this.translate.instant('addon.mod_quiz.confirmclose'));
            }
            await this.insist(() => this.end({ finish: true }));
        } catch (error) {
            this.screen.showError(error, 'addon.mod_quiz.errorsaveattempt');
        }
    }

    /** The countdown has come to its end. */
    protected async endByTime(): Promise<void> {
        // Browsers draw nothing in a tab behind others: a page that has gone there may still count.
        await (this.isOver || this.endings.bring(() => this.endNow()));
    }

    private async endNow(): Promise<void> {
        const last = this.readLast();
        if (this.clock.isKnown(this.siteId) && !this.isPast()) {
            // The site has told its time since the countdown began.
            this.restartCountdown();

            return;
        }
        const { attempt, quiz } = this.play()!;
        // A page that is turned now could come too late.
        const mustEnd = () => this.block(() => this.endings.mustEnd(quiz, attempt, this.knownEnd, this.siteId));
        if (!this.clock.isKnown(this.siteId) && !(await mustEnd()) && !(await this.isTimeUp())) {
            return;
        }
        this.closeDialogs();
        // Nothing more can be answered, whatever comes of it.
        this.stay();
        await this.block(() => this.endUntilOver(last));
    }

    /** Questions that are still open, such as whether to hand in, are none any more. */
    private closeDialogs(): void {
        if (this.content().nativeElement.getClientRects().length) {
            void this.modals.closeTopOverlay();
        }
    }

    /** Hands in until the site is known to have ended the attempt. Each second counts: nothing is waited for but a connection. */
    private async endUntilOver(last: LastAnswers): Promise<void> {
        let wasRefused = false;
        while (!this.isOver && !this.screen.isGone) {
            const nextTry = waitForNextTry(this.network, END_PAUSE);
            // Asked after the end, a site may take no answer, and still have the attempt handed in. So they are noted before.
            last = this.canReturn() ? this.readLast() : last;
            try {
                this.ending = this.endOnce(last);
                await this.ending;
                if (!this.isOver) {
                    this.ending = undefined;

                    return;
                }
            } catch (error) {
                // The app goes on trying, and says so. A refusal needs its reason.
                this.autoSave.hasFailed.set(true);
                if (!wasRefused && this.utils.isWebServiceError(error)) {
                    wasRefused = true;
                    this.screen.showError(error, 'addon.mod_quiz.errorsaveattempt');
                }
                await nextTry;
            }
        }
    }

    /** Hands in, unless there is more time. */
    private async endOnce(last: LastAnswers): Promise<void> {
        const { attempt, offline, quiz } = this.play()!;
        // Who brings one that is made offline asks for it.
        const mayGoOn = !offline && this.canReturn() && !this.wasHandedIn;
        const isAsked = mayGoOn && this.endings.mayHaveMoved(attempt.id, quiz, this.siteId);
        if (isAsked && (await this.dom.explainSilence(this.hasMoreTime()))) {
            this.restartCountdown();
            this.answers.goOn();

            return;
        }
        const { state } = this.play()!.attempt;
        if (this.quizzes.isAttemptFinished(state)) {
            // The site has ended it when it was asked. It has most likely taken the answers that came with the question in time.
            const isLikely = this.quizzes.isAttemptHandedIn(state) && last.isInTime && last.hasFiles;
            void this.utils.ignoreErrors(this.quizzes.enterEnd(this.play()!, state));
            const keeping = this.utils.ignoreErrors(this.late.keep(this.play()!, last.unsent, isLikely));
            // As after a hand-in, nobody waits for a review that most likely has them all.
            await (isLikely || keeping);
            await this.close();
        } else {
            await this.end({ finish: true, timeUp: true }, this.canReturn() ? undefined : last);
        }
    }

    /** Asks the site with the last answers: without them, it would end the attempt as it has it. */
    private async hasMoreTime(): Promise<boolean> {
        try {
            const state = await this.answers.askWithLast();
            this.play.update((play) => play && { ...play, attempt: { ...play.attempt, state } });
            if (this.canReturn()) {
                this.hearEnd(await this.readEnd());
            }
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                // The hand-in hears why.
                this.endings.noteAsked(this.play()!.attempt.id, this.siteId);

                return false;
            }
            throw error;
        }

        return this.canReturn() && !this.isPast();
    }

    /** Asks the site, where the clock of the device may be wrong. It ends an attempt by itself when answers come after the end. */
    private async isTimeUp(): Promise<boolean> {
        try {
            const state = await (this.play()!.offline ? this.askWithStored() : this.handInQuietly(true));
            this.play.update((play) => play && { ...play, attempt: { ...play.attempt, state } });
            if (this.canReturn() && isForgiving(this.play()!.quiz)) {
                await this.utils.ignoreErrors(this.readEnd().then((endtime) => this.hearEnd(endtime)));
            }
            if (this.canReturn() && !this.clock.isKnown(this.siteId)) {
                // There is time left, and nobody knows how much.
                this.endTime.set(0);
            }
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return true;
            }
            this.autoSave.hasFailed.set(!this.play()!.offline);
        }
        if (this.canReturn()) {
            const doubt = Math.min(ASK_INTERVAL, Math.max(END_PAUSE, this.clock.getDoubt(this.siteId)));
            void waitForNextTry(this.network, this.clock.isKnown(this.siteId) ? 0 : doubt).then(() => {
                if (!this.isOver && !this.screen.isGone) {
                    void this.endByTime();
                }
            });
        }

        return !this.canReturn();
    }

    /**
     * The user may be in the middle of an answer.
     *
     * @param isUrgent Whether the time may be up. Then what went before may hang for longer than the site waits.
     */
    private handInQuietly(isUrgent = false): Promise<string> {
        const send = () => this.autoSave.handOver(() => this.answers.handInOnTheWay(isUrgent), isUrgent);

        return isUrgent ? send() : this.turns.run('page', send);
    }

    /** The same for an attempt that is made offline, and which the site gets as a whole. */
    private async askWithStored(): Promise<string> {
        if (!this.app.isOnline()) {
            throw new CoreError();
        }
        await this.handInPage();
        await this.sendStored();
        if (!(await this.sync.hasDataToSync(this.quizId(), this.siteId))) {
            // Without anything new it was not asked.
            await this.utils.ignoreErrors(this.learnTime());
        }

        return (await this.takeUpAgain()) ? this.play()!.attempt.state : AddonModQuizProvider.ATTEMPT_FINISHED;
    }

    private async end(how: AddonModQuizHandIn, last?: LastAnswers): Promise<void> {
        this.wasHandedIn ||= !how.timeUp;
        const task = async () => {
            if (!this.isOver) {
                await this.handInForGood(how, last);
                await this.close();
            }
        };
        // When the time is up, what went before may hang for longer than the site waits.
        this.ending = how.timeUp ? this.dom.explainSilence(task()) : this.work(task);
        await this.ending;
    }

    /** Completes when the attempt is over. Of the last answers that the site has not got, the user is told. */
    private async handInForGood(
        how: AddonModQuizHandIn,
        { hasFiles, isInTime, unsent }: LastAnswers = this.readLast(),
    ): Promise<void> {
        const play = this.play()!;
        let isLikely = false;
        try {
            const questions = how.timeUp ? undefined : this.summary();
            const handIn = () => this.answers.handInForGood(how, questions && getChecks(questions));
            const isWhole = await (play.offline ? handIn() : this.sync.sendDirectly(play.quiz.id, this.siteId, handIn));
            if (play.offline && how.timeUp) {
                await this.sendStored();
            }
            isLikely = isWhole && isInTime && (hasFiles || !how.timeUp);
        } catch (error) {
            // Asked after the end, the site would close what it may not have got.
            const isAsked = this.utils.isWebServiceError(error) || (!how.timeUp && !this.isPast(ON_THE_WAY));
            if (!isAsked || !(await this.isOverOnSite())) {
                throw error;
            }
        }
        // Sites end an attempt that comes too late without a word, and without its answers.
        const keeping = this.utils.ignoreErrors(this.late.keep(play, unsent, isLikely));
        // Where something may be lost, the files are needed that go with the page.
        await (isLikely || keeping);
    }

    private readLast(): LastAnswers {
        return {
            unsent: this.play()!.offline || this.summary() ? [] : this.answers.getUnsent(),
            isInTime: !this.knownEnd || this.clock.now(this.siteId) < this.knownEnd * 1000 + ON_THE_WAY,
            hasFiles: this.answers.hasAllFiles(),
        };
    }

    private async isOverOnSite(): Promise<boolean> {
        const { attempt, offline, quiz } = this.play()!;
        if (offline) {
            return false;
        }
        const options = this.getFreshOptions();
        const attempts = await this.utils.ignoreErrors(this.quizzes.getUserAttempts(quiz.id, options), []);

        return attempts.some(({ id, state }) => id === attempt.id && this.quizzes.isAttemptFinished(state));
    }

    /** The attempt is answered in another tab of the browser from now on, which has all that was on the device of it. */
    private giveUp(): void {
        this.isOver = true;
        this.answers.giveUp();
        // What stays on the device, and the files beside it, belong to the other tab.
        this.questions.set([]);
        this.closeDialogs();
        void this.nav.remove(this.page);
    }

    /**
     * Goes back to the quiz, which shows what the attempt came to. Whatever shows or hears of that brings no answers: those may still wait for
     * a connection.
     */
    private close(): Promise<void> {
        return leaveContext(async () => {
            const { attempt, offline, quiz } = this.play()!;
            this.isOver = true;
            await awaitStorage(this.answers.end());
            await awaitStorage(this.quizzes.invalidateAllQuizData(quiz.id, quiz.course, attempt.id, this.siteId));
            const synced = !offline || !(await this.sync.hasDataToSync(quiz.id, this.siteId));
            const finished = { quizId: quiz.id, attemptId: attempt.id, synced };
            this.events.trigger(AddonModQuizProvider.ATTEMPT_FINISHED_EVENT, finished, this.siteId);
            await this.sender.noteSent('quiz', this.courseId(), this.siteId);
            // Nobody waits for that: a way back that was begun before waits for the end of the attempt.
            void this.nav.remove(this.page);
        });
    }

    @CoreReads()
    private async loadPage(page: number, readingStrategy?: CoreSitesReadingStrategy): Promise<void> {
        const { attempt, preflightData } = this.play()!;
        const options = { ...this.opener.getOptions(this.play()!), ...(readingStrategy !== undefined && { readingStrategy }) };
        await this.showPage(page, await this.quizzes.getAttemptData(attempt.id, page, preflightData, options));
    }

    /** @param hasLeft Whether the device may have answers that the site lacks. */
    private async showPage(page: number, data: AddonModQuizAttemptPage, hasLeft = true): Promise<void> {
        await this.answers.leavePage();
        this.overview.makeOld();
        this.play.update((play) => play && { ...play, attempt: { ...data.attempt, currentpage: page } });
        const questions = this.quizHelper.showQuestions(this.play()!.quiz, data.questions);
        await (hasLeft && !this.play()!.offline && this.answers.takeUp(questions));
        this.questions.set(questions);
        this.nextPage.set(data.nextpage);
        this.summary.set(undefined);
        void this.noteView(this.play()!, page);
    }

    private async noteView(play: AddonModQuizPlay, page: number): Promise<void> {
        if (!play.offline) {
            // Nobody waits for the site's log, but for the questions.
            await whenIdle(1000);
        }
        await this.log(() => this.quizzes.logViewAttempt(play, page));
    }

    private async loadSummary(): Promise<void> {
        const questions = await this.overview.read();
        await this.answers.leavePage();
        this.questions.set([]);
        this.summary.set(questions);
        void this.log(() => this.quizzes.logViewAttemptSummary(this.play()!));
    }

    /** Near the end, the site could hear what people look at after that, and before their last answers: it would close the attempt. */
    private async log(tell: () => Promise<void>): Promise<void> {
        if (!this.isPast(ON_THE_WAY)) {
            await this.utils.ignoreErrors(tell());
        }
    }

    /** Does what the site takes only from those who know a rule of the quiz that has changed: once more, when they have said it. */
    private async insist(task: () => Promise<void>): Promise<void> {
        try {
            await task();
        } catch (error) {
            if (!(await this.passRules(error))) {
                throw error;
            }
            await task();
        }
    }

    /** Gives whether that was why the site refused something, and is seen to. After the end the site must not be asked. */
    private async passRules(refusal: unknown): Promise<boolean> {
        const play = this.play();
        if (!play || play.offline || this.isOver || this.isPast() || !this.utils.isWebServiceError(refusal)) {
            return false;
        }
        this.renewing ??= this.opener.renew(play, this.screen).finally(() => (this.renewing = undefined));

        return this.renewing;
    }

    /** Does something again that failed because the line had dropped, if that is back in a moment. */
    private async bridgeGap(task: () => Promise<void>): Promise<void> {
        try {
            await task();
        } catch (error) {
            if (this.app.isOnline()) {
                throw error;
            }
            await waitForNextTry(this.network, GAP);
            if (!this.app.isOnline() || this.isPast() || this.screen.isGone) {
                throw error;
            }
            await task();
        }
    }

    /** Does one thing after another, while the page cannot be changed. */
    private async work(task: () => Promise<unknown>): Promise<void> {
        await this.block(() => {
            const work = this.turns.run('page', () => {
                // The form may still hold the questions before those that came a moment ago: they would be handed in again.
                this.changes.detectChanges();

                return this.endings.bring(task);
            });

            return this.play()!.offline ? work : this.dom.explainSilence(work);
        });
    }

    /** Does something while the page cannot be changed. */
    private async block<T>(task: () => Promise<T>): Promise<T> {
        this.workCount++;
        this.isBusy.set(true);
        try {
            return await task();
        } finally {
            this.isBusy.set(--this.workCount > 0 || this.isOver);
        }
    }

    /** Leads to a question, or to the start of what is new. */
    private goTo(slot?: number): void {
        const content = this.content().nativeElement;
        const show = () => {
            if (slot) {
                this.list()?.goTo(slot);
            } else {
                content.querySelector<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true });
                void this.dom.scrollToTop(content, 0);
            }
        };
        afterNextRender(show, { injector: this.injector });
    }

    /** Keeps the place on screen while the questions are drawn anew. */
    private keepHeight(): void {
        const { offsetHeight, style } = this.form()!.nativeElement;
        style.minHeight = `${offsetHeight}px`;
        setTimeout(() => (style.minHeight = ''), SETTLING);
    }
}
