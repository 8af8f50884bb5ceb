import { EnvironmentInjector, inject, runInInjectionContext, Service } from '@angular/core';

import { CoreSite, CoreSiteConfig, CoreSiteInfo } from './site';
import { makeSingleton } from '@singletons/core.singletons';

/** Makes site objects, which take the app's services from here. */
@Service()
export class CoreSitesFactoryProvider {
    private readonly injector = inject(EnvironmentInjector);

    makeSite(
        id: string | undefined,
        siteUrl: string,
        token?: string,
        info?: CoreSiteInfo,
        privateToken?: string,
        config?: CoreSiteConfig,
        loggedOut?: boolean,
    ): CoreSite {
        return runInInjectionContext(
            this.injector,
            () => new CoreSite(id, siteUrl, token, info, privateToken, config, loggedOut),
        );
    }

    /** The names of all operations of a site. */
    getSiteMethods(): string[] {
        return Object.getOwnPropertyNames(CoreSite.prototype).filter(
            (name) => name !== 'constructor' && typeof CoreSite.prototype[name as keyof CoreSite] === 'function',
        );
    }
}

export class CoreSitesFactory extends makeSingleton(CoreSitesFactoryProvider) {}
