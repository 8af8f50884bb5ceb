import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreEventsProvider } from '@providers/events';
import { isDeviceFull } from '@device/databases';
import { CorePackagePlayer } from '@providers/package-player/package-player';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreSyncResult } from '@providers/sync/base-sync';
import { CoreHeldWork, CoreHeldWorkPlace } from '@providers/sync/held-work';
import { CoreWaitingWork } from '@providers/sync/waiting-work';

import { isAsKnown, renumberAttempts } from '../classes/collisions';
import { getScosWithData, isAttemptIncomplete } from '../classes/contents';
import { readChanges } from '../classes/play-data';
import { AddonModScormAttemptSender, getAttemptKey } from './attempt-sender';
import type { AddonModScormAttemptData } from './records';
import { AddonModScormProvider } from './scorm';
import { AddonModScormOfflineAttemptRecord, AddonModScormOfflineProvider } from './scorm-offline';

export interface AddonModScormSyncResult extends CoreSyncResult {
    /** Whether an attempt that was sent is at its end. */
    attemptFinished: boolean;
}

/** Sends what was done in packages while the site could not be reached, or when the app ended. */
@Service()
export class AddonModScormSyncProvider extends CoreCourseActivitySyncBaseProvider<AddonModScormSyncResult> {
    static readonly AUTO_SYNCED = 'addon_mod_scorm_autom_synced';

