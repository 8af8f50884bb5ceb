import { DestroyRef, Directive, effect, ElementRef, inject, input, signal, untracked } from '@angular/core';

import { CoreLoads } from '@classes/loads';
import { CoreGroups } from '@core/course/providers/groups';
import { DeviceNetwork } from '@device/network';
import { NAV_PAGE } from '@navigation/nav-controller';
import { CoreReads } from '@navigation/screen';
import { CorePassingTime } from '@providers/passing-time';
import { CoreSiteClock } from '@providers/site-clock';
import { CoreSyncResult } from '@providers/sync/base-sync';
import { waitUntilNone } from '@providers/utils/dom-ready';

import { ACTIVITY_WRITTEN_EVENT, CoreCourseActivitySender, CoreCourseActivityWork } from '../providers/activity-sender';
import { CoreCourseActivityRecord, CoreCourseActivityRecords } from './activity-records';
import type { CoreCourseActivitySyncBaseProvider } from './activity-sync-base';
import { CoreCourseModuleScreen } from './module-screen';

/**
 * Base of the main screens of activities: of what users do, and not only read. It reads the activity's record, and sends what waits
 * when the screen is opened or refreshed. A screen names its `records` and
 * `offlineWork`, and loads the rest in `loadActivity`. What the user does goes through `submit`.
 *
 * What was chosen or typed, but not sent, belongs into signals that `loadActivity` leaves alone: it runs again after every refresh
 * and whenever something was sent in the background.
 */
@Directive()
export abstract class CoreCourseModuleMainActivityComponent<
    Activity extends CoreCourseActivityRecord = CoreCourseActivityRecord,
