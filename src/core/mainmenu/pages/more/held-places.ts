import { inject, signal } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSitePluginsLoading } from '@core/siteplugins/providers/loading';
import type { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { CoreMainMenuDelegate } from '../../providers/delegate';

const SETTING = 'CoreMainMenuPlaces';

/** A row as it was last time. */
export interface HeldPlace {
    name: string;
    priority: number;
    icon: string;
    label: string;
}

/**
 * Holds the places of rows that were there last time until the plug-ins of the site are loaded: their rows stand between others, which
 * would move away from under a finger. Made in a field of the page.
 */
export class HeldPlaces {
    readonly places = signal<readonly HeldPlace[]>([]);

    private readonly delegate = inject(CoreMainMenuDelegate);
    private readonly loading = inject(CoreSitePluginsLoading);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly translate = inject(TranslateService);

    async hold(site: CoreSite): Promise<void> {
        const stored = await site.getLocalSiteConfig(SETTING, '[]');
        this.places.set(this.textUtils.parseJSON<HeldPlace[]>(stored, []));
        await this.loading.waitFetchPlugins();
        if (this.loading.hasSitePluginsLoaded) {
            await this.loading.waitUntilLoaded();
        }
        await this.delegate.updateHandlers();
        this.places.set([]);
        if (this.sites.isCurrentSite(site.getId())) {
            const places = this.delegate
                .getHandlers()
                .filter(({ onlyInMore }) => onlyInMore)
                .map(({ name, priority, icon, title }) => ({ name, priority, icon, label: this.translate.instant(title) }));
            await site.setLocalSiteConfig(SETTING, JSON.stringify(places));
        }
    }
}
