import { inject, Service } from '@angular/core';

import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

/** How far the plug-ins of the current site are. Apart from what loads them, so that the first load can ask. */
@Service()
export class CoreSitePluginsLoading {
    /** Whether some are loaded. Logging out then reloads the app, since their code cannot be taken out. */
    hasSitePluginsLoaded = false;
    /** Whether all plugins of a site have been loaded once. */
    sitePluginsFinishedLoading = false;

    private readonly sitePluginPromises = new Map<string, Promise<unknown>>();
    private readonly events = inject(CoreEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private arePluginsFetched = false;
    private arePluginsKnown = true;
    private pluginsFetched = Promise.withResolvers<void>();

    constructor() {
        const observer = this.events.on(CoreEventsProvider.SITE_PLUGINS_LOADED, () => {
            this.sitePluginsFinishedLoading = true;
            observer.off();
        });
        this.events.on(CoreEventsProvider.LOGOUT, () => {
            this.arePluginsFetched = false;
            this.pluginsFetched = Promise.withResolvers();
        });
    }

    /** Notes that the site is being asked once more. */
    expectAnswer(): void {
        if (this.arePluginsFetched) {
            this.arePluginsFetched = false;
            this.pluginsFetched = Promise.withResolvers();
        }
    }

    registerSitePluginPromise(component: string, promise: Promise<unknown>): void {
        this.sitePluginPromises.set(component, promise);
    }

    /** Whether the site has a plugin, loaded or not. */
    sitePluginPromiseExists(component: string): boolean {
        return this.sitePluginPromises.has(component);
    }

    /** Completes when it is known that no plug-in serves a component, such as `mod_logbook`, or when that one is loaded. */
    async waitFor(component: string): Promise<void> {
        await this.waitFetchPlugins();
        await this.sitePluginLoaded(component);
    }

    /** Completes when a plugin is loaded, and fails when that failed. */
    async sitePluginLoaded(component: string): Promise<void> {
        await this.sitePluginPromises.get(component);
    }

    /** @param areKnown Whether the site has said which it has. */
    setPluginsFetched(areKnown = true): void {
        this.arePluginsFetched = true;
        this.arePluginsKnown = areKnown;
        this.pluginsFetched.resolve();
    }

    /** Whether what the app lacks of an account's plug-ins may be there later: they are loading, or another account is on screen. */
    mayBringMore(siteId: string): boolean {
        const isLoading = this.hasSitePluginsLoaded && !this.sitePluginsFinishedLoading;

        return !this.sites.isCurrentSite(siteId) || !this.arePluginsFetched || isLoading;
    }

    /**
     * Whether a component that the app lacks may belong to a plug-in of the account: also one that failed to load, and comes with the next
     * start. Work that needs it has to wait.
     */
    mayHave(component: string, siteId: string): boolean {
        return this.mayBringMore(siteId) || !this.arePluginsKnown || this.sitePluginPromiseExists(component);
    }

    /** Completes when it is known which plugins the current site has. */
    waitFetchPlugins(): Promise<void> {
        return this.pluginsFetched.promise;
    }

    /** Completes when all plugins are loaded, or the user has left their site. Only for sites that have some. */
    async waitUntilLoaded(): Promise<void> {
        if (!this.sitePluginsFinishedLoading) {
            await new Promise<void>((resolve) => {
                const observer = this.events.onMultiple(
                    [CoreEventsProvider.SITE_PLUGINS_LOADED, CoreEventsProvider.LOGOUT],
                    () => {
                        observer.off();
                        resolve();
                    },
                );
            });
        }
    }
}
