/*
 * Works out the filters for a text in a given context, and can format the text with them right
 * away. A request first settles whether the site can be asked and whether filtering is worthwhile,
 * noting the result in the caller's options record. It then fetches the filters for the single
 * context or, where possible, for a family of related contexts in one call. Family answers are
 * remembered by site until they grow too old or an event drops them. Courses, modules and blocks
 * each have their own way to list a family.
 */
import { inject, Service } from '@angular/core';

import { CoreSite } from '@providers/site';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';
import { injectLazy } from '@singletons/lazy-service';

import { CoreFilterDelegate } from './delegate';
import { CoreFilterProvider } from './filter';
import { CoreFilterClassifiedFilters, CoreFilterContext, CoreFilterRecord, CoreFilterTextOptions } from './records';

/** What the site answered for a family of contexts. */
interface FamilyEntry {
    /**
     * Filters by context level, then by instance id.
     */
    contexts: CoreFilterClassifiedFilters;
    /**
     * When the answer arrived, in milliseconds. Age is counted from here, not from the last use.
     */
    time: number;
}

/** Decides which filters a text of a context goes through. */
@Service()
export class CoreFilterHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly filterProvider = inject(CoreFilterProvider);
    private readonly filterDelegate = inject(CoreFilterDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFilterHelperProvider');
    // Texts are shown long before a course is.
    private readonly course = injectLazy(() => import('@core/course/providers/course').then((m) => m.CoreCourseProvider));
    private readonly courses = injectLazy(() => import('@core/courses/providers/courses').then((m) => m.CoreCoursesProvider));

    /** By site, and by course and context level: a screen shows many texts of one family. */
    private readonly moduleContextsCache = new Map<string, Map<string, FamilyEntry>>();

    /**
     * Either event drops all families of its site at once, and other sites keep theirs. Without
     * this, remembered filters would outlive the stored answers that they came from.
     */
    constructor() {
        inject(CoreEventsProvider).onMultiple(
            [CoreEventsProvider.WS_CACHE_INVALIDATED, CoreEventsProvider.SITE_STORAGE_DELETED],
            ({ siteId }) => this.moduleContextsCache.delete(siteId),
        );
    }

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
        // Changes the caller's own record. The flag starts as false so that an early return, or a
        // failure before it is switched on, leaves the text unfiltered.
        Object.assign(options, { contextLevel, instanceId, filter: false });

        try {
            const site = await this.sites.getSite(siteId);
            if (!(await this.filterProvider.canGetFilters(site.getId()))) {
                options.filter = true;

                return this.filterDelegate.getEnabledFilters(contextLevel, instanceId);
            }

            // The check below asks for the filters of the system context. For the whole site that
            // would only be a detour, so these contexts go straight on.
            const isWholeSite = contextLevel === 'system' || (contextLevel === 'course' && instanceId === site.getSiteHomeId());
            if (!isWholeSite && !(await this.siteHasFiltersToTreat(options, site.getId()))) {
                return [];
            }
            options.filter = true;

            // The await matters: without it, a rejected promise would leave the method past the
            // catch.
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

        // Must run after getFilters, which has by now filled in the options that are read here.
        return { text: await this.filterProvider.formatText(text, options, filters, siteId), filters };
    }

    /** Whether any filter of the site does something in the app. */
    async siteHasFiltersToTreat(options?: CoreFilterTextOptions, siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);
        // The filters of the system context, instance 0, stand for the whole site.
        const filters = await this.filterProvider.getAvailableInContext('system', 0, site.getId());

        return this.filterDelegate.shouldBeApplied(filters, options ?? {}, site);
    }

    /** All modules of a course that the user can see. */
    async getCourseModulesContexts(courseId: number, siteId?: string): Promise<CoreFilterContext[]> {
        const sections = await (await this.course()).getSections(courseId, false, true, undefined, siteId);

        // A section without a list of modules adds nothing.
        return sections
            .flatMap(({ modules }) => modules ?? [])
            .filter(({ uservisible }) => uservisible)
            .map(({ id }) => ({ contextlevel: 'module', instanceid: id }));
    }

    /** All courses of the user if this is one of them. */
    async getCourseContexts(courseId: number, siteId?: string): Promise<CoreFilterContext[]> {
        const ids = await (await this.courses()).getCourseIdsIfEnrolled(Number(courseId), siteId);

        return ids.map((id) => ({ contextlevel: 'course', instanceid: id }));
    }

    async getBlocksContexts(courseId: number, siteId?: string): Promise<CoreFilterContext[]> {
        const blocks = await (await this.course()).getCourseBlocks(courseId, siteId);

        return blocks.map(({ instanceid }) => ({ contextlevel: 'block', instanceid }));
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
        let getFamily: (() => Promise<CoreFilterContext[]>) | undefined;
        if (contextLevel === 'course') {
            getFamily = () => this.getCourseContexts(instanceId, siteId);
        } else if (contextLevel === 'module' && courseId) {
            // Modules and blocks need the course id from the options to find their family. Without
            // it, the single context is asked for.
            getFamily = () => this.getCourseModulesContexts(courseId, siteId);
        } else if (contextLevel === 'block' && courseId && (await this.course()).canGetCourseBlocks(site)) {
            getFamily = () => this.getBlocksContexts(courseId, siteId);
        }

        return getFamily
            ? this.getCacheableFilters(contextLevel, instanceId, getFamily, options, site)
            : this.filterProvider.getAvailableInContext(contextLevel, instanceId, siteId);
    }

    private async getCacheableFilters(
        contextLevel: string,
        instanceId: number,
        getFamily: () => Promise<CoreFilterContext[]>,
        { courseId }: CoreFilterTextOptions,
        site: CoreSite,
    ): Promise<CoreFilterRecord[]> {
        const siteId = site.getId();
        // The instance is left out, so that siblings share an entry: modules 12 and 13 of course 5
        // both look under "5:module".
        const key = `${courseId}:${contextLevel}`;
        const entry = this.moduleContextsCache.get(siteId)?.get(key);
        // Offline the bound is 0, so an entry of whatever age will do. Online, with a delay of
        // 1000 and the clock at 5000, an entry from 4000 still counts and one from 3999 does not.
        const oldest = this.app.isOnline() ? Date.now() - site.getExpirationDelay(CoreSite.FREQUENCY_RARELY) : 0;
        const remembered = entry && entry.time >= oldest ? entry.contexts[contextLevel]?.[instanceId] : undefined;
        // An empty list is truthy, so a context known to have no filters is answered from memory
        // too. One that the entry does not hold is undefined and leads to a new request.
        if (remembered) {
            return remembered;
        }

        const contexts = await this.filterProvider.getAvailableInContexts(await getFamily(), siteId);
        // Looked up again after the waiting, since an event may have dropped the site's map
        // meanwhile. A failed request never gets here, so the earlier entry stays as it was.
        const families = this.moduleContextsCache.get(siteId) ?? new Map<string, FamilyEntry>();
        this.moduleContextsCache.set(siteId, families.set(key, { contexts, time: Date.now() }));

        // A context that the family's answer does not cover counts as having no filters.
        return contexts[contextLevel]?.[instanceId] ?? [];
    }
}

export class CoreFilterHelper extends makeSingleton(CoreFilterHelperProvider) {}
