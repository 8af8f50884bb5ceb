import { inject, Service } from '@angular/core';

import { CoreEventsProvider } from '@providers/events';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { AddonModScormDataEntry } from './records';
import { AddonModScormProvider } from './scorm';
import { AddonModScormOfflineProvider, AddonModScormTrack } from './scorm-offline';

/** Tells an attempt from those of all accounts. */
export const getAttemptKey = (siteId: string, scormId: number, attempt: number): string => `${siteId}/${scormId}/${attempt}`;

/** Sends what waits of an attempt, while it is played and later. */
@Service()
export class AddonModScormAttemptSender {
    /** Attempts of which a full device keeps something old, though the site has all: by `getAttemptKey`. */
    readonly onSite = new Set<string>();
    /** What a full device has sent without taking note of it: by attempt, as above, then by object and element. */
    private readonly unnoted = new Map<string, Map<string, string>>();

    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * Gives whether there was anything to send. What one object has reported does not wait for the others; if any could not be sent, this
     * fails in the end.
     */
    async send(scormId: number, attempt: number, siteId: string): Promise<boolean> {
        const scos = await this.offline.getWaitingScos(scormId, attempt, siteId);
        const results = await Promise.allSettled(scos.map((scoId) => this.sendSco(scormId, attempt, scoId, siteId)));
        const failures = results.flatMap((result) => (result.status === 'rejected' ? [result.reason as unknown] : []));
        if (failures.length) {
            // What has to be sent again is no reason to trouble anybody; what was refused is.
            throw failures.find((error) => this.utils.isWebServiceError(error)) ?? failures[0];
        }

        return scos.length > 0;
    }

    /** Sends what a full device does not take, with all that waits besides. Nobody takes note of it here, so the next time it goes again. */
    async sendUnstored(scormId: number, attempt: number, tracks: readonly AddonModScormTrack[], siteId: string): Promise<void> {
        const waiting = (await this.offline.getTracks(scormId, attempt, siteId)).filter(({ synced }) => !synced);
        const newest = new Map([...waiting, ...tracks].map((track) => [`${track.scoid}/${track.element}`, track]));
        await Promise.all(
            [...Map.groupBy(newest.values(), ({ scoid }) => scoid)].map(([scoId, own]) => {
                const values = own.map(({ element, value }) => ({ element, value }));

                return this.save(scormId, scoId, attempt, values, siteId);
            }),
        );
        const key = getAttemptKey(siteId, scormId, attempt);
        const sent = [...newest].map(([name, { value }]): [string, string] => [name, value]);
        this.unnoted.set(key, new Map([...(this.unnoted.get(key) ?? []), ...sent]));
    }

    /** To be called when the device has taken something that the site may not have yet. */
    noteNewer(scormId: number, attempts: readonly { attempt: number }[], siteId: string): void {
        attempts.forEach(({ attempt }) => this.onSite.delete(getAttemptKey(siteId, scormId, attempt)));
    }

    getUnnoted(scormId: number, attempt: number, siteId: string): ReadonlyMap<string, string> | undefined {
        return this.unnoted.get(getAttemptKey(siteId, scormId, attempt));
    }

    private async sendSco(scormId: number, attempt: number, scoId: number, siteId: string): Promise<void> {
        const tracks = await this.offline.noteSending(scormId, attempt, scoId, siteId);
        try {
            await this.save(scormId, scoId, attempt, tracks, siteId);
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                await this.offline.noteSent(scormId, attempt, scoId, false, siteId);
            }
            throw error;
        }
        await this.offline.noteSent(scormId, attempt, scoId, true, siteId);
    }

    private async save(
        scormId: number,
        scoId: number,
        attempt: number,
        tracks: readonly AddonModScormDataEntry[],
        siteId: string,
    ): Promise<void> {
        await this.scorms.saveTracksOnline(scoId, attempt, tracks, siteId);
        this.events.trigger(AddonModScormProvider.DATA_SENT_EVENT, { scormId, scoId, attempt }, siteId);
    }
}
