import { computed, inject, signal } from '@angular/core';

import { DatabaseError } from '@device/databases';
import { CoreEventsProvider } from '@providers/events';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { describeError } from '@providers/utils/secrets';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModScormEnd, readChanges } from '../../classes/play-data';
import { MODEBROWSE, MODENORMAL } from '../../constants';
import { AddonModScormOpenAttempt } from '../../providers/scorm-helper';
import { AddonModScormAttemptSender, getAttemptKey } from '../../providers/attempt-sender';
import type { AddonModScormAttemptData, AddonModScormRecord, AddonModScormScoRecord } from '../../providers/records';
import { AddonModScormProvider, enterReported } from '../../providers/scorm';
import { AddonModScormOfflineProvider, AddonModScormTrack } from '../../providers/scorm-offline';

/** How long after a failure to store the same is tried again, in milliseconds. */
const RETRY_TIME = 2000;

/** How long the way out, or to another object, waits for the site, in milliseconds. What it has not taken by then is sent later. */
const LEAVING_PATIENCE = 3000;

const wait = (time: number) => new Promise<void>((resolve) => setTimeout(resolve, time));

/** Keeps what a package reports while it plays: on the device first, and then on the site. */
export class AddonModScormPlayKeeper {
    /** Whether the site could not be reached, or refused. The rest is sent when the player is closed. */
    readonly isOffline = signal(false);
    /** What the site said when it refused; empty as long as it did not. */
    readonly refusal = signal('');
    /** Whether neither the device nor the site has all, so that work may be lost. */
    readonly isAtRisk = computed(() => this.isFull() && this.isOffline());

