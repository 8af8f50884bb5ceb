import {
    afterNextRender,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    ElementRef,
    inject,
    Injector,
    input,
    OnInit,
    signal,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { ACTIVITY_WRITTEN_EVENT, CoreCourseActivitySender } from '@core/activity/providers/activity-sender';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreCourseOpening } from '@core/course/opening/opening';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { DeviceNetwork } from '@device/network';
import { CoreFormatTextDirective } from '@directives/format-text';
import { NAV_PAGE, NavController } from '@navigation/nav-controller';
import { CoreContentScreen, CoreReads } from '@navigation/screen';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreSyncEditing } from '@providers/sync/base-sync';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { isSameAnswer, readFields } from '../../classes/answers';
import type { AddonModFeedbackFormElement } from '../../classes/form-element';
import { findObstacle, isOpenNow } from '../../classes/open';
import { AddonModFeedbackPageDraft } from '../../classes/page-draft';
import { AddonModFeedbackItemComponent } from '../../components/item/item';
import { AddonModFeedbackCaptchaError, AddonModFeedbackProvider } from '../../providers/feedback';
import { AddonModFeedbackHelperProvider } from '../../providers/feedback-helper';
import { AddonModFeedbackOfflineProvider } from '../../providers/feedback-offline';
import { AddonModFeedbackSyncProvider } from '../../providers/feedback-sync';
import type {
    AddonModFeedbackPageResponses,
    AddonModFeedbackProcessPageReply,
    AddonModFeedbackWSAccessInfo,
    AddonModFeedbackWSFeedback,
    AddonModFeedbackWSItem,
} from '../../providers/records';

/** After this time on a page, in milliseconds, people may have been busy on another device. */
const LONG_OPEN = 60_000;

