import {
    ChangeDetectionStrategy,
    Component,
    DestroyRef,
    effect,
    ElementRef,
    inject,
    input,
    output,
    signal,
    untracked,
    viewChild,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreIframeComponent } from '@components/iframe/iframe';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreXAPIProvider } from '@core/xapi/providers/xapi';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreLoggerProvider } from '@providers/logger';
import type { CorePackageFiles, CorePackageInterface } from '@providers/package-player/package-player';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { promiseWorks } from '@providers/utils/promises';
import { maskSecrets } from '@providers/utils/secrets';
import { CoreConstants } from '@singletons/constants';
import { readSiteAddress } from '@singletons/site-address';

import { calculateOnlinePlayerUrl, CoreH5PDisplayOptions, isOnlinePlayer, withoutDownload } from '../../classes/display-options';
import { CoreH5PProvider } from '../../providers/h5p';

/** Takes the results that a content reports: statements that were made at once, as JSON, by a number that grows. */
export interface CoreH5PResults {
    /** The highest number that was taken before. */
    last: number;
    /** Completes when they are stored for good. */
    store(results: Record<string, string>): Promise<unknown>;
}

/** What pages of sites say to the window around them. */
interface PageMessage {
    context?: unknown;
    environment?: unknown;
    action?: unknown;
    clientHeight?: unknown;
    scrollHeight?: unknown;
    statements?: unknown;
}

/** No content is higher, in pixels; a page may say anything. */
const MAX_HEIGHT = 20_000;

/** How long after its page the site's player may be quiet, in milliseconds. It greets as soon as it has started. */
const GREETING_TIME = 3000;

