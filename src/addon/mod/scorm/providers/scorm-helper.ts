import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { getScosWithData, isAttemptIncomplete } from '../classes/contents';
import { AddonModScormPlay, determineAttemptAndMode, getLastBeforeMax } from '../classes/grades';
import { AddonModScormMode, MODENORMAL, SCORM_FORCEATTEMPT_ALWAYS } from '../constants';
import { AddonModScormAttemptSender, getAttemptKey } from './attempt-sender';
import type {
    AddonModScormAttempt,
    AddonModScormAttemptCountResult,
    AddonModScormAttemptData,
    AddonModScormRecord,
} from './records';
import { AddonModScormProvider } from './scorm';
import { AddonModScormOfflineProvider } from './scorm-offline';

/** How a package plays now. */
export interface AddonModScormOpenAttempt extends AddonModScormPlay {
    isNew: boolean;
    lastAttempt: number;
    /** Whether the player may still hold something, also of another attempt, that could not be fetched. */
    hasLastWords: boolean;
    /** Whether what is done waits until the player is closed, since the site could not be asked for the attempt. */
    isOffline: boolean;
    /** What the site has of it, as long as it is not in the store: it has not begun, or the device has no room for it. */
    unstored?: AddonModScormAttemptData;
}

/** Finds the attempt that a user goes on with, and gets it ready to be played. */
@Service()
export class AddonModScormHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly sender = inject(AddonModScormAttemptSender);
    private readonly sites = inject(CoreSitesProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /**
     * The attempt that is shown and goes on: the last of the site if something is left to do in it, or the last of all.
     *
     * @param readingStrategy How what is known of the attempts is read.
     */
    async determineAttemptToContinue(
        scorm: AddonModScormRecord,
        attempts: AddonModScormAttemptCountResult,
        siteId: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonModScormAttempt & { isIncomplete: boolean }> {
        const online = attempts.online.at(-1);
        const last = getLastBeforeMax(scorm, attempts);
        const isIncomplete = (number: number) => this.isIncomplete(scorm, number, siteId, readingStrategy);
        // Where each opening begins a new one, nobody goes on with it.
        const goesOn = Number(scorm.forcenewattempt) !== SCORM_FORCEATTEMPT_ALWAYS;
        if (online && goesOn) {
            const isLeft = await isIncomplete(online);
            if (isLeft || last.number === online) {
                return { number: online, offline: attempts.offline.includes(online), isIncomplete: isLeft };
            }
        }

        return { ...last, isIncomplete: last.number > 0 && (await isIncomplete(last.number)) };
    }

    /**
     * Decides which attempt is played, and how. By this none begins: see `begin`.
     *
     * @param wantsNew Whether the user asked for a new one.
     */
    async choose(
        scorm: AddonModScormRecord,
        wanted: AddonModScormMode,
        wantsNew: boolean,
        siteId: string,
    ): Promise<AddonModScormOpenAttempt> {
        const options = { cmId: scorm.coursemodule, siteId };
        const site = await this.sites.getSite(siteId);
        const { PreferNetwork } = CoreSitesReadingStrategy;
        const counting = this.scorms.getAttemptCount(scorm.id, { ...options, readingStrategy: PreferNetwork });
        const isSilent = await site.outlasts(counting);
        const attempts = await (isSilent ? this.scorms.getAttemptCount(scorm.id, options) : counting);
        // It may have been finished on another device a moment ago. Gone on with, it could lose its score.
        const readingStrategy = isSilent ? undefined : PreferNetwork;
        const { number, isIncomplete } = await this.determineAttemptToContinue(scorm, attempts, siteId, readingStrategy);
        const { mode, attempt } = determineAttemptAndMode(scorm, wanted, number, wantsNew, isIncomplete);
        const hasLastWords = (await this.offline.getAttempts(scorm.id, siteId)).some(({ played }) => played);
        if (mode !== MODENORMAL) {
            // Nothing of it is kept, so a preview begins no attempt.
            const lastAttempt = attempts.lastAttempt.number;

            return { mode, attempt: number, lastAttempt, isNew: false, isOffline: false, hasLastWords };
        }
        const isNew = attempt > number;
        const lastAttempt = Math.max(attempt, attempts.lastAttempt.number);

        const isStored = attempts.offline.includes(attempt);
        let unstored: AddonModScormAttemptData | undefined;
        let isOffline =
            (isStored && !this.sender.onSite.has(getAttemptKey(siteId, scorm.id, attempt))) || isSilent || !this.app.isOnline();
        if (!isStored) {
            // What is stored under the number of a new one is of an attempt that was deleted.
            const read = async (): Promise<AddonModScormAttemptData> =>
                isNew && isOffline
                    ? {}
                    : this.scorms.getScormUserDataOnline(scorm.id, attempt, {
                          ...options,
                          readingStrategy: isOffline ? CoreSitesReadingStrategy.OnlyCache : CoreSitesReadingStrategy.OnlyNetwork,
                      });
            unstored = await read().catch((error) => {
                if (this.utils.isWebServiceError(error)) {
                    throw error;
                }
                isOffline = true;

                // What the site said before is what the attempt goes on from.
                return isNew ? {} : this.scorms.getScormUserDataOnline(scorm.id, attempt, options);
            });
        }

        return { mode, attempt, lastAttempt, isNew, isOffline, hasLastWords, unstored };
    }

    /** Takes an attempt into the store, from which it plays. */
    async begin(scorm: AddonModScormRecord, chosen: AddonModScormOpenAttempt, siteId: string): Promise<AddonModScormOpenAttempt> {
        const { attempt, isOffline, unstored } = chosen;
        try {
            await (unstored && this.offline.createNewAttempt(scorm, attempt, unstored, siteId));

            return { ...chosen, unstored: undefined };
        } catch (error) {
            if (isOffline) {
                throw error;
            }

            // What goes straight to the site needs no room here.
            return chosen;
        }
    }

    private async isIncomplete(
        { id, coursemodule }: AddonModScormRecord,
        attempt: number,
        siteId: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<boolean> {
        const options = { cmId: coursemodule, siteId };
        const [scos, data] = await Promise.all([
            this.scorms.getScos(id, options),
            this.scorms.getScormUserData(id, attempt, { ...options, readingStrategy }),
        ]);

        return isAttemptIncomplete(getScosWithData(scos, data));
    }
}
