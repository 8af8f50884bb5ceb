import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    ElementRef,
    inject,
    Injector,
    input,
    OnInit,
    runInInjectionContext,
    signal,
    viewChild,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreCourseActivitySender } from '@core/activity/providers/activity-sender';
import { CoreTurns } from '@classes/turns';
import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreProgressBarComponent } from '@components/progress-bar/progress-bar';
import { CoreTimerComponent } from '@components/timer/timer';
import { DeviceNetwork } from '@device/network';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreModals } from '@navigation/modals';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import { leadTo } from '@singletons/lead-to';

import { isSet } from '../../classes/flag';
import { readButtons, readContents, readQuestion } from '../../classes/page-html';
import { AddonModLessonFeedbackComponent } from '../../components/feedback/feedback';
import { AddonModLessonQuestionComponent } from '../../components/question/question';
import { LessonJump } from '../../constants';
import { AddonModLessonProvider } from '../../providers/lesson';
import type { AddonModLessonOutcome, AddonModLessonShownPage } from '../../providers/lesson-engine';
import { AddonModLessonOfflineProvider } from '../../providers/lesson-offline';
import { AddonModLessonSyncProvider } from '../../providers/lesson-sync';
import type {
    AddonModLessonEolPageDataEntry,
    AddonModLessonFormData,
    AddonModLessonLessonRecord,
    AddonModLessonMessageRecord,
    AddonModLessonStanding,
} from '../../providers/records';
import { AddonModLessonRetake } from './retake';

/** A way on after an answer. */
interface Way {
    label: string;
    pageId: number;
}

