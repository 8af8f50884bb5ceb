import { CoreSiteReadPreSets, CoreSiteWSPreSets } from '../site';

import { CoreSitesReadingStrategy } from './records';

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
    [CoreSitesReadingStrategy.JustRead]: { lifetime: 30_000, emergencyCache: false },
};

/** A copy each time: callers lay it over presets of their own. */
export function getReadingStrategyPreSets(strategy?: CoreSitesReadingStrategy): CoreSiteWSPreSets {
    return strategy === undefined ? {} : { ...preSets[strategy] };
}

/** For callers that are told whether only what the site says now will do, or whether a stored answer of any age will. */
export function getCachePreSets(ignoreCache = false, forceCache = false): CoreSiteWSPreSets {
    const { OnlyNetwork, PreferCache } = CoreSitesReadingStrategy;

    return getReadingStrategyPreSets(forceCache ? PreferCache : ignoreCache ? OnlyNetwork : undefined);
}
