import { inject, Service } from '@angular/core';

import { CoreSite } from '../site';
import { CoreAppProvider } from '../app';
import { CoreEventsProvider } from '../events';
import { CoreSitesProvider } from '../sites';
import { CoreTextUtilsProvider } from '../utils/text';
import { makeSingleton } from '@singletons/core.singletons';
import { replaceTags } from '@singletons/html-cost';

import { CoreFilterDelegate } from './delegate';
import { CoreFilterClassifiedFilters, CoreFilterContext, CoreFilterRecord, CoreFilterTextOptions } from './records';
import { shortenHtml } from './shorten';

export type * from './records';

interface MemoryEntry {
    filters: CoreFilterRecord[];
    time: number;
}

/** Knows which filters a site has in its contexts, and formats texts with them. */
@Service()
export class CoreFilterProvider {
    static readonly ROOT_CACHE_KEY = 'bvFilter:';

    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly filterDelegate = inject(CoreFilterDelegate);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    /** By site and context: looking up many contexts in the site's own cache is slow. */
    private readonly contextsCache = new Map<string, Map<string, MemoryEntry>>();

    constructor() {
        inject(CoreEventsProvider).onMultiple(
            [CoreEventsProvider.WS_CACHE_INVALIDATED, CoreEventsProvider.SITE_STORAGE_DELETED, CoreEventsProvider.SITE_DELETED],
            (data) => data && this.contextsCache.delete(data.siteId),
        );
    }

    /** Whether the site can tell which filters it has. */
    async canGetFilters(siteId?: string): Promise<boolean> {
        return (await this.canGetAvailableInContext(siteId)) && !(await this.checkFiltersDisabled(siteId));
    }

