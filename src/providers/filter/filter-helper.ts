import { inject, Service } from '@angular/core';

import { CoreSite } from '../site';
import { CoreLoggerProvider } from '../logger';
import { CoreSitesProvider } from '../sites';

import { CoreFilterDelegate } from './delegate';
import { CoreFilterFamilies } from './families';
import { CoreFilterProvider } from './filter';
import { CoreFilterContext, CoreFilterRecord, CoreFilterTextOptions } from './records';

/** Decides which filters a text of a context goes through. */
@Service()
export class CoreFilterHelperProvider {
    private readonly sites = inject(CoreSitesProvider);
    private readonly filterProvider = inject(CoreFilterProvider);
    private readonly filterDelegate = inject(CoreFilterDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFilterHelperProvider');
    private readonly families = inject(CoreFilterFamilies);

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

            return await this.getFiltersOfContext(contextLevel, instanceId, options, site);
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

    /** Asks for a whole family of contexts at once where there is one: its other texts are about to be shown too. */
    private async getFiltersOfContext(
        contextLevel: string,
        instanceId: number,
        options: CoreFilterTextOptions,
        site: CoreSite,
    ): Promise<CoreFilterRecord[]> {
        const { courseId } = options;
        const siteId = site.getId();
        let getFamily: (() => Promise<CoreFilterContext[] | undefined>) | undefined;
        if (contextLevel === 'course') {
            getFamily = () => this.families.getCourses(instanceId, siteId);
        } else if (contextLevel === 'module' && courseId) {
            getFamily = () => this.families.getModules(courseId, siteId, instanceId);
        } else if (contextLevel === 'block' && courseId) {
            getFamily = () => this.families.getBlocks(courseId, siteId);
        }

        return getFamily
            ? this.getCacheableFilters(contextLevel, instanceId, getFamily, site)
            : this.filterProvider.getAvailableInContext(contextLevel, instanceId, siteId);
    }

    private async getCacheableFilters(
        contextlevel: string,
        instanceid: number,
        getFamily: () => Promise<CoreFilterContext[] | undefined>,
        site: CoreSite,
    ): Promise<CoreFilterRecord[]> {
        const context = { contextlevel, instanceid };
        const contexts =
            this.filterProvider.getFromMemoryCache([context], site) ??
            (await this.filterProvider.getAvailableInContexts((await getFamily()) ?? [context], site.getId()));

        return contexts[contextlevel]?.[instanceid] ?? [];
    }
}
