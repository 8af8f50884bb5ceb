import { Service } from '@angular/core';

import type { NavController } from '@app/nav/nav-controller';
import { CoreSite } from '@classes/site';
import { makeSingleton } from '@singletons/core.singletons';

/** Opens links of sites inside the app. */
@Service()
export class CoreContentLinksHelperProvider {
    /** Whether the app can open the link itself. Never fails. */
    canHandleLink(_url: string, _courseId?: number, _username?: string, _checkRoot?: boolean): Promise<boolean> {
        throw new Error('Not built yet.');
    }

    /** Gives false when the app has nothing to open the link with. */
    handleLink(
        _url: string,
        _username?: string,
        _navCtrl?: NavController,
        _checkRoot?: boolean,
        _openBrowserRoot?: boolean,
    ): Promise<boolean> {
        throw new Error('Not built yet.');
    }

    /** Opens a site, with its account. */
    handleRootURL(_site: CoreSite, _openBrowserRoot?: boolean, _checkToken?: boolean): Promise<void> {
        throw new Error('Not built yet.');
    }
}

export class CoreContentLinksHelper extends makeSingleton(CoreContentLinksHelperProvider) {}