    private readonly events = inject(CoreEventsProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonModScormPlayKeeper');
    private readonly offline = inject(AddonModScormOfflineProvider);
    private readonly scorms = inject(AddonModScormProvider);
    private readonly sender = inject(AddonModScormAttemptSender);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly waitingWork = inject(CoreWaitingWork);

    /** All objects of the package. */
    scos: readonly AddonModScormScoRecord[] = [];
    /** When the last change was made, by the count of the player. */
    changed = 0;
    /** Whether the device has no room for what is reported. */
    private readonly isFull = signal(false);
    /** What it has no room for, by object and element. The package plays on with it, and it goes straight to the site. */
    private readonly unstored = new Map<string, AddonModScormTrack>();

    /** What objects came to in a preview: others may wait for them. It is neither stored nor sent. */
    readonly browsed: AddonModScormTrack[] = [];

    private play?: { scorm: AddonModScormRecord; open: AddonModScormOpenAttempt };
    private played = '';
    private sending?: Promise<void>;
    private retry?: ReturnType<typeof setTimeout>;
    private isDue = false;
    private isLeaving = false;

    constructor(
        private readonly siteId: string,
        /** Called when something is kept, with the objects that ended. */
        private readonly onKept: (ends: readonly AddonModScormEnd[]) => void,
    ) {}

    begin(scorm: AddonModScormRecord, open: AddonModScormOpenAttempt): void {
        this.play = { scorm, open };
        this.isLeaving = false;
        this.isOffline.set(open.isOffline);
    }

    /**
     * Gives whether the device has all that the package has said before.
     *
     * @param address Where the package lies that begins to play.
     */
    async notePlayed(address: string): Promise<boolean> {
        const { open } = this.play!;
        const hasAll = !open.hasLastWords && !this.isFull();
        open.hasLastWords = true;
        this.played = address;
        await this.updatePlayed(address);

        return hasAll;
    }

    /** Completes when the device has it. If it fails, the player keeps it too, and brings it again with what comes next. */
    async store(changes: Record<string, unknown>): Promise<void> {
        const { scorm, open } = this.play!;
        const { browsed, tracks, ends, changed } = readChanges(changes, this.scos);
        this.changed = Math.max(this.changed, changed);
        if (open.mode === MODEBROWSE) {
            this.browsed.push(...browsed);
        }
        const isOwn = ({ attempt }: { attempt: number }) => open.mode === MODENORMAL && attempt === open.attempt;
        // What a closed window of another attempt has left comes with the first changes.
        const others = tracks.filter((track) => !isOwn(track));
        await this.keep(tracks.filter(isOwn));
        this.onKept(ends);
        this.events.trigger(AddonModScormProvider.UPDATE_TOC_EVENT, { scormId: scorm.id }, this.siteId);
        if (others.length) {
            await this.offline.saveLastWords(scorm.id, others, changed, this.siteId);
            this.sender.noteNewer(scorm.id, others, this.siteId);
        }
        if (this.isFull()) {
            throw new Error('The device is full.');
        }
    }

    /** Takes what an object has reported, and sends it. */
    async keep(tracks: readonly AddonModScormTrack[]): Promise<void> {
        if (tracks.length) {
            tracks.forEach((track) => this.unstored.set(`${track.scoid}/${track.element}`, track));
            await this.storeAll();
        }
        this.send();
    }

    /** What is known of an attempt, with what is not stored of it. */
    enter(data: AddonModScormAttemptData): AddonModScormAttemptData {
        return enterReported(data, [...this.unstored.values(), ...this.browsed]);
    }

    /** To be called once the package has ended. What the site does not take now is sent later. */
    async end(): Promise<void> {
        this.isLeaving = true;
        clearTimeout(this.retry);
        await Promise.race([this.sending, wait(LEAVING_PATIENCE)]);
        const { scorm, open } = this.play ?? {};
        const isOnSite = !this.isOffline() && !this.sending;
        this.isOffline.set(true);
        if (!scorm || open?.mode !== MODENORMAL) {
            return;
        }
        const key = getAttemptKey(this.siteId, scorm.id, open.attempt);
        if (!this.isFull()) {
            await this.updatePlayed('');
        } else if (isOnSite) {
            // What is left of it here is older than what the site has.
            await this.offline.deleteAttempt(scorm.id, open.attempt, this.siteId).catch(() => this.sender.onSite.add(key));
        } else {
            this.sender.onSite.delete(key);
        }
    }

    /** Completes when nothing is on its way any more, and sees to it that the rest is sent. */
    async leave(): Promise<void> {
        this.isLeaving = true;
        clearTimeout(this.retry);
        await this.sending;
        this.waitingWork.sendLater(this.siteId);
    }

    private send(): void {
        this.isDue = true;
        if (!this.isOffline()) {
            this.sending ??= this.sendAll().finally(() => (this.sending = undefined));
        }
    }

    /** A full device takes no note of it, and then the player keeps less. */
    private async updatePlayed(played: string): Promise<void> {
        const { scorm, open } = this.play!;
        if (open.mode === MODENORMAL) {
            const row = { scormid: scorm.id, attempt: open.attempt };
            await this.utils.ignoreErrors(this.offline.updateAttempt(row, { played }, this.siteId));
        }
    }

    private async storeAll(): Promise<void> {
        const { scorm, open } = this.play!;
        const tracks = [...this.unstored];
        clearTimeout(this.retry);
        try {
            if (open.unstored) {
                await this.offline.createNewAttempt(scorm, open.attempt, open.unstored, this.siteId, this.played);
                open.unstored = undefined;
            }
            await this.offline.saveTracks(
                scorm,
                open.attempt,
                tracks.map(([, track]) => track),
                this.siteId,
                this.changed,
            );
            this.sender.noteNewer(scorm.id, [open], this.siteId);
            tracks.filter(([key, track]) => this.unstored.get(key) === track).forEach(([key]) => this.unstored.delete(key));
            this.isFull.set(false);
        } catch (error) {
            this.logger.error('What a package has reported cannot be stored.', describeError(error));
            this.isFull.set(true);
            if (!this.isLeaving) {
                this.retry = setTimeout(() => void this.storeAll().then(() => this.isFull() || this.send()), RETRY_TIME);
            }
        }
    }

    /** Gives whether the device could take note of it. */
    private async sendStored(scormId: number, attempt: number): Promise<boolean> {
        try {
            const wasSent = await this.sender.send(scormId, attempt, this.siteId);
            if (wasSent && !this.isDue && !this.isLeaving) {
                // Sites may make something else of it. Whether others have changed the attempt shows later in what the site has now.
                const data = await this.scorms.refreshAttempt(scormId, attempt, this.siteId);
                await this.offline.setAttemptSnapshot(scormId, attempt, data, this.siteId);
            }

            return true;
        } catch (error) {
            if (!(error instanceof DatabaseError)) {
                throw error;
            }
            this.isFull.set(true);

            return false;
        }
    }

    private async sendAll(): Promise<void> {
        const { scorm, open } = this.play!;
        try {
            while (this.isDue && !this.isOffline()) {
                this.isDue = false;
                if (!this.isFull() && (await this.sendStored(scorm.id, open.attempt))) {
                    continue;
                }
                await this.sender.sendUnstored(scorm.id, open.attempt, [...this.unstored.values()], this.siteId);
            }
        } catch (error) {
            this.logger.warn('The site does not take what a package has reported.', describeError(error));
            if (this.utils.isWebServiceError(error)) {
                this.refusal.set(this.textUtils.getErrorMessageFromError(error));
            }
            this.isOffline.set(true);
            this.events.trigger(AddonModScormProvider.GO_OFFLINE_EVENT, { scormId: scorm.id }, this.siteId);
        }
    }
}
