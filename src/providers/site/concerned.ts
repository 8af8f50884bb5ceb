import { inject, Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

import { CoreEventsProvider } from '../events';
import { CoreSitesProvider } from '../sites';

/** What somebody has changed on a site by what they did. */
export interface CoreSiteChange {
    /** The course in which it happened; 0 if that is not known. */
    courseId: number;
    /** More that is old by it. The screens that show these answers see to themselves. */
    cacheKeys?: string[];
}

type FindCacheKeys = (courseId: number | '') => string[];

/**
 * Knows in which stored answers a change shows: whoever writes says only what it is about. A cache key that ends in ":" means all that
 * begin so.
 */
@Service()
export class CoreConcernedAnswersProvider {
    private readonly events = inject(CoreEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly ofCourses: FindCacheKeys[] = [];

    /** @param find Gives, for a course or for all of them, the keys of answers that tell how the user, or others, stand in it. */
    registerForCourses(find: FindCacheKeys): void {
        this.ofCourses.push(find);
    }

    getCacheKeys({ courseId, cacheKeys = [] }: CoreSiteChange): string[] {
        return [...new Set([...this.ofCourses.flatMap((find) => find(courseId || '')), ...cacheKeys])];
    }

    /** Makes them old, which deletes nothing, and has the screens that show them read them again. */
    async makeOld(change: CoreSiteChange, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.enterChanges([], (statements) => site.getDb().executeBatch([...statements]), this.getCacheKeys(change));
        this.announce(change, siteId);
    }

    /** Tells the screens, once the answers are old. */
    announce({ courseId, cacheKeys = [] }: CoreSiteChange, siteId: string): void {
        const shown = this.getCacheKeys({ courseId }).filter((key) => !cacheKeys.includes(key));
        this.events.trigger(CoreEventsProvider.ANSWERS_OUTDATED, { cacheKeys: shown }, siteId);
    }
}

export class CoreConcernedAnswers extends makeSingleton(CoreConcernedAnswersProvider) {}
