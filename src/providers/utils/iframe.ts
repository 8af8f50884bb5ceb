import { Service } from '@angular/core';

import { NavController } from '@app/nav/nav-controller';
import { makeSingleton } from '@singletons/core.singletons';

export type CoreFrameElement = HTMLIFrameElement | HTMLFrameElement | HTMLObjectElement | HTMLEmbedElement;

/** A window of a frame; only those of the app's own origin can be reached into. */
export type CoreFrameWindow = Window & typeof globalThis;

/** What is known of a link clicked inside a frame. */
export interface CoreFrameLink {
    href?: string;
    target?: string;
}

/** Keeps pages shown in frames from replacing the app, and says so when they cannot be shown offline. */
@Service()
export class CoreIframeUtilsProvider {
    static readonly FRAME_TAGS = ['iframe', 'frame', 'object', 'embed'];

    /** Prepares a frame now and after each of its loads. */
    treatFrame(_element?: CoreFrameElement | null, _isSubframe = false, _navCtrl?: NavController): void {
        throw new Error('Not built yet.');
    }

    /** Hides a frame whose address needs the network while there is none. Answers whether it is hidden. */
    checkOnlineFrameInOffline(_element: CoreFrameElement, _isSubframe = false): boolean {
        throw new Error('Not built yet.');
    }

    getContentWindowAndDocument(_element: CoreFrameElement): { window?: CoreFrameWindow; document?: Document } {
        throw new Error('Not built yet.');
    }

    redefineWindowOpen(
        _element: CoreFrameElement,
        _contentWindow?: CoreFrameWindow,
        _contentDocument?: Document,
        _navCtrl?: NavController,
    ): void {
        throw new Error('Not built yet.');
    }

    treatFrameLinks(_element: CoreFrameElement, _contentDocument?: Document): void {
        throw new Error('Not built yet.');
    }

    async windowOpen(_url: string, _name?: string, _element?: CoreFrameElement, _navCtrl?: NavController): Promise<void> {
        throw new Error('Not built yet.');
    }

    async linkClicked(_link: CoreFrameLink, _element?: CoreFrameElement, _event?: Event): Promise<void> {
        throw new Error('Not built yet.');
    }

    handleIframeMessage(_event: MessageEvent): void {
        throw new Error('Not built yet.');
    }

    /** To be awaited before a frame gets its address. Never fails. */
    async fixIframeCookies(_url: string): Promise<void> {
        throw new Error('Not built yet.');
    }
}

export class CoreIframeUtils extends makeSingleton(CoreIframeUtilsProvider) {}
