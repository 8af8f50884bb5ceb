import { inject, Injector, Service } from '@angular/core';
import { merge } from 'rxjs';

import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { DeviceAppWindow } from '@device/app-window';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import type { CoreSite } from '@providers/site';
import { CoreSiteSilence } from '@providers/site/silence';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { keepTrying } from '@singletons/fetch-once';

import { CoreSitePluginsLoading } from './loading';
import type { CoreSitePluginsLoader } from './loader';
import type { CoreSitePluginsPlugin } from './records';

/** How often those are asked for that did not come: the connection may be gone for some seconds. */
const TRIES = 6;

/** Brings the plug-ins of a site into the app when somebody logs in. What loads them is only fetched for sites that have some. */
@Service()
export class CoreSitePluginsHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly appWindow = inject(DeviceAppWindow);
    private readonly events = inject(CoreEventsProvider);
    private readonly injector = inject(Injector);
    private readonly loading = inject(CoreSitePluginsLoading);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitePluginsHelperProvider');
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Tells the login under way from those that were left. */
    private login?: symbol;
    /** Whether something did not come because nobody could reach the site. */
    private isUnreached = false;

    constructor() {
        this.events.on(CoreEventsProvider.LOGIN, ({ siteId }) => void this.loadPluginsOf(siteId));
        // It has refused to say, or its plug-ins could not begin.
        this.events.on(CoreEventsProvider.USER_ADMITTED, ({ siteId }) => this.loadAgain(siteId));
        merge(inject(DeviceNetwork).onConnect(), inject(CoreSiteSilence).ended).subscribe(() => {
            if (this.login && this.isUnreached) {
                this.loadAgain(this.sites.getCurrentSiteId());
            }
        });
        this.events.on(CoreEventsProvider.LOGOUT, () => {
            this.login = undefined;
            if (this.loading.hasSitePluginsLoaded) {
                const siteId = this.sites.getCurrentSiteId();
                if (siteId) {
                    // A browser has brought somebody else, who is told so after the start.
                    this.app.storeRedirect(siteId, '', {});
                }
                this.appWindow.reload();
            }
        });
        this.events.on(CoreCoursesProvider.EVENT_MY_COURSES_CHANGED, ({ siteId, added }) => {
            if (added.length && this.loading.hasSitePluginsLoaded && this.sites.isCurrentSite(siteId)) {
                void this.getLoader().then((loader) => loader.reloadCourseRestrictHandlers());
            }
        });
    }

    /** The plug-ins of a site that are for the app, and that the site has not switched off. */
    async fetchSitePlugins(siteId: string): Promise<CoreSitePluginsPlugin[]> {
        const site = await this.sites.getSite(siteId);
        if (!site.wsAvailable('tool_mobile_get_content')) {
            return [];
        }
        const { plugins } = await site.read<{ plugins: CoreSitePluginsPlugin[] }>(
            'tool_mobile_get_plugins_supporting_mobile',
            {},
            { component: 'CoreSitePlugins', getFromCache: false, shape: { plugins: [{ component: '', addon: '' }] } },
        );

        return plugins.filter((plugin) => this.isSitePluginEnabled(plugin, site));
    }

    isSitePluginEnabled(plugin: CoreSitePluginsPlugin, site: CoreSite): boolean {
        if (site.isFeatureDisabled(`sitePlugin_${plugin.component}_${plugin.addon}`) || !plugin.handlers) {
            return false;
        }
        const handlers = this.textUtils.parseJSON<typeof plugin.parsedHandlers>(plugin.handlers, null, (error) =>
            this.logger.error('Error parsing site plugin handlers', error),
        );
        // One that says nothing must not keep all others out.
        plugin.parsedHandlers = Object.fromEntries(Object.entries(handlers ?? {}).filter(([, schema]) => schema));

        return Object.keys(plugin.parsedHandlers ?? {}).length > 0;
    }

    private loadAgain(siteId: string): void {
        this.loading.expectAnswer();
        void this.loadPluginsOf(siteId);
    }

    private async loadPluginsOf(siteId: string): Promise<void> {
        const login = (this.login = Symbol(siteId));
        const isLeft = () => this.login !== login;
        await keepTrying(
            () => this.loadPlugins(siteId, isLeft),
            // What a site refuses, or a plug-in does wrong, it does each time.
            (error, tries) => isLeft() || tries === TRIES || this.utils.isWebServiceError(error),
        ).catch(() => undefined);
    }

    /** Fails when something did not come. What has come stays, and is not asked for again. */
    private async loadPlugins(siteId: string, isLeft: () => boolean): Promise<void> {
        let areKnown = false;
        this.isUnreached = false;
        try {
            const plugins = await this.fetchSitePlugins(siteId);
            areKnown = !plugins.length;
            const loader = plugins.length && !isLeft() && (await this.getLoader());
            if (!loader || isLeft()) {
                return;
            }
            const loaded = loader.loadSitePlugins(plugins);
            areKnown = true;
            this.loading.setPluginsFetched();
            await loaded.finally(() => {
                if (!isLeft()) {
                    this.events.trigger(CoreEventsProvider.SITE_PLUGINS_LOADED, {}, siteId);
                }
            });
        } catch (error) {
            this.isUnreached ||= !isLeft() && !this.utils.isWebServiceError(error);
            this.logger.warn(areKnown ? 'Error loading site plugins' : 'The plug-ins of the site are not known', error);
            throw error;
        } finally {
            // Whoever logs in next waits for their own site.
            if (!isLeft()) {
                this.loading.setPluginsFetched(areKnown);
            }
        }
    }

    private async getLoader(): Promise<CoreSitePluginsLoader> {
        const loader = await import('./loader');

        return this.injector.get(loader.CoreSitePluginsLoader);
    }
}
