import {
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    inject,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonProgressBar } from '@ionic/angular/ion-progress-bar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreCourseModuleMainActivityComponent } from '@core/activity/classes/module-main-activity-component';
import { CoreCourseActivityComponent } from '@core/activity/components/activity/activity';
import { calculateOnlinePlayerUrl, decodeDisplayOptions } from '@core/h5p/classes/display-options';
import { CoreH5PIframeComponent, CoreH5PResults } from '@core/h5p/components/h5p-iframe/h5p-iframe';
import { CoreH5PProvider } from '@core/h5p/providers/h5p';
import { CoreXAPIOfflineProvider } from '@core/xapi/providers/offline';
import { CoreXAPIProvider } from '@core/xapi/providers/xapi';
import { CoreEventObserver } from '@providers/events';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { describeError } from '@providers/utils/secrets';
import { CoreWSExternalFile } from '@providers/ws';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';

import { AddonModH5PActivityAccessInfo, AddonModH5PActivityData, AddonModH5PActivityProvider } from '../../providers/h5pactivity';
import { AddonModH5PActivitySyncProvider } from '../../providers/sync';

/** Interactive content to play, and what the user has reached in it. */
@Component({
    selector: 'addon-mod-h5pactivity-index',
    templateUrl: './index.html',
    styleUrl: './index.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreCourseActivityComponent, CoreH5PIframeComponent, CoreIconComponent, IonButton, IonProgressBar, TranslatePipe],
})
export class AddonModH5PActivityIndexComponent extends CoreCourseModuleMainActivityComponent<AddonModH5PActivityData> {
    protected override fetchContentDefaultError = 'addon.mod_h5pactivity.errorgetactivity';

    private readonly activities = inject(AddonModH5PActivityProvider);
    protected readonly records = this.activities.records;
    protected readonly offlineWork = inject(AddonModH5PActivitySyncProvider);

    protected readonly accessInfo = signal<AddonModH5PActivityAccessInfo>({});
    /** What plays: the package that was downloaded from an address, or the site's own player. */
    protected readonly played = signal<{ fileUrl?: string } | undefined>(undefined);
    protected readonly downloading = signal(false);
    /** Share of the download, from 0 to 1; nothing while it is not known. */
    protected readonly progress = signal<number | undefined>(undefined);
    protected readonly state = signal<CorePackageStatus | undefined>(undefined);
    /** Where the copy came from that plays without the site. */
    private readonly storedUrl = signal<string | undefined>(undefined);
    protected readonly deployedFile = signal<(CoreWSExternalFile & { fileurl: string }) | undefined>(undefined);
    protected readonly results = signal<CoreH5PResults | undefined>(undefined);
    protected readonly displayOptions = computed(() => decodeDisplayOptions(this.activity()?.displayoptions));
    protected readonly trackComponent = computed(() =>
        this.accessInfo().cansubmit && this.xapi.canPostStatementsInSite() ? AddonModH5PActivityProvider.TRACK_COMPONENT : '',
    );
    protected readonly onlinePlayerUrl = computed(() => {
        const file = this.activity()?.package?.[0]?.fileurl;
        const siteUrl = this.sitesProvider.getCurrentSite()?.getURL() ?? '';

        return file && calculateOnlinePlayerUrl(siteUrl, file, this.displayOptions(), this.trackComponent());
    });
    protected readonly stateMessage = computed(() =>
        this.state() === CoreConstants.OUTDATED
            ? 'addon.mod_h5pactivity.filestateoutdated'
            : 'addon.mod_h5pactivity.filestatenotdownloaded',
    );

