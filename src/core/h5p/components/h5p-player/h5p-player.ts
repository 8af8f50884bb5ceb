import {
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    effect,
    inject,
    input,
    signal,
    untracked,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDownloadRefreshComponent } from '@components/download-refresh/download-refresh';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreAppProvider } from '@providers/app';
import { CoreEventObserver, CoreEventsProvider } from '@providers/events';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { describeError } from '@providers/utils/secrets';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreConstants, CorePackageStatus } from '@singletons/constants';

import { getDisplayOptionsFromUrlParams } from '../../classes/display-options';
import { CoreH5PProvider } from '../../providers/h5p';
import { CoreH5PIframeComponent } from '../h5p-iframe/h5p-iframe';

/** Interactive content inside a text: it loads when somebody wants to play it. */
@Component({
    selector: 'core-h5p-player',
    templateUrl: './h5p-player.html',
    styleUrl: './h5p-player.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreDownloadRefreshComponent, CoreH5PIframeComponent, CoreIconComponent, IonButton, IonSpinner, TranslatePipe],
})
export class CoreH5PPlayerComponent {
    /** The page that plays it on the site. It names the package, and what to show around the content. */
    readonly src = input<string>('');
    /** What the text belongs to; downloads are counted there. */
    readonly component = input<string>();
    readonly componentId = input<string | number>();

    protected readonly showPackage = signal(false);
    /** Whether the user waits for it. */
    protected readonly isComing = signal(false);
    protected readonly calculating = signal(true);
    protected readonly canDownload = signal(false);
    protected readonly state = signal<CorePackageStatus | undefined>(undefined);
    protected readonly urlParams = computed(() => this.urls.extractUrlParams(this.src()));
    protected readonly fileUrl = computed(() => this.urlParams()['url'] ?? '');
    protected readonly displayOptions = computed(() => getDisplayOptionsFromUrlParams(this.urlParams()));

    private readonly h5p = inject(CoreH5PProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly events = inject(CoreEventsProvider);
    private readonly app = inject(CoreAppProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreH5PPlayerComponent');
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly siteId = this.site?.getId() ?? '';
    private observer?: CoreEventObserver;
    /** Completes when it is known whether the package is there. */
    private checked?: Promise<void>;

    constructor() {
        effect(() => {
            const src = this.src();
            void untracked(() => this.checkCanDownload(src));
        });
        inject(DestroyRef).onDestroy(() => this.observer?.off());
    }

    /**
     * What is small comes to the device first: it plays at once the next time, also without a network, and few browsers let a page
     * of the site know its user in a frame.
     */
    protected async play(event: Event): Promise<void> {
        event.preventDefault();
        event.stopPropagation();
        this.isComing.set(true);
        await this.checked;
        const state = this.state();
        if (this.canDownload() && state !== CoreConstants.DOWNLOADED) {
            await this.fetch(state).catch((error) =>
                this.logger.error('Error downloading H5P in background', describeError(error)),
            );
        }
        this.isComing.set(false);
        this.showPackage.set(true);
    }

    /** In place of the site's player, which has not started. */
    protected async downloadThenPlay(): Promise<void> {
        this.showPackage.set(false);
        this.isComing.set(true);
        await this.download();
        this.isComing.set(false);
        this.showPackage.set(this.state() === CoreConstants.DOWNLOADED);
    }

    protected async download(): Promise<void> {
        if (!this.app.isOnline()) {
            void this.dom.showErrorModal('core.networkerrormsg', true);

            return;
        }
        try {
            const size = await this.getSize();
            await this.dom.confirmDownloadSize({ size: size ?? 0, total: size !== undefined, siteId: this.siteId });
            await this.addToQueue();
        } catch (error) {
            if (!this.dom.isCanceledError(error)) {
                void this.dom.showErrorModalDefault(error, 'core.errordownloading', true);
            }
        }
        await this.calculateState();
    }

    private async checkCanDownload(src: string): Promise<void> {
        this.observer?.off();
        this.observer = undefined;
        const isPossible = this.h5p.canDownload(this.site) && this.h5p.canGetTrustedH5PFileInSite(this.site);
        if (!isPossible || !this.fileUrl() || !this.site?.containsUrl(src)) {
            this.calculating.set(false);
            this.canDownload.set(false);

            return;
        }
        this.checked = this.calculateState();
        const event = await this.filepool.getFileEventNameByUrl(this.siteId, this.fileUrl()).catch(() => undefined);
        if (event && src === this.src() && !this.observer) {
            this.observer = this.events.on(event, () => void this.calculateState());
        }
    }

    /** Never fails: what can't be had is not downloadable. */
    private async calculateState(): Promise<void> {
        this.calculating.set(true);
        this.state.set(await this.filepool.getFileStateByUrl({ siteId: this.siteId, url: this.fileUrl() }));
        this.canDownload.set(true);
        this.calculating.set(false);
    }

    /** What is on its way already is worth waiting for, whatever its size. */
    private async fetch(state?: CorePackageStatus): Promise<void> {
        const size = this.app.isOnline() ? await this.getSize() : undefined;
        if (size && (state === CoreConstants.DOWNLOADING || this.filepool.shouldDownload(size))) {
            const [siteId, url, component, componentId] = [this.siteId, this.fileUrl(), this.component(), this.componentId()];
            await this.h5p.downloadToPlay({ siteId, url, component, componentId }, state === CoreConstants.OUTDATED);
        }
    }

    private getSize(): Promise<number | undefined> {
        return this.pluginFiles.getFileSize({ fileurl: this.fileUrl() }, this.siteId);
    }

    private addToQueue(): Promise<void> {
        return this.filepool.addToQueueByUrl({
            siteId: this.siteId,
            url: this.fileUrl(),
            component: this.component(),
            componentId: this.componentId(),
        });
    }
}
