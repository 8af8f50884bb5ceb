import { inject, Service } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreFilterDelegate } from './delegate';
import { CoreFilterProvider } from './filter';
import { CoreFilterRecord, CoreFilterTextOptions } from './records';

/** Decides which filters a text of a context goes through. */
@Service()
export class CoreFilterHelperProvider {
    private readonly sites = inject(CoreSitesProvider);
    private readonly filterProvider = inject(CoreFilterProvider);
    private readonly filterDelegate = inject(CoreFilterDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFilterHelperProvider');

    /**
     * Never fails.
     *
     * @param options Gets the context, and whether filters are to be applied: hand the same record to `formatText`.
     */
    async getFilters(
        contextLevel: string,
        instanceId: number,
        options: CoreFilterTextOptions = {},
        siteId?: string,
    ): Promise<CoreFilterRecord[]> {
        Object.assign(options, { contextLevel, instanceId, filter: false });

        try {
            const site = await this.sites.getSite(siteId);
            if (!(await this.filterProvider.canGetFilters(site.getId()))) {
                options.filter = true;

                return this.filterDelegate.getEnabledFilters(contextLevel, instanceId);
            }

            const isWholeSite = contextLevel === 'system' || (contextLevel === 'course' && instanceId === site.getSiteHomeId());
            if (!isWholeSite && !(await this.siteHasFiltersToTreat(options, site.getId()))) {
                return [];
            }
            options.filter = true;

            return await this.filterProvider.getAvailableInContext(contextLevel, instanceId, site.getId());
        } catch (error) {
            this.logger.error('Error getting filters, return an empty array', error, contextLevel, instanceId);

            return [];
        }
    }

    async getFiltersAndFormatText(
        text: string,
        contextLevel: string,
        instanceId: number,
        options: CoreFilterTextOptions = {},
        siteId?: string,
    ): Promise<{ text: string; filters: CoreFilterRecord[] }> {
        const filters = await this.getFilters(contextLevel, instanceId, options, siteId);

        return { text: await this.filterProvider.formatText(text, options, filters, siteId), filters };
    }

    /** Whether any filter of the site does something in the app. */
    async siteHasFiltersToTreat(options?: CoreFilterTextOptions, siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        const filters = await this.filterProvider.getAvailableInContext('system', 0, site.getId());

        return this.filterDelegate.shouldBeApplied(filters, options ?? {}, site);
    }
}

export class CoreFilterHelper extends makeSingleton(CoreFilterHelperProvider) {}
