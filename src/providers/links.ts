import type { NavController } from '@navigation/nav-controller';
import { makeSingleton } from '@singletons/core.singletons';

/** Opens addresses of sites in screens of the app. Only features know these, so one of them does it. */
export abstract class CoreLinks {
    abstract canHandleLink(url: string, courseId?: number, username?: string): Promise<boolean>;
    /** Gives false when the app has no screen for the address. */
    abstract handleLink(
        url: string,
        username?: string,
        navCtrl?: NavController,
        checkRoot?: boolean,
        openBrowserRoot?: boolean,
    ): Promise<boolean>;
}

export class CoreLinksFacade extends makeSingleton(CoreLinks) {}

/** Does what an address of the app's own scheme says. */
export abstract class CoreCustomURLs {
    /** Tells the user when it fails. */
    abstract openCustomURL(url: string): Promise<void>;
}
