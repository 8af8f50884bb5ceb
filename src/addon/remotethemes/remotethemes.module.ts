import { inject, NgModule } from '@angular/core';

import { CoreEventsProvider } from '@providers/events';
import { CoreInitDelegate } from '@providers/init';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';

import { AddonRemoteThemesProvider } from './providers/remotethemes';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_REMOTETHEMES_PROVIDERS = [AddonRemoteThemesProvider] as const;

@NgModule()
export class AddonRemoteThemesModule {
    private readonly events = inject(CoreEventsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonRemoteThemesModule');
    private readonly sites = inject(CoreSitesProvider);
    private readonly themes = inject(AddonRemoteThemesProvider);
    /** The account that is being added. The styles of its login stay until its own are there. */
    private addingSite?: string;

    constructor() {
        const init = inject(CoreInitDelegate);
        init.registerProcess({
            name: 'AddonRemoteThemesPreloadCurrent',
            priority: CoreInitDelegate.MAX_RECOMMENDED_PRIORITY + 250,
            blocking: true,
            load: () => this.themes.preloadCurrentSite(),
        });
        init.registerProcess({
            name: 'AddonRemoteThemesPreload',
            load: () => {
                // The first screen does not wait for the sites of other accounts.
                void this.themes.preloadSites().catch(() => undefined);
            },
        });

        this.followAccounts();
        this.followLogins();
    }

    private followAccounts(): void {
        this.events.on(CoreEventsProvider.SITE_ADDED, ({ siteId }) => void this.addSite(siteId));
        this.events.on(CoreEventsProvider.SITE_UPDATED, ({ siteId }) => void this.updateSite(siteId));
        this.events.on(CoreEventsProvider.SITE_DELETED, (site) => site && this.themes.removeSite(site.siteId));
        this.events.on(CoreEventsProvider.LOGIN, ({ siteId }) => {
            if (siteId !== this.addingSite) {
                this.themes.unloadTmpStyles();
            }
            this.themes.enable(siteId);
        });
        this.events.on(CoreEventsProvider.LOGOUT, () => {
            // The user may leave before the account's own styles have taken the place of those of its login.
            this.addingSite = undefined;
            this.themes.unloadTmpStyles();
            this.themes.clear();
        });
    }

    private followLogins(): void {
        this.events.on(CoreEventsProvider.LOGIN_SITE_CHECKED, ({ config }) => {
            this.themes.loadTmpStylesForSiteConfig(config).catch((error) => this.logger.error('Error loading tmp styles', error));
        });
        this.events.on(CoreEventsProvider.LOGIN_SITE_UNCHECKED, (data) => {
            if (!data?.siteId || data.siteId !== this.addingSite) {
                this.themes.unloadTmpStyles();
            }
        });
    }

    private async addSite(siteId: string): Promise<void> {
        this.addingSite = siteId;
        await this.themes.addSite(siteId);
        if (this.addingSite === siteId) {
            this.addingSite = undefined;
        }
        if (this.sites.getCurrentSiteId() === siteId) {
            this.themes.unloadTmpStyles();
            this.themes.enable(siteId);
        }
    }

    private async updateSite(siteId: string): Promise<void> {
        if (this.sites.getCurrentSiteId() === siteId) {
            await this.themes.load(siteId).catch((error) => this.logger.error('Error loading site after site update', error));
        }
    }
}
