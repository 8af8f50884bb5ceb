import { inject, Service } from '@angular/core';

import { CoreSite } from '../site';
import { CoreAppProvider } from '../app';
import { CoreEventsProvider } from '../events';
import { CoreSitesProvider } from '../sites';
import { CoreSiteReader } from '../site/reader';
import { CoreTextUtilsProvider } from '../utils/text';
import { replaceTags } from '@singletons/html/tags';

import { CoreFilterDelegate } from './delegate';
import { CoreFilterClassifiedFilters, CoreFilterContext, CoreFilterRecord, CoreFilterTextOptions } from './records';
import { shortenHtml } from './shorten';

export type * from './records';

const ROOT_CACHE_KEY = 'bvFilter:';
/** Begins the keys of answers; the contexts that were asked for follow. */
const CONTEXTS_KEY = `${ROOT_CACHE_KEY}availableInContexts:`;

interface Answer {
    filters: CoreFilterRecord[];
}

/** How long what was found without the site is remembered once it can be asked again, in milliseconds. */
const STAND_IN_TIME = 60000;

interface MemoryEntry {
    filters: CoreFilterRecord[];
    time: number;
}

/** Knows which filters a site has in its contexts, and formats texts with them. */
@Service()
export class CoreFilterProvider {
    static readonly ROOT_CACHE_KEY = ROOT_CACHE_KEY;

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

        // Sites hardly ever change their filters, and texts that waited for them would push away what people are about to tap.
        const reader = new CoreSiteReader();
        const classified = await reader.read(() => this.read(contexts, site, Infinity));
        // Many texts ask at once.
        if (!this.getFromMemoryCache(contexts, site)) {
            this.storeInMemoryCache(classified, site);
            void reader.read(() => this.renewOld(contexts, site, reader)).catch(() => undefined);
        }

        return classified;
    }

    /** Has ready for the next time what the site says now, if what is stored is old. */
    private async renewOld(contexts: CoreFilterContext[], site: CoreSite, reader: CoreSiteReader): Promise<void> {
        const oldest = Date.now() - site.getExpirationDelay(CoreSite.FREQUENCY_RARELY);
        if (this.app.isOnline() && (await site.responseCache?.hasOlder(reader.getAsked(), oldest))) {
            this.storeInMemoryCache(await this.read(contexts, site), site);
        }
    }

    /** @param lifetime How old a stored answer may be, in milliseconds, if not as old as usual. */
    private async read(contexts: CoreFilterContext[], site: CoreSite, lifetime?: number): Promise<CoreFilterClassifiedFilters> {
        const homeId = site.getSiteHomeId();
        const sent = this.replaceSystemContext(contexts, homeId);
        const { filters } = await site.read<Answer>(
            'core_filters_get_available_in_context',
            { contexts: sent },
            {
                cacheKey: this.getAvailableInContextsCacheKey(sent),
                // Texts that were downloaded need them.
                component: 'CoreFilter',
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                lifetime,
                splitRequest: { param: 'contexts', maxLength: 300 },
                shape: { filters: [{ filter: '', contextlevel: '', instanceid: 0 }] },
                standIn: () => this.findKnown(sent, site),
            },
        );

        return this.classify(contexts, filters, homeId);
    }

    getAvailableInContextsCacheKey(contexts: CoreFilterContext[]): string {
        return `${CONTEXTS_KEY}${contexts.map(getName).join()}`;
    }

    /** The time at which filters count as read that are looked up now: what stood in for an answer has to make way for it. */
    private getTime(site: CoreSite): number {
        const lifetime = site.getExpirationDelay(CoreSite.FREQUENCY_RARELY);

        return this.app.isOnline() && !site.isSilent() ? Date.now() : Date.now() - lifetime + STAND_IN_TIME;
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

    /** Finds what the site said of contexts before, whatever else it was asked then: a course has got another activity since. */
    private async findKnown(contexts: CoreFilterContext[], site: CoreSite): Promise<Answer | undefined> {
        const missing = new Set(contexts.map(getName));
        const known: CoreFilterRecord[] = [];
        await site.findStored<Answer, true>(CONTEXTS_KEY, '"filters"', ({ filters }, cacheKey) => {
            const asked = cacheKey.slice(CONTEXTS_KEY.length).split(',');
            const found = new Set(asked.filter((name) => missing.delete(name)));
            known.push(...filters.filter((filter) => found.has(getName(filter))));

            return missing.size ? undefined : true;
        });

        return missing.size < contexts.length ? { filters: known } : undefined;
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

    /** What this start of the app knows already: all of the contexts, or nothing. */
    getFromMemoryCache(contexts: CoreFilterContext[], site: CoreSite): CoreFilterClassifiedFilters | undefined {
        const remembered = this.contextsCache.get(site.getId());
        const oldest = this.app.isOnline() ? Date.now() - site.getExpirationDelay(CoreSite.FREQUENCY_RARELY) : 0;
        const classified: CoreFilterClassifiedFilters = {};

        for (const { contextlevel, instanceid } of contexts) {
            const entry = remembered?.get(getName({ contextlevel, instanceid }));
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
                remembered.set(getName({ contextlevel, instanceid }), { filters, time: this.getTime(site) });
            }
        }
    }
}

function getName({ contextlevel, instanceid }: { contextlevel: string; instanceid: number | string }): string {
    return `${contextlevel}:${instanceid}`;
}

function isSame(a: CoreFilterContext, b: CoreFilterContext): boolean {
    return a.contextlevel === b.contextlevel && a.instanceid === b.instanceid;
}
