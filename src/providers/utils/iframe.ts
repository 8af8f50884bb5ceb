import { inject, Injector, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { NavController } from '@navigation/nav-controller';
import { DeviceFrameScripts } from '@device/frame-scripts';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreLinks } from '@providers/links';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';
import { watchFrames } from '@singletons/frame-floods';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';
import { CoreUrl } from '@singletons/url';
import { CoreWindow } from '../window';

import { CoreDomUtilsProvider } from './dom';
import { createWarning, disableFrame, enableFrame, isDisabled } from './iframe-offline';
import { promiseWorks } from './promises';
import { maskSecrets } from './secrets';
import { CoreTextUtilsProvider } from './text';
import { CoreUrlUtilsProvider } from './url';
import { CoreUtilsProvider } from './utils';

export type CoreFrameElement = HTMLIFrameElement | HTMLFrameElement | HTMLObjectElement | HTMLEmbedElement;

/** A window of a frame; only those of the app's own origin can be reached into. */
export type CoreFrameWindow = Window & typeof globalThis;

/** What is known of a link clicked inside a frame. */
export interface CoreFrameLink {
    href?: string;
    target?: string;
}

/** What the scripts in the frames of iOS tell. */
interface CoreFrameMessage {
    environment?: string;
    context?: string;
    action?: string;
    url?: string;
    name?: string;
    link?: CoreFrameLink;
}

/** How long a page in a frame has to settle before it is told to measure itself again. */
const SETTLE_TIME = 1000;

/** How long a server may take to answer on https before it counts as one that does not, in milliseconds. */
const SECURE_PATIENCE = 8000;

/** Keeps pages shown in frames from replacing the app, and says so when they cannot be shown offline. */
@Service()
export class CoreIframeUtilsProvider {
    static readonly FRAME_TAGS = ['iframe', 'frame', 'object', 'embed'];

