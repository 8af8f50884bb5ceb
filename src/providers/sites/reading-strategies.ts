import { AsyncVariable } from '@singletons/async-context';

import { CoreSiteReadPreSets, CoreSiteWSPreSets } from '../site';

import { CoreSitesReadingStrategy } from './records';

/** How old an answer of "seconds ago" may be, in milliseconds. */
export const JUST_READ_TIME = 30_000;

/** Set for work behind a screen that was opened a moment ago: what that has asked the site is as good as new for it. */
export const justOpened = new AsyncVariable<true>();

const preSets: Record<CoreSitesReadingStrategy, CoreSiteReadPreSets> = {
    [CoreSitesReadingStrategy.OnlyCache]: { omitExpires: true, forceOffline: true },
    [CoreSitesReadingStrategy.PreferCache]: { omitExpires: true },
    [CoreSitesReadingStrategy.OnlyNetwork]: { getFromCache: false, emergencyCache: false },
    [CoreSitesReadingStrategy.PreferNetwork]: { getFromCache: false },
    [CoreSitesReadingStrategy.Original]: {
        getFromCache: false,
        filter: false,
        rewriteurls: false,
        // What was stored to be shown must not come in its place.
        getCacheUsingCacheKey: false,
        getEmergencyCacheUsingCacheKey: false,
        standIn: undefined,
    },
    [CoreSitesReadingStrategy.JustRead]: { lifetime: JUST_READ_TIME, emergencyCache: false },
};

/** A copy each time: callers lay it over presets of their own. */
export function getReadingStrategyPreSets(strategy?: CoreSitesReadingStrategy): CoreSiteWSPreSets {
    if (strategy === undefined) {
        return {};
    }
    const { OnlyNetwork, PreferNetwork } = CoreSitesReadingStrategy;
    const isNew = !!justOpened.get() && [OnlyNetwork, PreferNetwork].includes(strategy);

    return { ...preSets[strategy], ...(isNew && { getFromCache: true, lifetime: JUST_READ_TIME }) };
}

/** For callers that are told whether only what the site says now will do, or whether a stored answer of any age will. */
export function getCachePreSets(ignoreCache = false, forceCache = false): CoreSiteWSPreSets {
    const { OnlyNetwork, PreferCache } = CoreSitesReadingStrategy;

    return getReadingStrategyPreSets(forceCache ? PreferCache : ignoreCache ? OnlyNetwork : undefined);
}