    private readonly concerned = inject(CoreConcernedAnswersProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly held = inject(CoreHeldWork);
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly player = inject(CorePackagePlayer);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly sender = inject(AddonModScormAttemptSender);

    constructor() {
        super('AddonModScormSyncProvider', AddonModScormProvider.COMPONENT, 'scorm');
        inject(CoreWaitingWork).add(this);
    }

    /** What the site has refused stands in the list of attempts. */
    override async hasOfflineWork(scormId: number, siteId?: string): Promise<boolean> {
        const [attempts, tracks] = await Promise.all([
            this.offline.getAttempts(scormId, siteId),
            this.offline.tracks.getAll({ scormid: scormId, synced: 0 }, siteId),
        ]);

        return attempts.some(({ attempt, refusal }) => !refusal && tracks.some((track) => track.attempt === attempt));
    }

    /** The user waits for this, so what the site refused before is tried again. */
    override async syncActivity(
        scormId: number,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<AddonModScormSyncResult> {
        await this.logHelper.syncIfNeeded(this.itemComponent, scormId, siteId);
        const attempts = await this.offline.getAttempts(scormId, siteId);

        return attempts.length
            ? this.syncScorm(attempts, siteId, true)
            : { warnings: [], updated: false, attemptFinished: false };
    }

    override async syncWaiting(siteId: string): Promise<void> {
        const attempts = (await this.offline.getAllAttempts(siteId)).filter(({ refusal }) => !refusal);
        const sync = async (scormId: number, own: AddonModScormOfflineAttemptRecord[]): Promise<void> => {
            if (this.syncProvider.isBlocked(this.itemComponent, scormId, siteId)) {
                return;
            }
            const result = await this.syncScorm(own, siteId, false);
            if (result.updated) {
                const data = { activityId: String(scormId), scormId, ...result };
                this.events.trigger(AddonModScormSyncProvider.AUTO_SYNCED, data, siteId);
            }
        };
        const scorms = Map.groupBy(attempts, ({ scormid }) => scormid);
        await this.utils.allPromises([...scorms].map(([scormId, own]) => sync(scormId, own)));
        if (!this.appProvider.isOnline() && (await this.canSend(siteId))) {
            throw new CoreError(this.translate.instant('core.networkerrormsg'));
        }
    }

    override async canSend(siteId: string): Promise<boolean> {
        return (await this.findUnsent(siteId)).some(({ refusal }) => !refusal);
    }

    protected override async hasOtherWork(siteId: string): Promise<boolean> {
        return (await this.findUnsent(siteId)).length > 0;
    }

    private async findUnsent(siteId: string): Promise<AddonModScormOfflineAttemptRecord[]> {
        const [attempts, tracks] = await Promise.all([
            this.offline.getAllAttempts(siteId),
            this.offline.tracks.getAll({ synced: 0 }, siteId),
        ]);

        return attempts.filter(
            ({ scormid, attempt, played }) =>
                played || tracks.some((track) => track.scormid === scormid && track.attempt === attempt),
        );
    }

    /** Gives up an attempt that the site does not take. */
    async giveUp(scormId: number, attempt: number, siteId: string): Promise<void> {
        await this.offline.deleteAttempt(scormId, attempt, siteId);
        await this.held.release(this.getPlace(scormId, attempt), siteId);
    }

    private getPlace(scormId: number, attempt: number): CoreHeldWorkPlace {
        return { component: this.itemComponent, itemId: `${scormId}#${attempt}`, activityId: scormId };
    }

    /** @param withRefused Whether to try what the site has refused before. */
    private syncScorm(
        attempts: AddonModScormOfflineAttemptRecord[],
        siteId: string,
        withRefused: boolean,
    ): Promise<AddonModScormSyncResult> {
        const [{ scormid }] = attempts;

        return this.runSync(
            scormid,
            this.courseProvider.translateModuleName(this.modName),
            () => this.sendAttempts(attempts, siteId, withRefused),
            siteId,
        );
    }

    private async sendAttempts(
        listed: AddonModScormOfflineAttemptRecord[],
        siteId: string,
        withRefused: boolean,
    ): Promise<AddonModScormSyncResult> {
        const [{ scormid: scormId }] = listed;
        const result: AddonModScormSyncResult = { warnings: [], updated: false, attemptFinished: false };
        const played = Map.groupBy(
            listed.filter((row) => row.played),
            (row) => row.played,
        );
        await Promise.all([...played].map(([address, rows]) => this.collectLastWords(address, rows, siteId)));
        if (!this.appProvider.isOnline()) {
            return result;
        }
        await this.removeSent(scormId, siteId);
        const getDue = async () =>
            (await this.offline.getAttempts(scormId, siteId)).filter(
                ({ attempt, refusal }) =>
                    (withRefused || !refusal) && !this.sender.onSite.has(getAttemptKey(siteId, scormId, attempt)),
            );
        const label = this.courseProvider.translateModuleName(this.modName);
        const placeOf = ({ attempt }: AddonModScormOfflineAttemptRecord) => this.getPlace(scormId, attempt);
        const noteRefusal = async (error: unknown, rows: readonly AddonModScormOfflineAttemptRecord[]): Promise<void> => {
            if (!(await this.isRefusalOfWork(error, siteId))) {
                await Promise.all(rows.map((row) => this.held.hold(placeOf(row), label, error, siteId)));
                throw error;
            }
            const refusal = this.textUtils.getErrorMessageFromError(error) || this.translate.instant('core.unexpectederror');
            const name = await this.getActivityName(scormId, siteId);
            const warning = `${label} "${name}": ${this.translate.instant('addon.mod_scorm.attemptrefused', { $a: refusal })}`;
            for (const row of rows) {
                await this.offline.updateAttempt(row, { refusal }, siteId);
                if (row.refusal !== refusal) {
                    // Its own page may open no more.
                    await this.held.tell(placeOf(row), warning, siteId);
                }
            }
            result.warnings.push(refusal);
            result.updated = true;
        };
        try {
            await this.treatCollisions(scormId, siteId, result);
        } catch (error) {
            // It is closed by now, for example.
            await noteRefusal(error, await getDue());

            return result;
        }

        let isCopyOld = false;
        for (const row of await getDue()) {
            try {
                const wasSent = await this.send(scormId, row.attempt, siteId);
                // Until the app knows from the site what it now has, the attempt stays here too.
                const data = await this.scorms.refreshAttempt(scormId, row.attempt, siteId);
                result.attemptFinished ||= wasSent && (await this.isFinished(scormId, data, siteId));
                if (!row.played) {
                    this.sender.onSite.add(getAttemptKey(siteId, scormId, row.attempt));
                    await this.removeSent(scormId, siteId);
                }
                await this.held.release(placeOf(row), siteId);
                result.updated ||= wasSent;
                // The site may have got all of it while it was played.
                isCopyOld = true;
            } catch (error) {
                await noteRefusal(error, [row]);
            }
        }
        if (result.updated) {
            const change = await this.findChange(scormId, listed[0].courseid, siteId);
            await this.utils.ignoreErrors(this.concerned.makeOld(change, siteId));
        }
        if (isCopyOld || result.updated) {
            this.refreshDownload(scormId, siteId);
        }

        return result;
    }

    private async isFinished(scormId: number, data: AddonModScormAttemptData, siteId: string): Promise<boolean> {
        const scos = await this.scorms.getScos(scormId, { siteId }).catch(() => undefined);

        return !!scos && !isAttemptIncomplete(getScosWithData(scos, data));
    }

    /** Sending needs no room on the device. */
    private async send(scormId: number, attempt: number, siteId: string): Promise<boolean> {
        try {
            return await this.sender.send(scormId, attempt, siteId);
        } catch (error) {
            if (!isDeviceFull(error)) {
                throw error;
            }
            await this.sender.sendUnstored(scormId, attempt, [], siteId);

            return true;
        }
    }

    /** Removes attempts that the site has. A full device keeps them until there is room: to send them again could undo newer work. */
    private async removeSent(scormId: number, siteId: string): Promise<void> {
        for (const { attempt } of await this.offline.getAttempts(scormId, siteId)) {
            const key = getAttemptKey(siteId, scormId, attempt);
            if (this.sender.onSite.has(key)) {
                try {
                    await this.offline.deleteAttempt(scormId, attempt, siteId);
                    this.sender.onSite.delete(key);
                } catch (error) {
                    if (!isDeviceFull(error)) {
                        throw error;
                    }
                }
            }
        }
    }

    /** What a package said while its window closed reached only the player. */
    private async collectLastWords(
        address: string,
        rows: readonly AddonModScormOfflineAttemptRecord[],
        siteId: string,
    ): Promise<void> {
        const [{ scormid }] = rows;
        try {
            // As they were when it was played, also if the site has the activity no more.
            const readingStrategy = CoreSitesReadingStrategy.PreferCache;
            const scos = await this.scorms.getScos(scormid, { readingStrategy, siteId });
            await this.player.collectChanges(address, {
                name: 'scorm12',
                store: async (changes) => {
                    const { changed, tracks } = readChanges(changes, scos);
                    await this.offline.saveLastWords(scormid, tracks, changed, siteId);
                    this.sender.noteNewer(scormid, tracks, siteId);
                },
            });
            await Promise.all(rows.map((row) => this.offline.updateAttempt(row, { played: '' }, siteId)));
        } catch (error) {
            // The rest need not wait for that. The attempt stays, so that it is tried again.
            this.logger.warn('The last words of a package could not be collected.', error);
        }
    }

    /** Finds attempts whose numbers the site has given to others, played elsewhere meanwhile, and gives them new ones. */
    private async treatCollisions(scormId: number, siteId: string, result: CoreSyncResult): Promise<void> {
        const fresh = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const waiting = await this.offline.getAttempts(scormId, siteId);
        const lastOnline = await this.scorms.getAttemptCountOnline(scormId, fresh);
        const taken: number[] = [];
        for (const { attempt } of waiting.filter((row) => row.attempt <= lastOnline)) {
            if (this.sender.onSite.has(getAttemptKey(siteId, scormId, attempt))) {
                continue;
            }
            const tracks = await this.offline.getTracks(scormId, attempt, siteId);
            if (tracks.every(({ synced }) => synced)) {
                continue;
            }
            const data = await this.scorms.getScormUserDataOnline(scormId, attempt, fresh);
            if (isAsKnown(data, tracks, this.sender.getUnnoted(scormId, attempt, siteId))) {
                await this.offline.setAttemptSnapshot(scormId, attempt, data, siteId).catch((error) => {
                    if (!isDeviceFull(error)) {
                        throw error;
                    }
                });
            } else {
                taken.push(attempt);
            }
        }
        if (!taken.length) {
            return;
        }

        const last = waiting.at(-1)!.attempt;
        const [scos, data] = await Promise.all([
            this.scorms.getScos(scormId, { siteId }),
            this.scorms.getScormUserData(scormId, last, { siteId }),
        ]);
        const isLastOpen = isAttemptIncomplete(getScosWithData(scos, data));
        const numbers = renumberAttempts(waiting, taken, lastOnline, isLastOpen);
        await this.offline.changeAttemptNumbers(scormId, numbers, siteId);
        result.updated = true;
        for (const attempt of taken) {
            const warning = this.translate.instant('addon.mod_scorm.warningattemptmoved', {
                $a: { old: attempt, new: numbers.get(attempt) },
            });
            result.warnings.push(warning);
            await this.syncProvider.addNotice(
                { component: this.itemComponent, itemId: attempt, activityId: scormId, warning },
                siteId,
            );
        }
    }
}
