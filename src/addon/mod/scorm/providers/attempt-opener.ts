import { inject, Service } from '@angular/core';

import { CoreAppProvider } from '@providers/app';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { getScosWithData, isAttemptIncomplete } from '../classes/contents';
import { AddonModScormPlay, determineAttemptAndMode, getLastBeforeMax } from '../classes/grades';
import { AddonModScormMode, MODEREVIEW } from '../constants';
import type { AddonModScormAttempt, AddonModScormAttemptCountResult, AddonModScormRecord } from './records';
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
}

/** Finds the attempt that a user goes on with, and gets it ready to be played. */
@Service()
export class AddonModScormAttemptOpener {
    private readonly app = inject(CoreAppProvider);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** The attempt that is shown and goes on: the last of the site if something is left to do in it, or the last of all. */
    async determineAttemptToContinue(
        scorm: AddonModScormRecord,
        attempts: AddonModScormAttemptCountResult,
        siteId: string,
    ): Promise<AddonModScormAttempt & { isIncomplete: boolean }> {
        const online = attempts.online.at(-1);
        if (online && (await this.isIncomplete(scorm, online, siteId))) {
            return { number: online, offline: attempts.offline.includes(online), isIncomplete: true };
        }
        const last = getLastBeforeMax(scorm, attempts);

        return { ...last, isIncomplete: last.number > 0 && (await this.isIncomplete(scorm, last.number, siteId)) };
    }

    /**
     * Decides which attempt is played, and how, and takes it into the store, from which it plays.
     *
     * @param wantsNew Whether the user asked for a new one.
     */
    async open(
        scorm: AddonModScormRecord,
        wanted: AddonModScormMode,
        wantsNew: boolean,
        siteId: string,
    ): Promise<AddonModScormOpenAttempt> {
        const options = { cmId: scorm.coursemodule, siteId };
        const site = await this.sites.getSite(siteId);
        const counting = this.scorms.getAttemptCount(scorm.id, {
            ...options,
            readingStrategy: CoreSitesReadingStrategy.PreferNetwork,
        });
        const isSilent = await site.outlasts(counting);
        const attempts = await (isSilent ? this.scorms.getAttemptCount(scorm.id, options) : counting);
        const { number, isIncomplete } = await this.determineAttemptToContinue(scorm, attempts, siteId);
        const { mode, attempt } = determineAttemptAndMode(scorm, wanted, number, wantsNew, isIncomplete);
        const isNew = attempt > number;
        const lastAttempt = Math.max(attempt, attempts.lastAttempt.number);
        const hasLastWords = (await this.offline.getAttempts(scorm.id, siteId)).some(({ played }) => played);
        if (mode === MODEREVIEW) {
            return { mode, attempt, lastAttempt, isNew: false, isOffline: false, hasLastWords };
        }

        const isStored = attempts.offline.includes(attempt);
        let isOffline = isStored || isSilent || !this.app.isOnline();
        if (!isStored) {
            const data = await this.scorms
                .getScormUserDataOnline(scorm.id, attempt, {
                    ...options,
                    readingStrategy: isOffline ? CoreSitesReadingStrategy.OnlyCache : CoreSitesReadingStrategy.OnlyNetwork,
                })
                .catch((error) => {
                    if (this.utils.isWebServiceError(error)) {
                        throw error;
                    }
                    isOffline = true;

                    // What the site said before is what the attempt goes on from.
                    return isNew ? {} : this.scorms.getScormUserDataOnline(scorm.id, attempt, options);
                });
            await this.offline.createNewAttempt(scorm, attempt, data, siteId);
        }

        return { mode, attempt, lastAttempt, isNew, isOffline, hasLastWords };
    }

    /** Notes when an attempt began, which is how the site learns of it. */
    async setStartTime(scorm: AddonModScormRecord, attempt: number, scoid: number, siteId: string): Promise<void> {
        const track = { scoid, element: 'x.start.time', value: String(this.time.timestamp()) };
        await this.offline.saveTracks(scorm, attempt, [track], siteId);
    }

    private async isIncomplete({ id, coursemodule }: AddonModScormRecord, attempt: number, siteId: string): Promise<boolean> {
        const options = { cmId: coursemodule, siteId };
        const [scos, data] = await Promise.all([
            this.scorms.getScos(id, options),
            this.scorms.getScormUserData(id, attempt, options),
        ]);

        return isAttemptIncomplete(getScosWithData(scos, data));
    }
}