    private readonly h5p = inject(CoreH5PProvider);
    private readonly xapi = inject(CoreXAPIProvider);
    private readonly statements = inject(CoreXAPIOfflineProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly frame = viewChild(CoreH5PIframeComponent);
    private fileObserver?: CoreEventObserver;
    private observedFile?: string;

    constructor() {
        super();
        inject(DestroyRef).onDestroy(() => this.fileObserver?.off());
        effect(() => {
            const fileUrl = this.storedUrl();
            if (!this.isOnline() && this.results() && fileUrl && !this.downloading() && !untracked(this.played)) {
                // Nobody can get a newer one now.
                this.played.set({ fileUrl });
            }
        });
    }

    hasBegun(): boolean {
        return !!this.played() && !this.frame()?.isOver();
    }

    /** What is played goes on below another page. If it went, it would have to begin anew. */
    async ionViewCanLeave(isCovered = false): Promise<boolean> {
        if (!this.played() || isCovered) {
            return true;
        }
        // Whoever has gone on to another tab would take the question for one about what they see there.
        if (this.hasBegun() && this.screen.isOnScreen()) {
            try {
                await this.domUtils.showConfirm(this.translate.instant('core.confirmleaveunknownchanges'));
            } catch {
                return false;
            }
        }
        await this.frame()?.close();

        return true;
    }

    protected async loadActivity(activity: AddonModH5PActivityData): Promise<void> {
        const { siteId } = this;
        const [accessInfo, last] = await Promise.all([
            this.activities.getAccessInformation(activity.id, { cmId: activity.coursemodule, siteId }),
            this.statements.getLastId(activity.context, siteId),
            this.loadFile(activity),
        ]);
        this.accessInfo.set(accessInfo);
        this.results.set({ last, store: (results) => this.takeResults(activity, results) });
        const size = this.deployedFile()?.filesize ?? Infinity;
        if (!this.goOn() && this.isOnline() && this.filepool.shouldDownload(size)) {
            void this.downloadThenPlay();
        }
    }

    /** Also when the site's player is of no use. */
    protected async downloadAndPlay(): Promise<void> {
        this.played.set(undefined);
        if (!this.appProvider.isOnline()) {
            void this.domUtils.showErrorModal('core.networkerrormsg', true);

            return;
        }
        try {
            await this.domUtils.confirmDownloadSize({ size: this.deployedFile()?.filesize ?? 0, total: true });
        } catch (error) {
            this.screen.showError(error, 'core.errordownloading');

            return;
        }
        await this.downloadThenPlay();
    }

    protected playOnline(): void {
        this.played.set({});
    }

    protected async viewMyAttempts(): Promise<void> {
        const h5pActivityId = this.activity()!.id;
        await this.navCtrl?.push('AddonModH5PActivityUserAttemptsPage', { courseId: this.courseId(), h5pActivityId });
    }

    /** Without a copy for the app the content plays in the site's own player. */
    private async loadFile(activity: AddonModH5PActivityData): Promise<void> {
        if (!this.h5p.canDownload()) {
            return;
        }
        const { siteId } = this;
        const displayOptions = decodeDisplayOptions(activity.displayoptions);
        try {
            this.deployedFile.set(await this.activities.getDeployedFile(activity, { displayOptions, siteId }));
        } catch (error) {
            // What was downloaded plays without a word from the site.
            const [fileurl] = await this.activities.getStoredPackages(activity, siteId);
            if (!fileurl) {
                throw error;
            }
            this.deployedFile.set({ fileurl });
        }
        await this.followFile(activity);
        await this.calculateState(activity);
    }

    /** Whoever downloads it. */
    private async followFile(activity: AddonModH5PActivityData): Promise<void> {
        const event = await this.filepool.getFileEventNameByUrl(this.siteId, this.deployedFile()!.fileurl);
        if (event !== this.observedFile && !this.isDestroyed) {
            this.fileObserver?.off();
            this.observedFile = event;
            this.fileObserver = this.eventsProvider.on(event, async () => {
                await this.calculateState(activity);
                if (this.results()) {
                    this.goOn();
                }
            });
        }
    }

    private async calculateState(activity: AddonModH5PActivityData): Promise<void> {
        const { fileurl, timemodified } = this.deployedFile()!;
        const state = await this.filepool.getFileStateByUrl({ siteId: this.siteId, url: fileurl, timemodified });
        const isStored = state === CoreConstants.DOWNLOADED || state === CoreConstants.OUTDATED;
        // The site may have put a file of another name in its place.
        const [stored] = isStored ? [fileurl] : await this.activities.getStoredPackages(activity, this.siteId);
        this.storedUrl.set(stored);
        this.state.set(stored && state === CoreConstants.NOT_DOWNLOADED ? CoreConstants.OUTDATED : state);
    }

    /** Plays what is here, or waits for what is coming. Gives whether there is nothing left to do. */
    private goOn(): boolean {
        if (this.played() || this.downloading()) {
            return true;
        }
        const state = this.state();
        if (state === CoreConstants.DOWNLOADING) {
            void this.downloadThenPlay(true);
        } else if (!state || state === CoreConstants.DOWNLOADED || state === CoreConstants.NOT_DOWNLOADABLE) {
            this.played.set({ fileUrl: this.deployedFile()?.fileurl });
        } else {
            return false;
        }

        return true;
    }

    /** @param isJoined Whether somebody else has begun the download, and tells of its failure. */
    private async downloadThenPlay(isJoined = false): Promise<void> {
        const { fileurl, timemodified, filesize } = this.deployedFile()!;
        this.downloading.set(true);
        try {
            const request = {
                siteId: this.siteId,
                url: fileurl,
                component: this.component,
                componentId: this.componentId,
                timemodified,
                onProgress: ({ loaded }: { loaded: number }) =>
                    this.progress.set(filesize ? Math.min(loaded / filesize, 1) : undefined),
            };
            if (!(await this.h5p.downloadToPlay(request, !!this.storedUrl()))) {
                this.played.set({ fileUrl: this.storedUrl() });

                return;
            }
            this.played.set({ fileUrl: fileurl });
            void this.utils.ignoreErrors(this.activities.removeOldPackages(this.activity()!, fileurl, this.siteId));
        } catch (error) {
            if (isJoined) {
                return;
            }
            // An old copy will do. Without one the site may be able to play what the app is not.
            if (this.storedUrl() || (this.appProvider.isOnline() && !this.isDestroyed)) {
                this.logger.warn('A package could not be made ready here.', describeError(error));
                this.played.set({ fileUrl: this.storedUrl() });
            } else {
                this.screen.showError(error, 'core.errordownloading');
            }
        } finally {
            this.downloading.set(false);
            this.progress.set(undefined);
        }
    }

    /** Only what cannot be sent now is worth a word. */
    private async sendResults(activity: AddonModH5PActivityData): Promise<void> {
        const { siteId } = this;
        await this.utils.ignoreErrors(this.offlineWork.sendNow(activity, siteId));
        const isWaiting = await this.offlineWork.hasOfflineWork(activity.id, siteId);
        this.hasOffline.set(isWaiting);
        if (!isWaiting) {
            this.courseProvider.checkModuleCompletion(this.courseId(), this.module()?.completiondata, siteId);
        }
    }

    /** Completes when they are stored. What becomes of them then shows on the screen. */
    private async takeResults(activity: AddonModH5PActivityData, results: Record<string, string>): Promise<void> {
        await this.offlineWork.keep(activity, this.courseId(), results, this.siteId);
        void this.sendResults(activity);
    }
}
