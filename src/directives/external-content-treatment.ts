import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { maskSecrets } from '@providers/utils/secrets';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { promiseWorks } from '@providers/utils/promises';
import { whenSettled } from '@singletons/idle';

import { restCoveredFilms } from './covered-films';
import { CoreFailedMedia } from './failed-media';
import { keepKeysInside } from './outgoing-keys';
import { readStyleAddresses } from './style-addresses';

/** Where the files of an element belong, and what it wants to show. */
export interface CoreExternalContent {
    siteId?: string;
    component?: string;
    componentId?: string | number;
    src?: string | null;
    href?: string | null;
    /** An address that must not stand in `src` before it has been looked up. */
    targetSrc?: string | null;
    poster?: string | null;
    /** The file has changed since the page has shown it. */
    hasChanged?: boolean;
}

type TargetAttribute = 'src' | 'href' | 'poster';

/** Tells an address that is shown from the same one being downloaded, which the web view of iOS mixes up. */
const EMBEDDED_MARK = '#brelvomobile-embedded';

/** Makes elements that point at files of a site use the copies on the device, and have the files downloaded. */
@Service()
export class CoreExternalContentTreatment {
    private readonly app = inject(CoreAppProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly sites = inject(CoreSitesProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreExternalContentDirective');

    /** The latest treatment of each element: what an earlier one finds out later counts no more. */
    private readonly latest = new WeakMap<Element, CoreExternalContent>();
    /** Pictures that were looked up while the screen is being drawn: in a long list the same people stand in many rows. */
    private readonly pictures = new Map<string, Promise<string>>();
    private readonly failed = new CoreFailedMedia((track) => {
        const content = this.latest.get(track);
        void (content && this.treat(track, content));
    });

    constructor() {
        keepKeysInside();
        restCoveredFilms();
        window.addEventListener('pointerover', (event) => void this.showCopy(event.composedPath()[0]));
    }

    /**
     * Treats an element. Never fails.
     *
     * @returns Whether an address of the element was replaced, so that it loads anew.
     */
    async treat(element: Element, content: CoreExternalContent): Promise<boolean> {
        this.latest.set(element, content);
        const siteId = content.siteId || this.sites.getCurrentSiteId();
        this.handleInlineStyles(element, content, siteId).catch((error) =>
            this.logger.error('Error treating inline styles.', error),
        );

        const tag = element.tagName.toUpperCase();
        let attribute: TargetAttribute = 'src';
        let url = content.src;
        if (tag === 'A' || tag === 'IMAGE') {
            attribute = 'href';
            url = content.href;
        } else if (['AUDIO', 'VIDEO', 'SOURCE', 'TRACK'].includes(tag)) {
            url = content.targetSrc || content.src;
            if (tag === 'VIDEO' && content.poster) {
                this.handle(element, 'poster', content.poster, content, siteId).catch(() => undefined);
            }
        } else if (tag !== 'IMG') {
            return false;
        }

        if (url?.startsWith('data:')) {
            return false;
        }

        return promiseWorks(this.handle(element, attribute, url, content, siteId));
    }

    /**
     * Asks the site whether the stored files that a page shows have changed, for whoever pulled it down: addresses in texts do not tell.
     * Those that have are shown anew, and so is all that has failed; players keep what they play. Never fails.
     */
    async renew(page: Element): Promise<void> {
        void this.failed.loadAnew(page, true);
        const renewed = [...page.querySelectorAll('a[data-original-href], image[data-original-href], img[data-original-src]')];
        await Promise.all(
            renewed.map(async (element) => {
                const name = element.localName === 'img' ? 'src' : 'href';
                const content = this.latest.get(element);
                const [url] = element.getAttribute(`data-original-${name}`)!.split('#');
                const isStored = this.urls.isLocalFileUrl(element.getAttribute(name) ?? '');
                const hasChanged =
                    content &&
                    isStored &&
                    this.app.isOnline() &&
                    (await this.filepool
                        .hasChangedByUrl(content.siteId || this.sites.getCurrentSiteId(), url)
                        .catch(() => false));
                if (hasChanged && this.latest.get(element) === content) {
                    this.pictures.clear();
                    await this.treat(element, { ...content, hasChanged });
                }
            }),
        );
    }

    /** Fails when the address is left as it is. */
    private async handle(
        element: Element,
        attribute: TargetAttribute,
        url: string | null | undefined,
        content: CoreExternalContent,
        siteId: string,
    ): Promise<void> {
        const tag = element.tagName.toUpperCase();
        if (tag === 'VIDEO' && attribute === 'src') {
            this.placeSubtitles(element as HTMLVideoElement);
        }

        if (!url || !this.isTreatable(url, tag)) {
            this.logger.debug(`Ignoring non-downloadable URL: ${maskSecrets(url ?? '')}`);
            if (url && tag === 'SOURCE') {
                this.addSource(element as HTMLSourceElement, url);
            }

            throw new Error('Non-downloadable URL');
        }

        const site = await this.sites.getSite(siteId);
        if (this.latest.get(element) !== content) {
            return;
        }
        if (!site.canDownloadFiles() && this.urls.isPluginFileUrl(url)) {
            // The site hands its files to browsers only, where links lead.
            if (attribute === 'poster') {
                element.removeAttribute('poster');
            } else if (tag !== 'A') {
                element.remove();
            }

            throw new Error("Site doesn't allow downloading files.");
        }

        const finalUrl = await this.findUrl(element, attribute, url, content, site.getId());
        if (this.latest.get(element) !== content) {
            return;
        }

        this.logger.debug(`Using URL ${maskSecrets(finalUrl)} for ${maskSecrets(url)}`);
        if (tag === 'SOURCE') {
            this.addSource(element as HTMLSourceElement, finalUrl);
        } else if (tag === 'A' && !this.urls.isLocalFileUrl(finalUrl)) {
            // The browser lets people copy a link and hand it on, so no key of the account may stand there. Whoever opens it in the
            // app gets the file with the key.
            element.setAttribute('href', url);
        } else {
            element.setAttribute(`data-original-${attribute}`, url);
            element.setAttribute(attribute, finalUrl);
        }

        const { track } = element as Partial<HTMLTrackElement>;
        if (track?.mode === 'showing') {
            // Subtitles that are to show by themselves had no address until now, and Firefox has given them up.
            track.mode = 'disabled';
            track.mode = 'showing';
        }
        if (tag === 'IMG' && !this.urls.isLocalFileUrl(finalUrl)) {
            element.addEventListener('error', () => void this.showOlder(element, url, content, site.getId()), { once: true });
            element.addEventListener('load', () => void this.keepSeen(element, url, content, site.getId()), { once: true });
        }
        if (!this.urls.isLocalFileUrl(finalUrl) && attribute !== 'poster' && ['VIDEO', 'AUDIO', 'A', 'SOURCE'].includes(tag)) {
            this.downloadWhenUsed(element, url, content, site.getId());
        }
    }

    private isTreatable(url: string, tag: string): boolean {
        return this.urls.isHttpURL(url) && !this.urls.isLocalFileUrl(url) && (tag !== 'A' || this.urls.isDownloadableUrl(url));
    }

    /**
     * The address of the copy on the device or, while there is none, that of the site.
     *
     * @param isUnseen Whether it is a picture that the browser may never fetch, as it does only when people come near. Nobody pays for those.
     */
    private async findUrl(
        element: Element,
        attribute: TargetAttribute,
        url: string,
        { component, componentId, hasChanged }: CoreExternalContent,
        siteId: string,
        isUnseen = !this.app.isDataFree(),
    ): Promise<string> {
        const isImage = element.tagName.toUpperCase() === 'IMG';
        const downloadUnknown = isImage || element.tagName.toUpperCase() === 'TRACK' || attribute === 'poster';
        // A page of a document, a place in a film, or a part of a drawing: the copy has it too.
        const [address, place = ''] = url.split(/(?=#)/, 2);
        const request = { siteId, url: address, component, componentId };
        if (element.tagName.toUpperCase() === 'TRACK') {
            // Browsers take subtitles from the app's own origin only.
            try {
                return this.files.convertFileSrc(await this.filepool.download(request, { rule: { downloadUnknown } }));
            } catch {
                // Without a place for files, or for one that is too large, there is only the site's.
            }
        }
        const finalUrl = isImage
            ? await this.findPicture(request, isUnseen)
            : this.files.convertFileSrc(await this.filepool.getUrl(request, { downloadUnknown }));

        if (this.urls.isLocalFileUrl(finalUrl)) {
            return finalUrl + place;
        }
        // Firefox draws what it has shown in the page under the same address.
        const newUrl = hasChanged ? this.urls.addParamsToUrl(finalUrl, { changed: Date.now() }) : finalUrl;

        return newUrl + (place || EMBEDDED_MARK);
    }

    private findPicture(
        request: { siteId: string; url: string; component?: string; componentId?: string | number },
        isUnseen: boolean,
    ): Promise<string> {
        const key = JSON.stringify([request.siteId, request.url, request.component, request.componentId, isUnseen]);
        const known = this.pictures.get(key);
        if (known) {
            return known;
        }
        const found = this.filepool.getSrc(request, { downloadUnknown: true, isUnseen });
        this.pictures.set(key, found);
        void whenSettled().then(() => this.pictures.delete(key));

        return found;
    }

    /**
     * Has a picture that came from its site make way for the copy that was fetched since, as soon as somebody points at it: the browser
     * may offer to save that one, as its address holds no key.
     */
    private async showCopy(element: EventTarget): Promise<void> {
        if (!(element instanceof HTMLImageElement) || this.urls.isLocalFileUrl(element.src)) {
            return;
        }
        const content = this.latest.get(element);
        const url = element.dataset['originalSrc'];
        if (!content || !url) {
            return;
        }
        const siteId = content.siteId || this.sites.getCurrentSiteId();
        const copy = await this.findUrl(element, 'src', url, content, siteId).catch(() => '');
        if (this.urls.isLocalFileUrl(copy) && this.latest.get(element) === content) {
            element.src = copy;
        }
    }

    /** Has a picture kept that came from its site, if it was not before. */
    private async keepSeen(element: Element, url: string, content: CoreExternalContent, siteId: string): Promise<void> {
        if (!this.app.isDataFree() && this.latest.get(element) === content) {
            await this.findUrl(element, 'src', url, content, siteId, false).catch(() => undefined);
        }
    }

    /** An older picture is better than none, when the site does not hand out its own. */
    private async showOlder(element: Element, url: string, content: CoreExternalContent, siteId: string): Promise<void> {
        const copy = await this.filepool.findCopy({ siteId, url }).catch(() => undefined);
        if (copy && this.latest.get(element) === content) {
            element.setAttribute('src', this.files.convertFileSrc(copy.url));
        }
    }

    /** Big files are not fetched on sight, but when somebody wants them. A film that plays needs the line for itself until then. */
    private downloadWhenUsed(
        element: Element,
        url: string,
        { component, componentId }: CoreExternalContent,
        siteId: string,
    ): void {
        const isLink = element.tagName.toUpperCase() === 'A';
        const used = element.tagName.toUpperCase() === 'SOURCE' ? element.closest('video, audio') : element;
        const request = { siteId, url, component, componentId };
        const fetch = () => {
            if (!this.app.isDataFree()) {
                return;
            }
            if (isLink) {
                this.filepool.getUrl(request, { checkSize: false }).catch(() => undefined);
            } else {
                this.filepool.downloadLater(request);
            }
        };
        // A film goes on by itself after each pause.
        used?.addEventListener(isLink ? 'click' : 'play', fetch, { once: !isLink });
    }

    /** Players take no notice of a source that changes, but of a new one. */
    private addSource(element: HTMLSourceElement, url: string): void {
        const source = element.ownerDocument.createElement('source');
        const type = element.getAttribute('type');
        const player = element.closest<HTMLMediaElement>('video, audio');
        source.setAttribute('src', url);
        // Browsers pass over a type that they do not know. Without one they try, and play most films of iPhones.
        if (type && (!player || player.canPlayType(type))) {
            source.setAttribute('type', type);
        }
        element.before(source);

        if (player?.isConnected && player.readyState === 0) {
            // It may have given up already.
            player.load();
        }
    }

    /** Keeps subtitles above the player's controls. */
    private placeSubtitles(video: HTMLVideoElement): void {
        const line = this.app.isAndroid() || this.app.isWide() ? 90 : 80;
        video.textTracks?.addEventListener('addtrack', ({ track }) => {
            track?.addEventListener(
                'cuechange',
                () => {
                    for (const cue of (track.cues ?? []) as Iterable<VTTCue>) {
                        cue.snapToLines = false;
                        cue.line = line;
                        cue.size = 100;
                    }
                },
                { once: true },
            );
        });
    }

    private async handleInlineStyles(element: Element, content: CoreExternalContent, siteId: string): Promise<void> {
        const { addresses, replace } = readStyleAddresses(element);
        if (!addresses.size) {
            return;
        }

        const { component, componentId } = content;
        const finalUrls = new Map<string, string>();
        await Promise.all(
            [...addresses].map(async (address) => {
                const url = await this.filepool.getUrl(
                    { siteId, url: address, component, componentId },
                    { downloadUnknown: true },
                );
                this.logger.debug(`Using URL ${maskSecrets(url)} for ${maskSecrets(address)} in inline styles`);
                finalUrls.set(address, this.files.convertFileSrc(url));
            }),
        );

        if (this.latest.get(element) === content) {
            replace((address) => finalUrls.get(address));
        }
    }
}
