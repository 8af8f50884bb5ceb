import { inject, Service } from '@angular/core';

import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModScormProvider } from './scorm';
import { AddonModScormOfflineProvider } from './scorm-offline';

/** Sends what waits of an attempt, while it is played and later. */
@Service()
export class AddonModScormAttemptSender {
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

    private async sendSco(scormId: number, attempt: number, scoId: number, siteId: string): Promise<void> {
        const tracks = await this.offline.noteSending(scormId, attempt, scoId, siteId);
        try {
            await this.scorms.saveTracksOnline(scoId, attempt, tracks, siteId);
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                await this.offline.noteSent(scormId, attempt, scoId, false, siteId);
            }
            throw error;
        }
        await this.offline.noteSent(scormId, attempt, scoId, true, siteId);
    }
}
