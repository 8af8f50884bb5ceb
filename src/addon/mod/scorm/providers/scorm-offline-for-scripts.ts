/*
 * Fits calls with other argument lists to the offline store, and turns values of any type into the
 * strings that its tracks hold. Writing ends in `saveTracks` of the store, which decides for each
 * value whether it still has to be sent. Reading takes rows from the store, except for user data,
 * which comes from `AddonModScormProvider`.
 */
import { inject, Service } from '@angular/core';

import type { AddonModScormAttemptData, AddonModScormDataEntry, AddonModScormRecord } from './records';
import { AddonModScormProvider, formatInteractions } from './scorm';
import {
    AddonModScormOfflineAttemptRecord,
    AddonModScormOfflineProvider,
    AddonModScormTrackRecord,
    isReported,
} from './scorm-offline';

/** What scripts of sites find in `AddonModScormOfflineProvider` besides its own operations, or in another form. */
@Service()
export class AddonModScormOfflineProviderForScripts {
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly scorms = inject(AddonModScormProvider);

    /** @param snapshot What the site has of the attempt; nothing if it is new. */
    async createNewAttempt(
        scorm: AddonModScormRecord,
        attempt: number,
        userData: AddonModScormAttemptData,
        snapshot?: AddonModScormAttemptData,
        siteId?: string,
    ): Promise<void> {
        // The snapshot must be in first, because `saveTracks` compares with it. If the site has a
        // score of 40 and `userData` says 40, the track stays synced; with 55 it becomes unsynced
        // and waits. An element that the snapshot lacks waits as well.
        await this.offline.createNewAttempt(scorm, attempt, snapshot, siteId);
        const tracks = Object.values(userData).flatMap(({ scoid, userdata }) =>
            Object.entries(userdata)
                .filter(([element]) => isReported(element))
                .map(([element, value]) => ({ scoid, element, value: String(value ?? '') })),
        );
        await this.offline.saveTracks(scorm, attempt, tracks, siteId);
    }

    getAttempt(scormid: number, attempt: number, siteId?: string): Promise<AddonModScormOfflineAttemptRecord> {
        return this.offline.attempts.get({ scormid, attempt }, siteId);
    }

    async getAttemptCreationTime(scormId: number, attempt: number, siteId?: string): Promise<number> {
        return (await this.getAttempt(scormId, attempt, siteId)).timecreated;
    }

    async getScormStoredData(
        scormId: number,
        attempt: number,
        excludeSynced?: boolean,
        excludeNotSynced?: boolean,
        siteId?: string,
    ): Promise<AddonModScormTrackRecord[]> {
        const tracks = await this.offline.getTracks(scormId, attempt, siteId);

        // Each flag drops one kind: without flags all tracks come back, with both none.
        return tracks.filter(({ synced }) => (synced ? !excludeSynced : !excludeNotSynced));
    }

    /**
     * The list of objects is not used; it only holds the place before `siteId`.
     */
    getScormUserData(scormId: number, attempt: number, _scos?: unknown, siteId?: string): Promise<AddonModScormAttemptData> {
        return this.scorms.getScormUserData(scormId, attempt, { siteId });
    }

    formatInteractions(scoUserData: Record<string, string>): Record<string, string> {
        return formatInteractions(scoUserData);
    }

    saveTracks(
        scorm: AddonModScormRecord,
        scoId: number,
        attempt: number,
        tracks: readonly AddonModScormDataEntry[],
        _userData?: unknown,
        siteId?: string,
    ): Promise<void> {
        // All tracks belong to the one object given, so its id is added to each. Null and
        // undefined become empty strings.
        const own = tracks.map(({ element, value }) => ({ scoid: scoId, element, value: String(value ?? '') }));

        return this.offline.saveTracks(scorm, attempt, own, siteId);
    }
}