    async canGetAvailableInContext(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).wsAvailable('core_filters_get_available_in_context');
    }

    async checkFiltersDisabled(siteId?: string): Promise<boolean> {
        return this.checkFiltersDisabledInSite(await this.sites.getSite(siteId));
    }

    checkFiltersDisabledInSite(site: CoreSite): boolean {
        return site.isFeatureDisabled('CoreFilterDelegate');
    }

    async getAvailableInContext(contextlevel: string, instanceid: number, siteId?: string): Promise<CoreFilterRecord[]> {
        const filters = await this.getAvailableInContexts([{ contextlevel, instanceid }], siteId);

        return filters[contextlevel]?.[instanceid] ?? [];
    }

    async getAvailableInContexts(contexts: CoreFilterContext[], siteId?: string): Promise<CoreFilterClassifiedFilters> {
        const site = await this.sites.getSite(siteId);
        const remembered = this.getFromMemoryCache(contexts, site);
        if (remembered) {
            return remembered;
        }

        const homeId = site.getSiteHomeId();
        const sent = this.replaceSystemContext(contexts, homeId);
        const { filters } = await site.read<{ filters: CoreFilterRecord[] }>(
            'core_filters_get_available_in_context',
            { contexts: sent },
            {
                cacheKey: this.getAvailableInContextsCacheKey(sent),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                splitRequest: { param: 'contexts', maxLength: 300 },
                shape: { filters: [{ filter: '', contextlevel: '', instanceid: 0 }] },
            },
        );

        const classified = this.classify(contexts, filters, homeId);
        this.storeInMemoryCache(classified, site);

        return classified;
    }

    getAvailableInContextsCacheKey(contexts: CoreFilterContext[]): string {
        const names = contexts.map(({ contextlevel, instanceid }) => `${contextlevel}:${instanceid}`);

        return `${CoreFilterProvider.ROOT_CACHE_KEY}availableInContexts:${names.join()}`;
    }

    /** With `clean` the result is plain text, apart from tags for line breaks; it must be escaped where it is used as HTML. */
    async formatText(
        text: string | null | undefined,
        options: CoreFilterTextOptions = {},
        filters?: CoreFilterRecord[],
        siteId?: string,
    ): Promise<string> {
        if (!text || typeof text !== 'string') {
            return '';
        }

        const { clean = false, filter = true, contextLevel, singleLine, shortenLength = 0, highlight } = options;
        const used = { ...options, clean, filter: filter && !!contextLevel };
        let result = used.filter ? await this.filterDelegate.filterText(text, filters, used, [], siteId) : text;

        if (clean) {
            const plain = this.textUtils.decodeHTMLEntities(replaceTags(result));
            const shortened = shortenLength > 0 ? this.textUtils.shortenPlainText(plain, shortenLength) : plain;
            result = this.textUtils.replaceNewLines(
                highlight ? this.textUtils.escapeHTML(shortened) : shortened,
                singleLine ? ' ' : '<br>',
            );
        } else if (shortenLength > 0) {
            result = shortenHtml(result, shortenLength);
        }

        return highlight ? this.textUtils.highlightText(result, highlight) : result;
    }

    /** Sites answer nothing for the system; the site's home course has its filters. */
    private replaceSystemContext(contexts: CoreFilterContext[], homeId: number): CoreFilterContext[] {
        const system = contexts.findIndex(({ contextlevel }) => contextlevel === 'system');
        if (system < 0) {
            return contexts;
        }

        const home = { contextlevel: 'course', instanceid: homeId };
        const hasHome = contexts.some((context) => isSame(context, home));

        return contexts.toSpliced(system, 1, ...(hasHome ? [] : [home]));
    }

    private classify(contexts: CoreFilterContext[], filters: CoreFilterRecord[], homeId: number): CoreFilterClassifiedFilters {
        const classified: CoreFilterClassifiedFilters = {};
        for (const { contextlevel, instanceid } of contexts) {
            (classified[contextlevel] ??= {})[instanceid] = [];
        }

        if (contexts.length === 1 && contexts[0].contextlevel !== 'system') {
            classified[contexts[0].contextlevel][contexts[0].instanceid] = filters;

            return classified;
        }

        for (const filter of filters) {
            classified[filter.contextlevel]?.[filter.instanceid]?.push(filter);
            if (classified['system'] && isSame(filter, { contextlevel: 'course', instanceid: homeId })) {
                const system = { contextlevel: 'system', instanceid: 0, contextid: -1, localstate: filter.inheritedstate };
                (classified['system'][0] ??= []).push({ ...filter, ...system });
            }
        }

        return classified;
    }

    /** All of the contexts, or nothing. */
    private getFromMemoryCache(contexts: CoreFilterContext[], site: CoreSite): CoreFilterClassifiedFilters | undefined {
        const remembered = this.contextsCache.get(site.getId());
        const oldest = this.app.isOnline() ? Date.now() - site.getExpirationDelay(CoreSite.FREQUENCY_RARELY) : 0;
        const classified: CoreFilterClassifiedFilters = {};

        for (const { contextlevel, instanceid } of contexts) {
            const entry = remembered?.get(`${contextlevel}:${instanceid}`);
            if (!entry || entry.time < oldest) {
                return undefined;
            }
            (classified[contextlevel] ??= {})[instanceid] = entry.filters;
        }

        return classified;
    }

    private storeInMemoryCache(classified: CoreFilterClassifiedFilters, site: CoreSite): void {
        const remembered = this.contextsCache.get(site.getId()) ?? new Map<string, MemoryEntry>();
        this.contextsCache.set(site.getId(), remembered);

        for (const [contextlevel, instances] of Object.entries(classified)) {
            for (const [instanceid, filters] of Object.entries(instances)) {
                remembered.set(`${contextlevel}:${instanceid}`, { filters, time: Date.now() });
            }
        }
    }
}

function isSame(a: CoreFilterContext, b: CoreFilterContext): boolean {
    return a.contextlevel === b.contextlevel && a.instanceid === b.instanceid;
}

export class CoreFilter extends makeSingleton(CoreFilterProvider) {}