    private readonly app = inject(CoreAppProvider);
    private readonly network = inject(DeviceNetwork);
    private readonly frameScripts = inject(DeviceFrameScripts);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly dom = inject(CoreDomUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly injector = inject(Injector);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreUtilsProvider');

    private readonly treatedFrames = new WeakSet<Element>();
    private readonly treatedDocuments = new WeakSet<Document>();
    private readonly treatedLinks = new WeakSet<Element>();
    private readonly warnings = new WeakMap<Element, HTMLElement>();

    constructor() {
        watchFrames();
        if (this.app.isIOS() && this.frameScripts.isAvailable()) {
            void this.injectScripts();
        }
    }

    /** Prepares a frame now and after each of its loads. */
    treatFrame(element?: CoreFrameElement | null, isSubframe = false, navCtrl?: NavController): void {
        if (!element) {
            return;
        }

        const treat = (): CoreFrameWindow | undefined => {
            this.checkOnlineFrameInOffline(element, isSubframe);
            const { window, document } = this.getContentWindowAndDocument(element);
            this.redefineWindowOpen(element, window, document, navCtrl);
            this.treatFrameLinks(element, document);

            return window;
        };

        treat();
        if (!this.treatedFrames.has(element)) {
            this.treatedFrames.add(element);
            element.addEventListener('load', () => {
                const window = treat();
                setTimeout(() => ignoreOtherOrigins(() => window?.dispatchEvent(new Event('resize'))), SETTLE_TIME);
            });
        }
    }

    /** Hides a frame whose address needs the network while there is none. Answers whether it is hidden. */
    checkOnlineFrameInOffline(element: CoreFrameElement, isSubframe = false): boolean {
        const url = getAddress(element);
        const needsNetwork = !!url && url !== 'about:blank' && !this.urls.isLocalFileUrl(url) && !this.app.isOnline();

        if (needsNetwork && !isDisabled(element)) {
            disableFrame(element, isSubframe);
            void this.explainOffline(element, url, isSubframe);
            const subscription = this.network.onConnect().subscribe(() => {
                if (!this.checkOnlineFrameInOffline(element, isSubframe) || !element.isConnected) {
                    subscription.unsubscribe();
                }
            });
        } else if (!needsNetwork && isDisabled(element)) {
            this.warnings.get(element)?.remove();
            this.warnings.delete(element);
            enableFrame(element, isSubframe);
            setAddress(element, url);
        }

        return needsNetwork;
    }

    getContentWindowAndDocument(element: CoreFrameElement): { window?: CoreFrameWindow; document?: Document } {
        const frame = element as HTMLIFrameElement;
        let contentWindow = frame.contentWindow as CoreFrameWindow | null | undefined;
        let contentDocument: Document | null | undefined =
            ignoreOtherOrigins(() => frame.contentDocument) ?? ignoreOtherOrigins(() => contentWindow?.document);

        if (!contentWindow && contentDocument) {
            contentWindow = contentDocument.defaultView;
        }
        if (!contentWindow && frame.getSVGDocument) {
            contentDocument = ignoreOtherOrigins(() => frame.getSVGDocument()) ?? undefined;
            contentWindow = contentDocument?.defaultView;
        }

        return { window: contentWindow ?? undefined, document: contentDocument ?? undefined };
    }

    redefineWindowOpen(
        element: CoreFrameElement,
        contentWindow?: CoreFrameWindow,
        contentDocument?: Document,
        navCtrl?: NavController,
    ): void {
        if (contentWindow) {
            ignoreOtherOrigins(() => {
                contentWindow.open = (url, name) => {
                    void this.windowOpen(String(url ?? ''), name, element, navCtrl);

                    return null;
                };
            });
        }

        contentDocument
            ?.querySelectorAll<CoreFrameElement>(CoreIframeUtilsProvider.FRAME_TAGS.join())
            .forEach((frame) => this.treatFrame(frame, true, navCtrl));
    }

    treatFrameLinks(element: CoreFrameElement, contentDocument?: Document): void {
        if (!contentDocument || this.treatedDocuments.has(contentDocument)) {
            return;
        }

        this.treatedDocuments.add(contentDocument);
        contentDocument.addEventListener(
            'click',
            (event) => {
                const link = (event.target as Element | null)?.closest?.('a');
                if (event.defaultPrevented || !link || this.treatedLinks.has(link)) {
                    return;
                }

                // The page's own listeners come first, and may deal with the click.
                this.treatedLinks.add(link);
                link.addEventListener('click', (click) => void this.linkClicked(link, element, click));
            },
            true,
        );
    }

    /** Opens what a page in a frame wants to open in a window. */
    async windowOpen(url: string, name?: string, element?: CoreFrameElement, navCtrl?: NavController): Promise<void> {
        const frameUrl = element && getAddress(element);
        let address = url;
        if (!this.urls.getUrlScheme(url)) {
            if (!frameUrl) {
                this.logger.warn('Cannot get iframe src to open relative url', maskSecrets(url));

                return;
            }
            const base = URL.parse(frameUrl, document.baseURI);
            const resolved = base && URL.parse(url, base.href);
            if (!resolved) {
                this.logger.warn('Cannot get iframe dir path to open relative url', maskSecrets(url));

                return;
            }
            address = resolved.href;
        }

        if (name === '_self') {
            if (!element) {
                this.logger.warn('Cannot load URL in iframe because the element was not supplied', maskSecrets(address));
            } else if (this.mayFollow(address, frameUrl) && CoreHtmlCleaner.isSafeFrameUrl(address)) {
                setAddress(element, address);
            }
        } else if (this.mayFollow(address, frameUrl)) {
            await this.open(address, name, navCtrl);
        }
    }

    async linkClicked(link: CoreFrameLink | Element, element?: CoreFrameElement, event?: Event): Promise<void> {
        const { href, target } = readLink(link);
        if (event?.defaultPrevented || !href || CoreUrl.parse(href).protocol?.toLowerCase() === 'javascript') {
            return;
        }

        const frameUrl = element && getAddress(element);
        const staysInFrame = !target || target === '_self';

        if (!this.urls.isLocalFileUrl(href)) {
            event?.preventDefault();
            if (
                element &&
                frameUrl &&
                !this.urls.isLocalFileUrl(frameUrl) &&
                staysInFrame &&
                CoreHtmlCleaner.isSafeFrameUrl(href)
            ) {
                setAddress(element, href);
            } else {
                await this.open(href, '_system');
            }
        } else if (!this.mayFollow(href, frameUrl)) {
            event?.preventDefault();
        } else if (['_parent', '_top', '_blank'].includes(target ?? '')) {
            // It would take the app's place.
            event?.preventDefault();
            await this.open(href);
        } else if (this.app.isIOS() && staysInFrame && element) {
            // The web view of iOS does not follow these by itself.
            event?.preventDefault();
            setAddress(element, href);
        }
    }

    /** Acts on what the scripts in the frames of iOS tell, if it comes from a frame that the app shows. */
    handleIframeMessage(event: MessageEvent<CoreFrameMessage | undefined>): void {
        const { data } = event;
        if (data?.environment !== 'brelvoapp' || data.context !== 'iframe') {
            return;
        }

        const frame = this.findFrame(event.source);
        const url = data.action === 'link_clicked' ? data.link?.href : data.url;
        if (!frame || !url || !this.mayFollow(url, getAddress(frame))) {
            return;
        }

        if (data.action === 'window_open') {
            void this.windowOpen(url, data.name);
        } else if (data.action === 'link_clicked') {
            void this.linkClicked(data.link!);
        }
    }

    /**
     * The address at which a frame shows a page, to be awaited before it gets any. A page on https shows none from http; that is empty
     * where the same page cannot be had on https.
     */
    async findFrameAddress(url: string): Promise<string> {
        let address = url;
        if (location.protocol === 'https:' && /^http:/i.test(url)) {
            address = url.replace(/^http/i, 'https');
            const signal = AbortSignal.timeout(SECURE_PATIENCE);
            const ask = () => fetch(address, { method: 'HEAD', mode: 'no-cors', credentials: 'omit', signal });
            if (this.app.isOnline() && !(await promiseWorks(ask()))) {
                return '';
            }
        }
        await this.fixIframeCookies(address);

        return address;
    }

    /** Never fails. */
    async fixIframeCookies(url: string): Promise<void> {
        if (!this.app.isIOS() || !url || this.urls.isLocalFileUrl(url)) {
            return;
        }

        const { domain } = CoreUrl.parse(url);
        if (domain) {
            const cookie = { name: 'BrelvoAppCookieForWKWebView', value: '1', domain };
            await this.frameScripts.setCookie(cookie).catch((error: unknown) => this.logger.error('Error setting cookie', error));
        }
    }

    /** Whether what a page in a frame answers reaches the app: where scripts may run in it, or where it stands on the app's own host. */
    hearsFrame(url: string): boolean {
        return this.frameScripts.isAvailable() || URL.parse(url)?.origin === location.origin;
    }

    private async injectScripts(): Promise<void> {
        const folder = this.injector.get(CoreFileProvider).getWWWAbsolutePath();
        const getPath = (name: string) =>
            this.injector.get(CoreTextUtilsProvider).concatenatePaths(folder, `assets/js/${name}.js`);
        window.addEventListener('message', (event) => this.handleIframeMessage(event));

        await this.frameScripts.addScript('CoreIframeUtilsLinksScript', getPath('iframe-treat-links'));
        await this.frameScripts.addScript('CoreIframeUtilsRecaptchaScript', getPath('iframe-recaptcha'), true);
    }

    /** Puts into the frame's place what can be done without it. */
    private async explainOffline(element: CoreFrameElement, url: string, isSubframe: boolean): Promise<void> {
        const links = this.injector.get(CoreLinks);
        const username = this.injector.get(CoreSitesProvider).getCurrentSite()?.getInfo()?.username;
        const canHandle = await this.utils.ignoreErrors(
            Promise.resolve().then(() => links.canHandleLink(url, undefined, username)),
            false,
        );
        if (!isDisabled(element) || this.warnings.has(element)) {
            // The network has come back meanwhile.
            return;
        }

        const warning = createWarning(
            element.ownerDocument,
            isSubframe,
            {
                open: this.translate.instant('core.viewembeddedcontent'),
                unavailable: this.translate.instant('core.networkerroriframemsg'),
                iconHtml: this.dom.getConnectionWarningIconHtml(),
            },
            canHandle ? () => void links.handleLink(url, username) : undefined,
        );
        this.warnings.set(element, warning);
        element.before(warning);
    }

    private async open(url: string, name?: string, navCtrl?: NavController): Promise<void> {
        try {
            await CoreWindow.open(url, name, { navCtrl });
        } catch (error) {
            await this.dom.showErrorModal(error);
        }
    }

    /** Pages from the network get at no file of the device. */
    private mayFollow(url: string, frameUrl: string | undefined): boolean {
        return !frameUrl || this.urls.isLocalFileUrl(frameUrl) || !this.urls.isLocalFileUrl(url);
    }

    /** The frame of the app from which a message comes, be it from a frame inside that one. */
    private findFrame(source: MessageEventSource | null): CoreFrameElement | undefined {
        let sender = source as Window | null;
        while (sender?.parent && sender.parent !== window && sender.parent !== sender.parent.parent) {
            sender = sender.parent;
        }

        return [...document.querySelectorAll<CoreFrameElement>(CoreIframeUtilsProvider.FRAME_TAGS.join())].find(
            (frame) => !!sender && this.treatedFrames.has(frame) && (frame as HTMLIFrameElement).contentWindow === sender,
        );
    }
}

/** Runs something that a page of another origin may forbid. */
function ignoreOtherOrigins<T>(action: () => T): T | undefined {
    try {
        return action();
    } catch {
        return undefined;
    }
}

function getAddress(element: CoreFrameElement): string {
    // An empty attribute reads as the address of the page around it.
    return (
        (element.getAttribute('src') && (element as HTMLIFrameElement).src) ||
        (element.getAttribute('data') && (element as HTMLObjectElement).data) ||
        ''
    );
}

function setAddress(element: CoreFrameElement, url: string): void {
    if (element.tagName.toUpperCase() === 'OBJECT') {
        (element as HTMLObjectElement).data = url;
    } else {
        (element as HTMLIFrameElement).src = url;
    }
}

/** Links in drawings keep their address in an object. */
function readLink(link: CoreFrameLink | Element): CoreFrameLink {
    const { href, target } = link as { href?: string | SVGAnimatedString; target?: string | SVGAnimatedString };
    const read = (value?: string | SVGAnimatedString) => (typeof value === 'object' ? value?.baseVal : value);

    return { href: read(href), target: read(target) };
}

export class CoreIframeUtils extends makeSingleton(CoreIframeUtilsProvider) {}