/** A lesson page by page, and what it came to at the end. */
@Component({
    selector: 'page-addon-mod-lesson-player',
    templateUrl: './player.html',
    styleUrl: './player.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModLessonFeedbackComponent,
        AddonModLessonQuestionComponent,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreProgressBarComponent,
        CoreTimerComponent,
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
export class AddonModLessonPlayerPage implements OnInit {
    readonly lessonId = input.required({ transform: Number });
    readonly courseId = input.required({ transform: Number });
    /** The page to begin with; the first if absent. It may be the end of the lesson, for who left after the last answer. */
    readonly pageId = input<number>();
    readonly password = input<string>();
    /** Whether to look at the retake that was finished last. */
    readonly review = input<boolean>();
    /** The number of the retake that goes on, or was finished. */
    readonly retake = input<number>();

    protected readonly component = AddonModLessonProvider.COMPONENT;
    protected readonly screen = new CoreContentScreen(
        (tellAge) => tellAge(),
        ({ component }) => component === AddonModLessonProvider.COMPONENT,
    );
    protected readonly lesson = signal<AddonModLessonLessonRecord | undefined>(undefined);
    protected readonly loaded = signal(false);
    /** Whether the next page, or what is said to an answer, is on its way. */
    protected readonly isBusy = signal(false);
    protected readonly messages = signal<AddonModLessonMessageRecord[]>([]);
    /** How many retakes the user has finished, on the first page of another. */
    protected readonly earlierRetakes = signal(0);
    protected readonly endTime = signal(0);

    /** What is on screen: a page, or what is said to the answer to it, or the end of the lesson. */
    protected readonly page = signal<AddonModLessonShownPage | undefined>(undefined);
    protected readonly outcome = signal<AddonModLessonOutcome | undefined>(undefined);
    protected readonly end = signal<Record<string, AddonModLessonEolPageDataEntry> | undefined>(undefined);

    protected readonly standing = computed<AddonModLessonStanding>(() => this.outcome() ?? this.page() ?? {});
    protected readonly contents = computed(() => this.page() && readContents(this.page()!));
    protected readonly isQuestion = computed(() => !!this.page() && this.lessons.isQuestionPage(this.page()!.page.type));
    protected readonly questions = computed(() => (this.isQuestion() ? [readQuestion(this.page()!)] : []));
    protected readonly buttons = computed(() => (this.isQuestion() ? [] : readButtons(this.page()?.pagecontent)));
    protected readonly hasUsual = computed(() => isSet(this.lesson()?.feedback));
    protected readonly ways = computed(() => this.findWays(this.outcome()));
    protected readonly facts = computed(() => Object.values(this.end() ?? {}).filter(({ message }) => message));
    /** The page from which the user can look at their answers. */
    protected readonly reviewPageId = computed(() => {
        const address = this.end()?.['reviewlesson']?.value;

        return typeof address === 'string' ? Number(this.urls.extractUrlParams(address)['pageid'] ?? 0) : 0;
    });
    protected readonly activityLink = computed(() => String(this.end()?.['activitylink']?.value ?? ''));
    protected readonly hasMenu = computed(() => this.hasPageList() || !!this.lesson()?.mediafiles?.length);
    protected readonly box = computed(() => {
        const lesson = this.lesson();

        return isSet(lesson?.slideshow)
            ? { width: this.dom.formatPixelsSize(lesson!.mediawidth), height: this.dom.formatPixelsSize(lesson!.mediaheight) }
            : undefined;
    });
    protected readonly isOffline = computed(() => !!this.run() && this.run()!.isOffline());
    /** Whether the retake has ended without the site, which takes it only for a while. Then it leaves at once, and nobody goes back. */
    private readonly isLeaving = computed(() => !!this.end() && this.isOffline() && !!this.lesson()?.timelimit);
    private readonly hasPageList = computed(() => isSet(this.page()?.displaymenu) && !this.isLeaving());

    protected readonly run = signal<AddonModLessonRetake | undefined>(undefined);
    private readonly questionForm = viewChild(AddonModLessonQuestionComponent);
    private readonly content = viewChild.required<IonContent, ElementRef<HTMLElement>>(IonContent, { read: ElementRef });

    private readonly app = inject(CoreAppProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly injector = inject(Injector);
    private readonly lessons = inject(AddonModLessonProvider);
    private readonly modals = inject(CoreModals);
    private readonly nav = inject(NavController);
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly navPage = inject(NAV_PAGE);
    private readonly offline = inject(AddonModLessonOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly sync = inject(AddonModLessonSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly turns = new CoreTurns();
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private editing?: CoreSyncEditing;
    private works = 0;
    /** Whether the time is up, and the retake has not been ended. Nothing more can be answered then. */
    private isOutOfTime = false;
    /** What the learner has handed in last, until the site has said something to it. */
    private unsent?: { page: AddonModLessonShownPage; form: AddonModLessonFormData };
    /** Whether something else stands on the screen since the last thing was done. */
    private isNew = false;

    constructor() {
        inject(DeviceNetwork)
            .onConnect()
            .pipe(takeUntilDestroyed())
            .subscribe(() => this.isOutOfTime && void this.timeUp());
        const noteSent = ({ activityId }: { activityId: string }) =>
            Number(activityId) === this.lessonId() && this.isLeaving() && this.run()!.isOffline.set(false);
        this.screen.on(AddonModLessonSyncProvider.AUTO_SYNCED, noteSent, this.siteId);
    }

    ngOnInit(): void {
        void this.start();
    }

    /** No gesture takes the page away: a retake could begin meanwhile. */
    ionViewCanLeave(): boolean {
        return true;
    }

    /** Whoever looks back, or reads the result, can do so again. */
    hasBegun(): boolean {
        return !this.end() && !this.run()?.isReview;
    }

    @CoreReads()
    protected async start(): Promise<void> {
        this.loaded.set(false);
        this.screen.loadError.set('');
        // What was done without the site stays where it is while the lesson goes on.
        const { screen } = this;
        const { ready } = (this.editing ??= screen.hold(() => this.sync.startEditing(this.lessonId(), this.siteId)));
        try {
            // An answer that a silent site may still take does no harm: what is known of the retake is read anew with each step.
            await screen.ask(async () => (await this.sites.getSite(this.siteId)).outlasts(ready));
            const run = await screen.ask(() => this.open());
            this.run.set(run);
            if (await screen.ask(() => run.isFinished())) {
                await this.finishRetake();

                return;
            }
            const { accessInfo } = run.play;
            if (!run.isReview && accessInfo.attemptscount > (this.retake() ?? Infinity)) {
                this.dom.showToast('addon.mod_lesson.warningretakefinished', true);
                await this.leave();

                return;
            }
            const messages = run.isReview ? [] : await run.launch(this.pageId());
            const endTime = run.isReview ? 0 : await screen.ask(() => run.getEndTime());
            const left = { retake: accessInfo.attemptscount, from: this.pageId() || accessInfo.firstpageid };
            const isBegun = !run.isReview && this.lessons.leftDuringTimed(accessInfo);
            const pageId = isBegun ? this.sync.findWay(this.lessonId(), left, this.siteId) : left.from;
            await this.loadPage(pageId, messages);
            // If the time is up already, the end must not come before the page, which would take its place.
            this.endTime.set(this.end() ? 0 : endTime);
            this.earlierRetakes.set(this.pageId() ? 0 : accessInfo.attemptscount);
            void this.sync.deleteRetakeFinishedInSync(this.lessonId(), this.siteId);
        } catch (error) {
            if (this.review() && this.utils.isWebServiceError(error)) {
                void this.sync.deleteRetakeFinishedInSync(this.lessonId(), this.siteId);
            }
            this.screen.showLoadError(error, 'core.course.errorgetmodule');
        } finally {
            this.isNew = false;
            this.loaded.set(true);
        }
    }

    /** Hands in an answer, or presses a button of a page without a question. */
    protected processPage(form: AddonModLessonFormData): Promise<void> {
        return this.work('Error processing page', async () => {
            const run = this.run()!;
            const page = this.page()!;
            const handIn = async () => {
                this.unsent = { page, form };
                try {
                    const send = () => run.process(page, form);
                    const answered = await (this.questionForm()?.send(send) ?? send());
                    this.unsent = undefined;

                    return answered;
                } catch (error) {
                    if (this.utils.isWebServiceError(error)) {
                        this.unsent = undefined;
                    }
                    if (!run.mayBeOver(error)) {
                        throw error;
                    }

                    return undefined;
                }
            };
            const outcome = this.isOutOfTime ? undefined : await handIn();
            if (!outcome) {
                this.isOutOfTime = true;
                await this.finishRetake();

                return;
            }
            this.questionForm()?.unsaved.saved(outcome.sent);
            // Who is asked whether to try again has not gone on yet.
            if (!run.isReview && (this.screen.isGone || this.findWays(outcome).length === 1)) {
                const way = { retake: run.play.accessInfo.attemptscount, from: page.page.id, to: outcome.newpageid };
                this.sync.noteWay(this.lessonId(), way, this.siteId);
            }
            if (isSilent(outcome)) {
                try {
                    await this.loadPage(outcome.newpageid);
                } catch (error) {
                    // It was handed in, and must not be a second time.
                    this.showOutcome(outcome);
                    throw error;
                }
            } else {
                this.showOutcome(outcome);
            }
        });
    }

    protected changePage(pageId: number): Promise<void> {
        return this.work('Error loading page', () => this.loadPage(pageId));
    }

    /** Takes over the time limit that the site knows now: some get more while they are at it. Nobody waits for that. Never fails. */
    protected async followLimit(): Promise<void> {
        const { lesson } = this.run()!.play;
        const reading = this.readLesson(CoreSitesReadingStrategy.OnlyNetwork);
        const { timelimit = 0 } = await this.utils.ignoreErrors(reading, lesson);
        const more = timelimit - (lesson.timelimit ?? 0);
        lesson.timelimit = timelimit;
        this.endTime.update((end) => end && timelimit && end + more);
    }

    /** The countdown has come to its end. */
    protected async timeUp(): Promise<void> {
        this.endTime.set(0);
        this.isOutOfTime = !this.end();
        // An answer that is on its way still counts. It may also have led to the end.
        await this.work('Error finishing attempt', async () => (this.isOutOfTime ? this.finishRetake() : undefined), true);
    }

    protected reviewLesson(pageId: number): Promise<void> {
        const run = this.run()!;

        return this.work('Error loading page', async () => {
            // Only the site can show it.
            Object.assign(run, { isReview: true });
            run.isOffline.set(false);
            await this.loadPage(pageId);
        });
    }

    protected async openMenu(): Promise<void> {
        const current = this.end() ? undefined : this.page()?.page.id;
        const load = this.hasPageList() ? () => this.run()!.getPages() : undefined;
        const params = { lesson: this.lesson()!, courseId: this.courseId(), current, load };
        const pageId = await this.modals.open('AddonModLessonMenuModalPage', params, { lateral: true });
        const isChosen = pageId !== undefined && pageId !== current;
        if (isChosen && ((await this.questionForm()?.unsaved.canLeave()) ?? true)) {
            await this.changePage(pageId);
        }
    }

    private readLesson(readingStrategy: CoreSitesReadingStrategy): Promise<AddonModLessonLessonRecord> {
        const [id, password] = [this.lessonId(), this.password() || undefined];
        const options = { cmId: this.lesson()!.coursemodule, readingStrategy, siteId: this.siteId };

        return password === undefined
            ? this.lessons.getLessonById(this.courseId(), id, options)
            : this.lessons.getLessonWithPassword(id, { ...options, password });
    }

    /** Finds out how the lesson can be taken now, and by whom. */
    private async open(): Promise<AddonModLessonRetake> {
        const { OnlyNetwork, PreferCache } = CoreSitesReadingStrategy;
        const { siteId } = this;
        const [courseId, id] = [this.courseId(), this.lessonId()];
        const listed = await this.lessons.getLessonById(courseId, id, { siteId });
        if (!this.lessons.isLessonOffline(listed)) {
            // There is no way on without what the site makes of what was sent last.
            await this.editing!.ready;
        }
        const [hasOffline, isEndWaiting] = await Promise.all([
            // Where the lesson needs the site, that tells what it came to.
            this.offline.hasOfflineData(id, siteId, this.lessons.isLessonOffline(listed)),
            this.offline.hasFinishedRetake(id, siteId),
        ]);
        // The site cannot show what waits here.
        const isReview = !!this.review() && !isEndWaiting;
        this.lesson.set(listed);
        const options = { cmId: listed.coursemodule, siteId };
        const password = this.password() || undefined;
        const canBeOffline = !isReview && this.lessons.isLessonOffline(listed);
        let isOffline = !isReview && (hasOffline || (!this.app.isOnline() && canBeOffline));

        // Those with a password do not tell at first.
        const mayBeTimed = !isReview && listed.timelimit !== 0;
        // Without an answer, the clock of the site tells what is left.
        const noTimers = (error: unknown) => (this.utils.isWebServiceError(error) ? [] : undefined);
        const read = async (readingStrategy: CoreSitesReadingStrategy) =>
            Promise.all([
                this.lessons.getAccessInformation(id, { ...options, readingStrategy }),
                this.readLesson(readingStrategy),
                mayBeTimed ? this.lessons.getTimers(id, { ...options, readingStrategy }).catch(noTimers) : [],
            ]);
        const readNow = async () => {
            const reading = read(OnlyNetwork);
            const site = await this.sites.getSite(siteId);
            try {
                if (!canBeOffline || !(await site.outlasts(reading))) {
                    return await reading;
                }
            } catch (error) {
                if (!canBeOffline || this.utils.isWebServiceError(error)) {
                    throw error;
                }
            }
            reading.catch(() => undefined);
            isOffline = true;

            return read(PreferCache);
        };
        const [accessInfo, lesson, timers] = await (isOffline ? read(PreferCache) : readNow());
        this.lesson.set(lesson);
        const reason = this.lessons.getPreventAccessReason(accessInfo, password !== undefined, isReview);
        if (reason) {
            throw CoreWSError.refused(reason.message);
        }
        if (isReview && this.retake() !== accessInfo.attemptscount - 1) {
            throw CoreWSError.refused(this.translate.instant('addon.mod_lesson.errorreviewretakenotlast'));
        }
        const earlierStart = timers ? timers.at(-1)?.starttime : null;
        const play = { lesson, courseId, accessInfo, password, earlierStart, siteId };

        return runInInjectionContext(this.injector, () => new AddonModLessonRetake(play, isOffline, isReview));
    }

    @CoreReads()
    private async loadPage(pageId: number, messages: AddonModLessonMessageRecord[] = []): Promise<void> {
        if (!pageId) {
            // There is no such page, as before the first one.
            await this.leave();

            return;
        }
        const isEnd = this.isOutOfTime || pageId === LessonJump.endOfLesson;
        const page = isEnd ? undefined : await this.run()!.getPage(pageId);
        if (!page) {
            await this.finishRetake();

            return;
        }
        this.messages.set([...messages, ...page.messages]);
        this.earlierRetakes.set(0);
        this.outcome.set(undefined);
        this.end.set(undefined);
        this.unsent = undefined;
        this.page.set(page);
        if (!this.screen.isGone) {
            this.sync.forgetWay(this.lessonId(), this.siteId);
        }
        this.scrollToTop();
    }

    private async finishRetake(): Promise<void> {
        const run = this.run()!;
        if (this.isOutOfTime && this.unsent) {
            // Sites take for a minute what was handed in when the time was up.
            const { form, page } = this.unsent;
            await run.process(page, form).catch((error) => {
                if (!this.utils.isWebServiceError(error)) {
                    throw error;
                }
            });
            this.unsent = undefined;
        }
        // An end that waits already goes to the site with all the rest, once the learner has seen the result.
        if (run.isOffline() && this.app.isOnline() && !(await run.isFinished())) {
            await this.sendSteps(run);
        }
        const { data, messages } = await run.finish(this.isOutOfTime);
        this.isOutOfTime = false;
        this.endTime.set(0);
        this.messages.set(messages);
        this.outcome.set(undefined);
        this.end.set(data);
        if (this.isLeaving()) {
            this.editing?.end();
        }
        await this.sender.noteSent('lesson', this.courseId(), this.siteId);
        this.scrollToTop();
    }

    /** Gives the site what was done without it, so that it can end the retake. Where that fails, the retake ends on the device. */
    private async sendSteps(run: AddonModLessonRetake): Promise<void> {
        const { accessInfo, lesson } = run.play;
        this.editing?.end();
        let warning: string | undefined;
        try {
            const { remains, warnings } = await this.sync.syncLesson(lesson.id, true, this.siteId);
            run.isOffline.set(!!remains);
            [warning] = warnings;
        } catch {
            return;
        } finally {
            // What people have ended is ended also if they have left.
            if (!this.screen.isGone) {
                this.editing = this.screen.hold(() => this.sync.startEditing(lesson.id, this.siteId));
            }
        }
        const readingStrategy = CoreSitesReadingStrategy.OnlyNetwork;
        const options = { cmId: lesson.coursemodule, siteId: this.siteId, readingStrategy };
        const now = await this.lessons.getAccessInformation(lesson.id, options);
        if (now.attemptscount !== accessInfo.attemptscount) {
            // What was answered stands beside the lesson, with the reason why it does not count.
            this.screen.showError(warning, 'addon.mod_lesson.warningretakefinished');
            await this.leave();
            throw this.dom.createCanceledError();
        }
        if (warning) {
            this.screen.showError(warning, warning);
        }
    }

    private async leave(): Promise<void> {
        this.questionForm()?.unsaved.cancelled();
        await this.nav.leave(this.navPage);
    }

    private showOutcome(outcome: AddonModLessonOutcome): void {
        this.messages.set(outcome.messages ?? []);
        this.outcome.set(outcome);
        this.scrollToTop();
    }

    private findWays(outcome?: AddonModLessonOutcome): Way[] {
        if (!outcome) {
            return [];
        }
        const { correctanswer, isessayquestion, maxattemptsreached, newpageid, noanswer, reviewmode } = outcome;
        const { id: pageId, nextpageid } = this.page()!.page;
        const isDone = [correctanswer, noanswer, isessayquestion, maxattemptsreached].some(isSet);
        if (isDone || isSilent(outcome) || !isSet(this.lesson()?.review)) {
            return [{ label: 'addon.mod_lesson.continue', pageId: newpageid }];
        }

        const isStaying = newpageid === pageId;
        if (isSet(reviewmode)) {
            // Whoever only looks back need not get it right to go on.
            const onwards = isStaying ? nextpageid || LessonJump.endOfLesson : newpageid;

            return [{ label: 'addon.mod_lesson.reviewquestioncontinue', pageId: onwards }];
        }

        return [
            { label: 'addon.mod_lesson.reviewquestionback', pageId },
            ...(isStaying ? [] : [{ label: 'addon.mod_lesson.reviewquestioncontinue', pageId: newpageid }]),
        ];
    }

    /**
     * Does one thing at a time, and says what failed.
     *
     * @param canWait Whether to do it once what is under way is done. What people press in the meantime has no effect.
     */
    private async work(errorMessage: string, task: () => Promise<void>, canWait = false): Promise<void> {
        if (this.isBusy() && !canWait) {
            return;
        }
        this.works++;
        this.isBusy.set(true);
        try {
            await this.dom.explainSilence(this.turns.run('page', task));
        } catch (error) {
            this.screen.showError(error, errorMessage);
        } finally {
            this.isBusy.set(--this.works > 0);
            if (this.isNew && !this.works) {
                this.isNew = false;
                afterNextRender(() => this.goToNew(), { injector: this.injector });
            }
        }
    }

    private goToNew(): void {
        leadTo(
            this.content().nativeElement.querySelector<HTMLElement>(
                '.addon-mod-lesson-page > :is(.addon-mod-lesson-notice, addon-mod-lesson-feedback, h2)',
            ),
        );
    }

    private scrollToTop(): void {
        this.isNew = true;
        void this.dom.scrollToTop(this.content().nativeElement, 0);
    }
}

/** Whether the lesson goes on without a word to the answer. */
const isSilent = ({ inmediatejump, nodefaultresponse }: AddonModLessonOutcome) =>
    isSet(nodefaultresponse) || isSet(inmediatejump);