> extends CoreCourseModuleScreen {
    /** The group whose data is shown first. */
    readonly group = input<number>();

    /** The activity's record, once it was read. */
    readonly activity = signal<Activity | undefined>(undefined);
    readonly isOnline = signal(this.appProvider.isOnline());
    /** Whether something waits to be sent. */
    readonly hasOffline = signal(false);
    /** Whether something that the user did is on its way. Buttons that send wait for it. */
    readonly isSending = signal(false);
    readonly syncIcon = signal('spinner');
    /** The type's name as users know it. */
    readonly moduleName = signal('');

    protected abstract readonly records: CoreCourseActivityRecords<Activity>;
    /** Sends what users did offline here; `undefined` if nothing is ever kept. */
    protected abstract readonly offlineWork: CoreCourseActivitySyncBaseProvider | undefined;
    /**
     * Functions that say what people may do here, of the site or of its teachers, who may have changed their mind a moment ago. So their
     * answers are asked for anew each time the screen opens.
     */
    protected readonly rulings: readonly string[] = [];

    protected readonly page = inject(NAV_PAGE, { optional: true });
    private readonly loads = new CoreLoads();
    private readonly sender = inject(CoreCourseActivitySender);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly destroyRef = inject(DestroyRef);

    constructor() {
        super();
        const subscription = inject(DeviceNetwork)
            .onchange()
            .subscribe(() => this.isOnline.set(this.appProvider.isOnline()));
        this.destroyRef.onDestroy(() => subscription.unsubscribe());
        this.refreshOnceOpen();
    }

    get component(): string {
        return this.records.component;
    }

    override async ngOnInit(): Promise<void> {
        this.moduleName.set(this.courseProvider.translateModuleName(this.records.type));
        const siteId = this.sitesProvider.getCurrentSiteId();
        if (this.offlineWork) {
            this.screen.on(this.offlineWork.event, (data) => this.autoSyncEventReceived(data), siteId);
        }
        this.screen.on(
            ACTIVITY_WRITTEN_EVENT,
            ({ cmId }) => Number(cmId) === this.module()?.id && void this.loadWhenSeen(),
            siteId,
        );
        await super.ngOnInit();
        void this.utils.ignoreErrors(this.showNews());
    }

    /** The options for what is read of the activity on screen. */
    protected get readOptions(): { cmId: number; siteId: string } {
        return { cmId: this.module()!.id, siteId: this.siteId };
    }

    /** When the activity opens, in seconds, if the screen says so. Who waits there sees then what they may do. */
    protected getOpening(_activity: Activity): number | undefined {
        return undefined;
    }

    /** Loads what the screen shows besides the activity's record. */
    protected abstract loadActivity(activity: Activity, refresh: boolean): Promise<unknown>;

    protected override logActivityView(id: number, name: string): Promise<unknown> {
        return this.records.logActivityView(id, name, this.siteId);
    }

    /** Sends what the user has done, or keeps it for later, and shows how things stand then. Gives whether that went well. */
    protected async submit(work: CoreCourseActivityWork): Promise<boolean> {
        this.isSending.set(true);
        try {
            const shown = { showResult: (isSent: boolean) => this.showSubmitted(isSent), ...work };

            return await this.sender.send(shown, this.module()!, this.courseId(), this.siteId);
        } finally {
            this.isSending.set(false);
        }
    }

    /** Whether the event of an automatic synchronisation is about the activity on screen. */
    protected isRefreshSyncNeeded(syncEventData: unknown): boolean {
        return Number((syncEventData as { activityId?: unknown }).activityId) === Number(this.module()?.instance);
    }

    protected autoSyncEventReceived(syncEventData: unknown): void {
        if (this.isRefreshSyncNeeded(syncEventData)) {
            void this.loadWhenSeen();
        }
    }

    /**
     * Shows what was done elsewhere: at once, or when people come back to the screen. Nobody has asked for it: they may be in the middle
     * of an answer, or about to leave.
     */
    protected async loadWhenSeen(): Promise<void> {
        this.setBusy(true);
        await this.utils.ignoreErrors(this.invalidateContent());
        this.screen.reader.forgetAnswers();
        if (this.loaded()) {
            this.screen.renewWhenSeen();
        } else {
            // What is on its way may lack it.
            await this.loadContent(true);
        }
    }

    protected override async refreshContent(sync = false, showErrors = false): Promise<void> {
        if (this.module()) {
            await this.invalidateAndLoad(() => this.loadContent(true, sync, showErrors));
        }
    }

    protected async showLoadingAndFetch(sync = false, showErrors = false): Promise<void> {
        this.showLoading();
        await this.loadContent(false, sync, showErrors);
    }

    protected async showLoadingAndRefresh(sync = false, showErrors = false): Promise<void> {
        this.showLoading();
        await this.refreshContent(sync, showErrors);
    }

    protected override invalidateContent(): Promise<unknown> {
        const { id } = this.module()!;

        return Promise.all([
            this.records.invalidateContent(id, this.courseId(), this.siteId),
            CoreGroups.instance.invalidateActivityGroupInfo(id, undefined, this.siteId),
        ]);
    }

    /** @param sync Whether to send first what waits. */
    protected override async fetchContent(refresh = false, sync = false, showErrors = false): Promise<void> {
        const { id } = this.module()!;
        this.isOnline.set(this.appProvider.isOnline());
        if (sync) {
            await this.syncActivity(showErrors);
        }
        const load = this.loads.begin();
        const activity = await this.records.get(this.courseId(), id, { siteId: this.siteId });
        await this.findOfflineWork();
        await this.loadActivity(activity, refresh || this.screen.isTakingOver);

        this.activity.set(activity);
        this.description.set(activity.intro ?? '');
        this.dataRetrieved.emit(activity);
        if (!this.loads.show(load)) {
            // This one took longer than a newer one, and took its place. What that brought is stored by now.
            await this.fetchContent(refresh);
        }
    }

    /** Has the screen show what has changed since its answers were stored, once it shows those. Nobody waits for this. */
    private async showNews(): Promise<void> {
        // Parts of it that are still coming would wait for the site, too.
        await waitUntilNone(this.element, 'core-loading:not(.core-loading-loaded)').catch(() => undefined);
        await this.screen.renewOld(this.rulings);
    }

    /** Finds out anew whether anything waits to be sent. */
    protected async findOfflineWork(): Promise<void> {
        const activityId = Number(this.module()!.instance);
        this.hasOffline.set((await this.offlineWork?.hasOfflineWork(activityId, this.siteId)) ?? false);
    }

    /**
     * Whether what people begin here is out of their reach without a connection.
     *
     * @param isKept Whether a download lets them do it.
     */
    protected isOutOfReach(isKept: boolean): boolean {
        const isOnDevice = !this.prefetchStatus() || this.isPrefetched() || this.hasOffline();

        return !this.isOnline() && !(isKept && isOnDevice);
    }

    /** Whether the user has not gone elsewhere while something took its time, nor is about to. */
    protected async isStillHere(): Promise<boolean> {
        await this.navCtrl?.settled();

        return !this.isDestroyed && (!this.page || this.navCtrl?.active() === this.page);
    }

    @CoreReads()
    protected override async loadContent(refresh = false, sync = false, showErrors = false): Promise<void> {
        if (!this.module()) {
            return;
        }
        try {
            await this.fetchContent(refresh, sync, showErrors);
            this.showLoaded();
        } catch (error) {
            if (refresh || this.screen.isTakingOver) {
                this.showLoadError(error);
                // What is there stays, but what was sent or refused does not wait any more.
                await this.utils.ignoreErrors(this.findOfflineWork());
            } else {
                // What is stored may be older than the activity.
                await this.refreshContent(sync);
            }
        } finally {
            this.endLoad(refresh);
        }
    }

    /** Sends what waits of the activity on screen. */
    protected async sync(): Promise<CoreSyncResult | undefined> {
        return this.offlineWork?.syncActivity(Number(this.module()!.instance), this.siteId);
    }

    /** Never fails. Gives whether anything changed. What the site refused stands on the screen from then on. */
    protected async syncActivity(showErrors = false): Promise<boolean> {
        try {
            return !!(await this.sync())?.updated;
        } catch (error) {
            if (showErrors) {
                this.screen.showError(error, 'core.errorsync');
            }

            return false;
        }
    }

    protected override setBusy(isBusy: boolean): void {
        super.setBusy(isBusy);
        this.syncIcon.set(isBusy ? 'spinner' : 'sync');
    }

    private refreshOnceOpen(): void {
        const time = inject(CorePassingTime);
        let isWaiting = false;
        effect(() => {
            time.minute();
            const activity = this.activity();
            const opening = (activity && this.getOpening(activity)) || 0;
            const wasWaiting = isWaiting;
            isWaiting = opening > CoreSiteClock.instance.getLastSecond(this.siteId, opening);
            if (wasWaiting && !isWaiting) {
                void untracked(() => this.refreshContent());
            }
        });
    }

    private async showSubmitted(isSent: boolean): Promise<void> {
        this.scrollToTop();
        await this.refreshContent(false);
        const module = this.module();
        if (isSent && module && this.isPrefetched()) {
            // Nobody has to wait for the downloaded copy.
            void this.utils.ignoreErrors(
                Promise.resolve(this.offlineWork?.prefetchAfterUpdate(module, this.courseId(), undefined, this.siteId)),
            );
        }
    }

    private showLoading(): void {
        this.setBusy(true);
        this.loaded.set(false);
        this.scrollToTop();
    }

    private scrollToTop(): void {
        const content = this.element.closest('ion-content');
        if (content) {
            void this.domUtils.scrollToTop(content);
        }
    }
}