/** A questionnaire, answered page by page, or all of it to look at. */
@Component({
    selector: 'page-addon-mod-feedback-form',
    templateUrl: './form.html',
    styleUrl: './form.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        AddonModFeedbackItemComponent,
        CoreBackButtonComponent,
        CoreFormatTextDirective,
        CoreIconComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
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
export class AddonModFeedbackFormPage implements OnInit {
    readonly module = input.required<CoreCourseModuleData>();
    readonly courseId = input.required<number>();
    /** The page to begin with; the one on which the user stopped when absent. */
    readonly page = input<number>();
    /** Stands above until the name is known. */
    readonly title = input<string>();
    /** Whether to show all pages at once, to be read only. */
    readonly preview = input<boolean>();

    protected readonly feedback = signal<AddonModFeedbackWSFeedback | undefined>(undefined);
    protected readonly access = signal<AddonModFeedbackWSAccessInfo | undefined>(undefined);
    protected readonly items = signal<AddonModFeedbackFormElement[]>([]);
    protected readonly currentPage = signal(0);
    protected readonly hasPrevPage = signal(false);
    protected readonly hasNextPage = signal(false);
    protected readonly isPreview = signal(false);
    /** Key of the text that says why somebody who came to answer cannot. */
    protected readonly obstacle = signal('');
    protected readonly feedbackLoaded = signal(false);
    /** Whether a page is being sent. */
    protected readonly isBusy = signal(false);
    protected readonly isOffline = signal(false);
    /** What came of the last page. */
    protected readonly completion = signal<AddonModFeedbackProcessPageReply | undefined>(undefined);
    protected readonly hasErrors = computed(() => this.items().some(isWrong));

    protected readonly component = AddonModFeedbackProvider.COMPONENT;
    private readonly app = inject(CoreAppProvider);
    private readonly content = viewChild.required<IonContent, ElementRef<HTMLElement>>(IonContent, { read: ElementRef });
    private readonly courseOpening = inject(CoreCourseOpening);
    private readonly courses = inject(CoreCourseProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly feedbacks = inject(AddonModFeedbackProvider);
    private readonly helper = inject(AddonModFeedbackHelperProvider);
    private readonly injector = inject(Injector);
    private readonly links = inject(CoreContentLinksHelperProvider);
    private readonly nav = inject(NavController);
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly navPage = inject(NAV_PAGE);
    protected readonly screen = new CoreContentScreen(
        (tellAge) => {
            this.readAt = 0;
            tellAge();
        },
        ({ component }) => component === AddonModFeedbackProvider.COMPONENT,
    );
    private readonly offline = inject(AddonModFeedbackOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly siteId = this.sites.getCurrentSiteId();
    private readonly sync = inject(AddonModFeedbackSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);

    private readonly draft = new AddonModFeedbackPageDraft(this.siteId);
    /** The answers as they were when the page was shown. */
    private original?: AddonModFeedbackPageResponses;
    private readAt = 0;
    /** Set as long as the user looks at answers that are complete, and wait to be sent. */
    private changing?: CoreSyncEditing;
    /** Whether any page was sent or kept, and what the activity shows then. */
    private submitted?: 'overview' | 'analysis';

    constructor() {
        const showNetwork = () => this.isOffline.set(!this.app.isOnline());
        showNetwork();
        const subscription = inject(DeviceNetwork).onchange().subscribe(showNetwork);
        inject(DestroyRef).onDestroy(() => {
            subscription.unsubscribe();
            if (this.changing) {
                this.changing.end();
                // They stayed as they were, so they go now.
                void this.utils.ignoreErrors(this.sync.outbox.syncSite(this.siteId));
            }
            this.announce();
        });
    }

    async ngOnInit(): Promise<void> {
        this.screen.on(
            AddonModFeedbackSyncProvider.AUTO_SYNCED,
            ({ activityId, warnings }) => {
                if (!warnings.length) {
                    void this.showSent(Number(activityId));
                }
            },
            this.siteId,
        );
        await this.fetchData();
        const feedback = this.feedback();
        if (feedback) {
            const log = this.feedbacks.logView(feedback.id, feedback.name, true, this.siteId);
            if (await this.utils.promiseWorks(log)) {
                this.courses.checkModuleCompletion(this.courseId(), this.module().completiondata, this.siteId);
            }
        }
    }

    async ionViewCanLeave(isCovered?: boolean): Promise<boolean> {
        if (this.isBusy()) {
            // They arrive all the same, or are back in their draft.
            return true;
        }
        // Should answers that wait go unchanged, the draft of their change would go with them.
        if (isCovered && !this.changing) {
            return true;
        }
        const isUnchanged =
            !this.original || !!this.completion() || JSON.stringify(this.readAnswers()) === JSON.stringify(this.original);
        const canLeave =
            isUnchanged ||
            (await this.utils.promiseWorks(this.domUtils.showConfirm(this.translate.instant('core.confirmcanceledit'))));
        const feedback = this.feedback();
        if (canLeave && feedback && this.original) {
            await this.draft.discard(feedback.id, this.currentPage());
        }

        return canLeave;
    }

    /** What is typed is still there when the app was stopped. */
    protected keepDraft(): void {
        const feedback = this.feedback();
        const { original } = this;
        if (feedback && original && !this.isPreview() && !this.isBusy()) {
            this.draft.save(feedback.id, this.currentPage(), () => ({
                items: this.items(),
                responses: this.readAnswers(),
                original,
            }));
        }
    }

    /** Never fails: an error stands in place of the questions. */
    @CoreReads()
    protected async fetchData(): Promise<void> {
        this.feedbackLoaded.set(false);
        this.screen.loadError.set('');
        try {
            const feedback = await this.feedbacks.getFeedback(this.courseId(), this.module().id, { siteId: this.siteId });
            if (!(await this.startChanging(feedback.id))) {
                // What waits goes first, so that the site knows what to ask.
                await this.utils.ignoreErrors(this.sync.syncFeedback(feedback.id, this.siteId));
            }
            const start = this.page() ?? this.findStart(feedback.id);
            const page = Promise.resolve(start);
            page.catch(() => undefined);
            // With all items at hand, the user can go on without a connection.
            void this.utils.ignoreErrors(this.feedbacks.getItems(feedback.id, { cmId: this.module().id, siteId: this.siteId }));
            void this.sync.noteSeen(feedback.id, this.siteId);

            const access = await this.feedbacks.getFeedbackAccessInformation(feedback.id, this.getOptions());
            const isOpen = this.app.isOnline() ? access.isopen : isOpenNow(feedback);
            this.isPreview.set(this.preview() || !isOpen || !access.cansubmit || access.isempty);
            this.obstacle.set(this.preview() || !access.cancomplete ? '' : findObstacle({ ...access, isopen: isOpen }));
            this.access.set(access);
            await this.fetchFeedbackPageData(feedback.id, this.isPreview() ? 0 : await page);
            if (!this.items().length && this.page() !== undefined && !this.isPreview()) {
                // A link may name a page that is not there, or has nothing to ask any more.
                await this.fetchFeedbackPageData(feedback.id, await this.findStart(feedback.id));
            }
            this.feedback.set(feedback);
        } catch (error) {
            this.screen.showLoadError(error, 'core.course.errorgetmodule');
        }
        this.feedbackLoaded.set(true);
    }

    /** Gives whether the answers are complete, and only wait to be sent: they are held back then. */
    private async startChanging(feedbackId: number): Promise<boolean> {
        if (!this.changing && !this.preview()) {
            const changing = await this.sync.startChanging(feedbackId, this.siteId);
            if (this.screen.isGone) {
                changing?.end();
            } else {
                this.changing = changing;
            }
        }

        return !!this.changing;
    }

    protected async gotoPage(goPrevious: boolean): Promise<void> {
        const feedback = this.feedback();
        if (!feedback || this.isBusy()) {
            return;
        }
        const elements = copy(this.items());
        const responses = this.helper.getPageItemsResponses(elements);
        const formHasErrors = elements.some(isWrong);
        if (!goPrevious) {
            this.items.set(elements);
        }
        this.isBusy.set(true);
        try {
            if (this.changing) {
                const isUnchanged = JSON.stringify(responses) === JSON.stringify(this.original);
                if (isUnchanged && (await this.turnPage(feedback.id, goPrevious ? -1 : 1))) {
                    return;
                }
                await this.offline.keepPagesFrom(feedback.id, this.currentPage(), this.siteId);
                this.changing.end();
                this.changing = undefined;
            }
            if (await this.takeNewer(feedback.id)) {
                void this.domUtils.showAlert(undefined, this.translate.instant('addon.mod_feedback.changedelsewhere'));

                return;
            }
            const { courseId, siteId } = { courseId: this.courseId(), siteId: this.siteId };
            const options = { goPrevious, formHasErrors, courseId, cmId: this.module().id, siteId };
            const reply = await this.domUtils.explainSilence(
                this.feedbacks.processPage(feedback.id, this.currentPage(), responses, options),
            );
            const isRefused = !goPrevious && !formHasErrors && !reply.completed && reply.jumpto === this.currentPage();
            if (!isRefused) {
                this.original = responses;
                // What is left on pages that are not asked any more would turn up when the user answers again.
                await this.draft.discard(feedback.id, reply.completed ? undefined : this.currentPage());
            }
            if (this.screen.isGone) {
                // The activity was told how things stood before.
                const written = { cmId: this.module().id, isSent: !reply.offline };
                this.events.trigger(ACTIVITY_WRITTEN_EVENT, written, this.siteId);
            }
            await this.showReply(feedback, reply, goPrevious);
        } catch (error) {
            if (error instanceof AddonModFeedbackCaptchaError) {
                await this.draft.discard(feedback.id, this.currentPage());
                this.original = responses;
                void this.domUtils.showAlert(undefined, this.translate.instant('addon.mod_feedback.captchaneedsconnection'));
            } else {
                this.screen.showError(error, 'core.course.errorgetmodule');
            }
        } finally {
            this.isBusy.set(false);
        }
    }

    /** Shows the next page to somebody who only looks at their answers. Gives whether there is one. */
    private async turnPage(feedbackId: number, step: 1 | -1): Promise<boolean> {
        const options = { cmId: this.module().id, siteId: this.siteId };
        const page = await this.feedbacks.getPageJumpTo(feedbackId, this.currentPage() + step, step, options);
        if (page === undefined) {
            return false;
        }
        await this.draft.discard(feedbackId, this.currentPage());
        await this.fetchFeedbackPageData(feedbackId, page);
        this.scrollToTop();

        return true;
    }

    /** Leads on from the end of the questionnaire. */
    protected async continue(): Promise<void> {
        const url = this.completion()?.siteaftersubmit;
        if (!url) {
            await this.courseOpening.getAndOpenCourse(undefined, this.courseId(), undefined, this.siteId);

            return;
        }
        const loading = this.domUtils.showModalLoading();
        try {
            if (!(await this.links.handleLink(url, undefined, this.nav))) {
                await (await this.sites.getSite(this.siteId)).openInBrowserWithAutoLoginIfSameSite(url);
            }
        } catch (error) {
            this.screen.showError(error, 'core.unexpectederror');
        } finally {
            loading.dismiss();
        }
    }

    protected async showAnalysis(): Promise<void> {
        const module = this.module();
        const below = this.nav.pages().at(-2);
        if (below?.name === 'AddonModFeedbackIndexPage' && (below.params['module'] as { id?: number }).id === module.id) {
            this.submitted = 'analysis';
            await this.nav.leave(this.navPage);
        } else {
            // The user came by a link.
            const params = { module, courseId: this.courseId(), tab: 'analysis' };
            await this.nav.push('AddonModFeedbackIndexPage', params);
        }
    }

    private async showReply(
        { id }: AddonModFeedbackWSFeedback,
        reply: AddonModFeedbackProcessPageReply,
        goPrevious: boolean,
    ): Promise<void> {
        if (reply.completed) {
            this.submitted = 'overview';
            this.completion.set(reply);
            this.items.set([]);
            this.scrollToTop();
            this.courses.checkModuleCompletion(this.courseId(), this.module().completiondata, this.siteId);
            await this.sender.noteSent('feedback', this.courseId(), this.siteId);
            await this.utils.ignoreErrors(
                Promise.all([
                    this.feedbacks.invalidateFeedbackAccessInformationData(id, this.siteId),
                    this.feedbacks.invalidateResumePageData(id, this.siteId),
                ]),
            );
            const access = this.feedbacks.getFeedbackAccessInformation(id, { cmId: this.module().id, siteId: this.siteId });
            this.access.set((await this.utils.ignoreErrors(access)) ?? this.access());
        } else if (reply.jumpto === this.currentPage()) {
            if (this.hasErrors()) {
                this.showFirstError();
            } else {
                // It may be the captcha, which then has to be answered anew.
                this.items.update((items) => items.map((item) => (item.typ === 'captcha' ? { ...item, value: '' } : item)));
                void this.domUtils.showErrorModal('addon.mod_feedback.notaccepted', true);
            }
        } else {
            this.submitted = 'overview';
            void this.utils.ignoreErrors(this.feedbacks.invalidateResumePageData(id, this.siteId));
            // An earlier page that had waited was not accepted, so nothing is handed in yet.
            const isSentBack = !goPrevious && reply.jumpto < this.currentPage();
            await this.fetchFeedbackPageData(id, isSentBack ? await this.findStart(id) : reply.jumpto);
            this.scrollToTop();
            if (isSentBack) {
                void this.domUtils.showErrorModal('addon.mod_feedback.notaccepted', true);
            }
        }
    }

    /** What waited when the questionnaire was completed may have been sent since. */
    private async showSent(feedbackId: number): Promise<void> {
        const isCurrent = feedbackId === this.feedback()?.id && !!this.completion()?.offline;
        if (isCurrent && !(await this.sync.hasOfflineWork(feedbackId, this.siteId))) {
            this.completion.update((completion) => completion && { ...completion, offline: false });
        }
    }

    /** Whoever was stopped in the middle of a page goes on there. */
    private async findStart(id: number): Promise<number> {
        const options = this.getOptions();
        const [next, drafted] = await Promise.all([this.feedbacks.getResumePage(id, options), this.draft.findPages(id)]);
        for (const page of drafted.filter((left) => left < next)) {
            // It may have been answered elsewhere since, or be asked no more.
            const found = await this.readPage(id, page).catch(() => undefined);
            if (found?.typed.size) {
                return page;
            }
            if (found) {
                // Nobody would be asked for it again, but warned of it whenever they leave the account.
                await this.draft.discard(id, page);
            }
        }

        return next;
    }

    private readAnswers(): AddonModFeedbackPageResponses {
        return this.helper.getPageItemsResponses(copy(this.items()));
    }

    @CoreReads()
    private async fetchFeedbackPageData(id: number, page: number): Promise<void> {
        if (this.isPreview()) {
            const items = await this.feedbacks.getItems(id, { cmId: this.module().id, siteId: this.siteId });
            this.items.set(items.flatMap((item) => this.helper.getItemForm(item, true) ?? []));

            return;
        }
        const { items, typed, original, hasprevpage, hasnextpage } = await this.readPage(id, page);
        this.showItems(items, typed, original);
        this.currentPage.set(page);
        this.hasPrevPage.set(hasprevpage);
        this.hasNextPage.set(hasnextpage);
    }

    /**
     * Shows what was answered elsewhere since the page was read, which would be overwritten with it. What was answered here stays.
     * Gives whether there was anything.
     */
    private async takeNewer(id: number): Promise<boolean> {
        if (Date.now() - this.readAt < LONG_OPEN || !this.app.isOnline()) {
            return false;
        }
        const reading = this.feedbacks.getPageItemsWithValues(id, this.currentPage(), this.getOptions()).catch(() => undefined);
        const site = await this.sites.getSite(this.siteId);
        const items = (await site.outlasts(reading)) ? undefined : (await reading)?.items;
        if (!items) {
            return false;
        }
        const original = this.helper.getPageItemsResponses(this.getForm(items));
        const [before, newer, typed] = [this.original!, original, this.readAnswers()].map((page) => readFields(items, [page]));
        const findChanged = (answers: typeof before) =>
            new Map([...answers].filter(([item, value]) => !isSameAnswer(value, before.get(item))));
        const isOvertaken = findChanged(newer).size > 0;
        if (isOvertaken) {
            this.showItems(items, findChanged(typed), original);
        }

        return isOvertaken;
    }

    private showItems(
        items: AddonModFeedbackWSItem[],
        typed: Map<number, string | number>,
        original: AddonModFeedbackPageResponses,
    ): void {
        items.filter((item) => typed.has(Number(item.id))).forEach((item) => (item.rawValue = typed.get(Number(item.id))));
        this.original = original;
        this.readAt = this.app.isOnline() ? Date.now() : 0;
        this.items.set(this.getForm(items));
    }

    /** What stands on a page, and what was typed there before the app was stopped. */
    private async readPage(id: number, page: number) {
        const found = await this.feedbacks.getPageItemsWithValues(id, page, this.getOptions());
        const original = this.helper.getPageItemsResponses(this.getForm(found.items));
        const typed = await this.draft.read(id, page, found.items, original);

        return { ...found, original, typed };
    }

    private getForm(items: AddonModFeedbackWSItem[]): AddonModFeedbackFormElement[] {
        return items.flatMap((item) => this.helper.getItemForm(item) ?? []);
    }

    /** What the site says now counts; what is stored does where it cannot be asked. */
    private getOptions() {
        const { PreferCache, PreferNetwork } = CoreSitesReadingStrategy;

        return {
            cmId: this.module().id,
            siteId: this.siteId,
            readingStrategy: this.app.isOnline() ? PreferNetwork : PreferCache,
        };
    }

    private scrollToTop(): void {
        const content = this.content().nativeElement;
        const show = () => {
            content.querySelector<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true });
            void this.domUtils.scrollToTop(content, 0);
        };
        afterNextRender(show, { injector: this.injector });
    }

    private showFirstError(): void {
        const show = () => {
            const wrong = this.content().nativeElement.querySelector('[data-wrong]');
            wrong?.scrollIntoView({ block: 'start' });
            wrong?.parentElement?.querySelector<HTMLElement>('input, select, textarea')?.focus({ preventScroll: true });
        };
        afterNextRender(show, { injector: this.injector });
    }

    /** What was typed stays, but a new captcha takes the place of an old one. */
    protected readonly trackItem = (item: AddonModFeedbackFormElement): unknown => (item.typ === 'captcha' ? item : item.id);

    /** Tells the activity when the page is gone. */
    private announce(): void {
        const feedback = this.feedback();
        if (feedback && this.submitted) {
            this.events.trigger(AddonModFeedbackProvider.FORM_SUBMITTED, {
                feedbackId: feedback.id,
                tab: this.submitted,
                offline: !!this.completion()?.offline,
            });
        }
    }
}

const isWrong = ({ isEmpty, hasError }: AddonModFeedbackFormElement): boolean => !!(isEmpty || hasError);

/** Deep enough to note errors in, and to tick choices. */
const copy = (elements: AddonModFeedbackFormElement[]): AddonModFeedbackFormElement[] =>
    elements.map((element) => ({ ...element, choices: element.choices?.map((choice) => ({ ...choice })) }));