/** Plays interactive content: from the device if it was downloaded, and in the site's own player otherwise. */
@Component({
    selector: 'core-h5p-iframe',
    template: `
        <core-loading [hideUntil]="!!(local() || iframeSrc())">
            @if (local(); as played) {
                @if (isDeaf()) {
                    <div class="core-h5p-notice" role="status">
                        <p>{{ 'core.h5p.nomicrophone' | translate }}</p>
                        <ion-button (click)="openInBrowser()">{{ 'core.openinbrowser' | translate }}</ion-button>
                    </div>
                }
                <core-iframe
                    allowFullscreen="true"
                    [package]="played.files"
                    [packageInterface]="played.interface"
                    [iframeHeight]="height()"
                    (contentHeight)="setHeight($event)"
                    (microphoneWanted)="isDeaf.set(true)"
                />
            } @else {
                @if (isSilent()) {
                    <div class="core-h5p-notice" role="status">
                        <p>{{ 'core.h5p.playersilent' | translate }}</p>
                        @if (canDownload()) {
                            <ion-button (click)="download.emit()">{{ 'core.download' | translate }}</ion-button>
                        } @else {
                            <ion-button (click)="openInBrowser()">{{ 'core.openinbrowser' | translate }}</ion-button>
                        }
                    </div>
                }
                <core-iframe allowFullscreen="true" [src]="iframeSrc()" [iframeHeight]="height()" (loaded)="expectPlayer()" />
            }
        </core-loading>
    `,
    styles: `
        :host {
            display: block;
            overflow: hidden;
            border-radius: var(--core-radius);
        }

        .core-h5p-notice {
            padding: var(--core-space-4);
            background: var(--core-surface);
            text-align: center;

            p {
                margin: 0 0 var(--core-space-2);
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIframeComponent, CoreLoadingComponent, IonButton, TranslatePipe],
})
export class CoreH5PIframeComponent {
    /** The package as the file pool knows it. */
    readonly fileUrl = input<string>();
    readonly displayOptions = input<CoreH5PDisplayOptions>();
    /** The page that plays it on the site; found by itself if absent. */
    readonly onlinePlayerUrl = input<string>();
    /** The component of the site that takes the results; empty if they do not count. */
    readonly trackComponent = input('');
    /** The context that the results belong to. */
    readonly contextId = input<number>();
    readonly results = input<CoreH5PResults>();
    /** Whether the screen can have the content downloaded, should the site's player not start. */
    readonly canDownload = input(false);
    /** The user wants it to play from the device instead. */
    readonly download = output();

    protected readonly local = signal<{ files: CorePackageFiles; interface: CorePackageInterface } | undefined>(undefined);
    protected readonly iframeSrc = signal('');
    protected readonly height = signal(240);
    /** Whether a page of the site has come that is not the player, such as its login. */
    protected readonly isSilent = signal(false);
    /** Whether the content has tried to listen. */
    protected readonly isDeaf = signal(false);

    private readonly h5p = inject(CoreH5PProvider);
    private readonly xapi = inject(CoreXAPIProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreH5PIframeComponent');
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly frame = viewChild(CoreIframeComponent);
    private lastResult = 0;
    private isHeard = false;
    private silence?: ReturnType<typeof setTimeout>;

    constructor() {
        effect(() => {
            const isGiven = !!(this.fileUrl() || this.onlinePlayerUrl());
            // What plays goes on, whatever the screen around it learns.
            if (isGiven && !untracked(() => this.local() || this.iframeSrc())) {
                void untracked(() => this.play());
            }
        });
        window.addEventListener('message', this.hear);
        inject(DestroyRef).onDestroy(() => {
            clearTimeout(this.silence);
            window.removeEventListener('message', this.hear);
        });
    }

    /** Whether people see only why it does not play. */
    isOver(): boolean {
        return this.isSilent() || !!this.frame()?.isOver();
    }

    /** Lets the content say its last words, for screens that are about to be left. */
    async close(): Promise<void> {
        await this.frame()?.close();
    }

    /** Few browsers let a page of the site know its user in a frame. Then its login stands there, and stays. */
    protected expectPlayer(): void {
        clearTimeout(this.silence);
        this.silence = setTimeout(() => this.isSilent.set(!this.isHeard), GREETING_TIME);
    }

    protected openInBrowser(): void {
        void this.site.openInBrowserWithAutoLogin(this.getPlayerUrl());
    }

    private async play(): Promise<void> {
        const local = await this.getLocal();
        if (local) {
            this.local.set(local);
        } else {
            try {
                this.iframeSrc.set(await this.getOnlineUrl());
            } catch (error) {
                void this.dom.showErrorModalDefault(error, 'core.h5p.errorloading', true);
            }
        }
    }

    /** Nothing if the content is not there, or cannot be played here. */
    private async getLocal(): Promise<{ files: CorePackageFiles; interface: CorePackageInterface } | undefined> {
        const fileUrl = this.fileUrl();
        const siteId = this.site.getId();
        if (!fileUrl || !this.h5p.canDownload(this.site)) {
            return undefined;
        }
        try {
            const state = await this.filepool.getFileStateByUrl({ siteId, url: fileUrl });
            // While a newer one is coming, the old one is still there.
            const isStored =
                this.fileHelper.isStateDownloaded(state) ||
                (state === CoreConstants.DOWNLOADING && (await promiseWorks(this.filepool.getInternalUrlByUrl(siteId, fileUrl))));
            if (!isStored) {
                return undefined;
            }
            const contextId = this.contextId();
            const results = this.trackComponent() && contextId ? this.results() : undefined;
            const trackingUrl = results && (await this.xapi.getUrl(contextId!, 'activity', siteId));
            const player = await this.h5p.getPlayer();
            const { files, settings } = await player.open(fileUrl, this.displayOptions(), trackingUrl, siteId);
            const data = { settings: JSON.stringify(settings), last: String(results?.last ?? 0) };
            // Where nothing counts, results of another time wait on.
            const store = results?.store ?? (() => Promise.reject(new Error('Results do not count here.')));

            return { files, interface: { name: 'h5p', begin: async () => ({ data }), store } };
        } catch (error) {
            this.logger.error('Error loading downloaded index:', error, maskSecrets(fileUrl));

            return undefined;
        }
    }

    private getPlayerUrl(): string {
        return withoutDownload(
            this.onlinePlayerUrl() ||
                calculateOnlinePlayerUrl(this.site.getURL(), this.fileUrl()!, this.displayOptions(), this.trackComponent()),
        );
    }

    private async getOnlineUrl(): Promise<string> {
        const player = this.getPlayerUrl();
        const isOwn = isOnlinePlayer(player, this.site.getURL());
        if (!isOwn && readSiteAddress(player, this.site.getURL())?.kind !== 'elsewhere') {
            throw new CoreError();
        }
        const address = isOwn ? await this.site.getFrameUrl(player) : player;

        return this.urls.addParamsToUrl(address, { preventredirect: 'false' });
    }

    /** Pages of anybody can say anything: only the one that this has opened is heard. */
    private readonly hear = ({ data, source, origin }: MessageEvent<PageMessage | undefined>): void => {
        const frame = this.iframeSrc() ? this.element.querySelector('iframe') : undefined;
        if (!source || source !== frame?.contentWindow || data?.context !== 'h5p') {
            return;
        }
        this.isHeard = true;
        this.isSilent.set(false);
        const answer = (action: string) => frame.contentWindow!.postMessage({ context: 'h5p', action }, origin);
        switch (data.action) {
            case 'hello':
                answer('hello');
                break;
            case 'prepareResize':
                // It measures itself again once it has room.
                if (data.scrollHeight !== data.clientHeight || frame.clientHeight !== data.scrollHeight) {
                    this.setHeight(data.clientHeight);
                }
                answer('resizePrepared');
                break;
            case 'resize':
                this.setHeight(data.scrollHeight);
                break;
            case 'xapi_post_statement':
                if (data.environment === 'brelvoapp' && origin === new URL(this.site.getURL()).origin) {
                    this.take(data.statements);
                }
        }
    };

    protected setHeight(height: unknown): void {
        if (Number(height) > 0) {
            this.height.set(Math.min(Number(height), MAX_HEIGHT));
            this.element.closest('ion-content')?.classList.add('core-around-content');
        }
    }

    /** The screen looks at what they are about. */
    private take(statements: unknown): void {
        const results = this.results();
        if (results && this.trackComponent()) {
            this.lastResult = Math.max(this.lastResult, results.last, Date.now() - 1) + 1;
            void results.store({ [this.lastResult]: JSON.stringify(statements) });
        }
    }
}
