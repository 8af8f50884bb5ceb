import { inject, signal } from '@angular/core';

import { CoreLoggerProvider } from '@providers/logger';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { describeError } from '@providers/utils/secrets';

import { AddonModScormEnd, readChanges } from '../../classes/play-data';
import { MODEREVIEW } from '../../constants';
import { AddonModScormOpenAttempt } from '../../providers/attempt-opener';
import { AddonModScormAttemptSender } from '../../providers/attempt-sender';
import type { AddonModScormRecord } from '../../providers/records';
import { AddonModScormProvider } from '../../providers/scorm';
import { AddonModScormOfflineProvider, AddonModScormTrack } from '../../providers/scorm-offline';

/** How long after a failure to store the same is tried again, in milliseconds. */
const RETRY_TIME = 2000;

/** How long the way out waits for the site, in milliseconds. What it has not taken by then is sent later. */
const LEAVING_PATIENCE = 3000;

/** Keeps what a package reports while it plays: on the device first, and then on the site. */
export class AddonModScormPlayKeeper {
    /** Whether the site could not be reached. The rest is sent when the player is closed. */
    readonly isOffline = signal(false);
    /** Whether the device takes nothing more, so that work may be lost. */
    readonly isFull = signal(false);

    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonModScormPlayKeeper');
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly sender = inject(AddonModScormAttemptSender);
    private readonly waitingWork = inject(CoreWaitingWork);

    /** When the last change was made, by the count of the player. */
    changed = 0;

    private play?: { scorm: AddonModScormRecord; open: AddonModScormOpenAttempt };
    private sending?: Promise<void>;
    private isDue = false;
    private isLeaving = false;

    constructor(
        private readonly siteId: string,
        /** Called when something is stored, with the objects that ended. */
        private readonly onStored: (ends: readonly AddonModScormEnd[]) => void,
    ) {}

    begin(scorm: AddonModScormRecord, open: AddonModScormOpenAttempt): void {
        this.play = { scorm, open };
        this.isOffline.set(open.isOffline);
    }

    /** @param address Where the package lies that begins to play. */
    async notePlayed(address: string): Promise<void> {
        const { scorm, open } = this.play!;
        if (open.mode !== MODEREVIEW) {
            await this.offline.updateAttempt({ scormid: scorm.id, attempt: open.attempt }, { played: address }, this.siteId);
        }
    }

    /** Completes when the device has it. Until then the player keeps it too. */
    async store(changes: Record<string, unknown>): Promise<void> {
        const { scorm, open } = this.play!;
        const { tracks, ends, changed } = readChanges(changes);
        this.changed = Math.max(this.changed, changed);
        const isOwn = ({ attempt }: { attempt: number }) => attempt === open.attempt;
        const own = tracks.filter(isOwn);
        while (own.length && !(await this.tryToStore(scorm, open.attempt, own))) {
            if (this.isLeaving) {
                throw new Error('The device is full.');
            }
            await new Promise((resolve) => setTimeout(resolve, RETRY_TIME));
        }
        // What a closed window of another attempt has left comes with the first changes.
        const others = tracks.filter((track) => !isOwn(track));
        if (others.length) {
            await this.offline.saveLastWords(scorm.id, others, changed, this.siteId);
        }
        this.onStored(ends);
        this.send();
    }

    send(): void {
        this.isDue = true;
        if (!this.isOffline()) {
            this.sending ??= this.sendAll().finally(() => (this.sending = undefined));
        }
    }

    /** To be called once the package has ended. What the site does not take now is sent later. */
    async end(): Promise<void> {
        const { scorm, open } = this.play ?? {};
        this.isLeaving = true;
        await Promise.race([this.sending, new Promise((resolve) => setTimeout(resolve, LEAVING_PATIENCE))]);
        this.isOffline.set(true);
        if (scorm && open && open.mode !== MODEREVIEW && !this.isFull()) {
            const row = { scormid: scorm.id, attempt: open.attempt };
            await this.offline.updateAttempt(row, { played: '' }, this.siteId).catch(() => undefined);
        }
    }

    /** Completes when nothing is on its way any more, and sees to it that the rest is sent. */
    async leave(): Promise<void> {
        await this.sending;
        this.waitingWork.sendLater(this.siteId);
    }

    private async tryToStore(scorm: AddonModScormRecord, attempt: number, tracks: AddonModScormTrack[]): Promise<boolean> {
        try {
            await this.offline.saveTracks(scorm, attempt, tracks, this.siteId, this.changed);
            this.isFull.set(false);

            return true;
        } catch (error) {
            this.logger.error('What a package has reported cannot be stored.', describeError(error));
            this.isFull.set(true);

            return false;
        }
    }

    private async sendAll(): Promise<void> {
        const { scorm, open } = this.play!;
        try {
            while (this.isDue && !this.isOffline()) {
                this.isDue = false;
                const wasSent = await this.sender.send(scorm.id, open.attempt, this.siteId);
                if (wasSent && !this.isDue && !this.isLeaving) {
                    // Sites may make something else of it. Whether others have changed the attempt shows later in what the site has now.
                    const data = await this.scorms.refreshAttempt(scorm.id, open.attempt, this.siteId);
                    await this.offline.setAttemptSnapshot(scorm.id, open.attempt, data, this.siteId);
                }
            }
        } catch (error) {
            this.logger.warn('The site does not take what a package has reported.', describeError(error));
            this.isOffline.set(true);
        }
    }
}
