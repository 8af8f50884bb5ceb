import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

/** Whether a site has a front page for the app. */
@Service()
export class CoreSiteHomeProvider {
    isAvailable(_siteId?: string): Promise<boolean> {
        return Promise.resolve(false);
    }
}
export class CoreSiteHome extends makeSingleton(CoreSiteHomeProvider) {}
