/*
 * Hands calls on to the other providers and to the functions for contents and grades, and keeps no
 * state of its own. Two methods write, both through the offline store: one copies what the site
 * has of an attempt, the other starts an empty one. The rest only look things up, mostly in a
 * table of contents that the caller brings along.
 */
import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModScormTocEntry, getFirstSco, getScoAround } from '../classes/contents';
import { getLastBeforeMax } from '../classes/grades';
import { AddonModScormMode, MODENORMAL } from '../constants';
import type {
    AddonModScormAttempt,
    AddonModScormAttemptCountResult,
    AddonModScormAttemptData,
    AddonModScormRecord,
} from './records';
import { AddonModScormProvider } from './scorm';
import { AddonModScormProviderForScripts } from './scorm-for-scripts';
import { AddonModScormOfflineProvider } from './scorm-offline';

/** What scripts of sites find in `AddonModScormHelperProvider` besides its own operations. */
@Service()
export class AddonModScormHelperProviderForScripts {
    private readonly contents = inject(AddonModScormProviderForScripts);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Takes an attempt into the store, so that it goes on without the site. */
    async convertAttemptToOffline(
        scorm: AddonModScormRecord,
        attempt: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        const options = { cmId: scorm.coursemodule, siteId };
        // Read before anything is written, so a failed request leaves no attempt behind in the
        // store.
        const data = await this.scorms.getScormUserDataOnline(scorm.id, attempt, options);
        // The values go in as already synced, so nothing waits to be sent until the package
        // reports a change. If the attempt has a row already, the call changes nothing.
        await this.offline.createNewAttempt(scorm, attempt, data, siteId);
    }

    /**
     * The third argument is ignored, but keeps its place so that `siteId` stays the fourth. With
     * no data given, only the row of the attempt is made, without tracks.
     */
    createOfflineAttempt(
        scorm: AddonModScormRecord,
        newAttempt: number,
        _lastOnline?: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<void> {
        return this.offline.createNewAttempt(scorm, newAttempt, {}, siteId);
    }

    getLastBeforeMax(scorm: AddonModScormRecord, attempts: AddonModScormAttemptCountResult): AddonModScormAttempt {
        return getLastBeforeMax(scorm, attempts);
    }

    async getFirstSco(
        scormId: number,
        attempt: number,
        {
            toc,
            organization,
            mode = MODENORMAL,
            ...options
        }: CoreActivityWSOptions & { toc?: AddonModScormTocEntry[]; organization?: string; mode?: AddonModScormMode } = {},
    ): Promise<AddonModScormTocEntry | undefined> {
        // An empty table counts as none and is fetched too. `organization` matters only then; a
        // table that was passed in is used as it is.
        const entries = toc?.length ? toc : await this.contents.getScosWithData(scormId, attempt, { organization, ...options });

        // If no entry suits the mode, the first of the table is taken; the result is undefined
        // only if the table is empty.
        return getFirstSco(entries, mode) ?? entries[0];
    }

    getScoFromToc(toc: readonly AddonModScormTocEntry[], scoId: number): AddonModScormTocEntry | undefined {
        return toc.find(({ id }) => id === scoId);
    }

    getNextScoFromToc(toc: readonly AddonModScormTocEntry[], scoId: number): AddonModScormTocEntry | undefined {
        return getScoAround(toc, scoId, 1);
    }

    getPreviousScoFromToc(toc: readonly AddonModScormTocEntry[], scoId: number): AddonModScormTocEntry | undefined {
        return getScoAround(toc, scoId, -1);
    }

    searchOnlineAttemptUserData(
        scormId: number,
        attempt: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModScormAttemptData> {
        return this.scorms.searchOnlineAttemptUserData(scormId, attempt, options);
    }
}
