import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';

const SETTING = 'CoreSiteClock';

/** A clock that is set, or a device that slept, shows by so many milliseconds. Nobody minds one that is wrong by less. */
const JUMP = 5000;

/** Between which two values the site's clock is ahead of the device's, in milliseconds. */
interface Range {
    atLeast: number;
    atMost: number;
}

/**
 * Tells the time of a site. All times in its answers are by its clock, and that of a device may be wrong by hours. Sites that let the
 * app read the date of their answers tell it with each. Others do so only when an attempt is started, or something handed in; how
 * long the site took to say so is no part of the difference.
 */
@Service()
export class CoreSiteClockProvider {
    private readonly sites = inject(CoreSitesProvider);
    private readonly ranges = new Map<string, Range>();
    /** What it was when the app last ran. The clock of the device may have been set since. */
    private readonly earlierOffsets = new Map<string, number>();
    /** How far the device's clock was ahead of the time that it runs, when each site told its own. */
    private readonly starts = new Map<string, number>();
    /** The last hand-in of each attempt, by the time that the device runs, and what the attempt said before it. */
    private readonly handIns = new Map<string, { sentAt: number; before: number }>();
    private readonly changes = new Map<string, number>();
    private readonly stored = new Map<string, number>();

    /**
     * Notes that an attempt was just started.
     *
     * @param time What the site's clock showed then, in seconds.
     * @param sentAt When it was asked to, by the device's.
     */
    set(time: number, siteId = this.sites.getCurrentSiteId(), sentAt = Date.now()): void {
        this.ranges.delete(siteId);
        this.learn(time, siteId, sentAt);
    }

    /** Learns from the date that an answer bears. Never fails. */
    noteDate(date: string | null, siteId: string, sentAt: number): void {
        const time = Date.parse(date ?? '') / 1000;
        if (time > 0) {
            this.learn(time, siteId, sentAt);
        }
    }

    noteHandIn(attemptId: number, sentAt: number, siteId = this.sites.getCurrentSiteId()): void {
        const key = `${siteId}#${attemptId}`;
        // Of two on their way nobody knows which one an answer tells of.
        this.handIns.set(
            key,
            this.handIns.get(key) ?? { sentAt: sentAt - getStart(), before: this.changes.get(key) ?? Infinity },
        );
    }

    /** Learns from when an attempt was changed last, in seconds. */
    noteChange(attemptId: number, time = 0, siteId = this.sites.getCurrentSiteId()): void {
        const key = `${siteId}#${attemptId}`;
        const handIn = this.handIns.get(key);
        this.changes.set(key, time);
        // The site's clock shows at least that, and was there only after the hand-in was sent.
        this.learn(time, siteId, handIn && time > handIn.before ? handIn.sentAt + getStart() : undefined);
        this.handIns.delete(key);
    }

    /** Recalls what the site told before the app was started anew. Never fails. */
    async recall(siteId = this.sites.getCurrentSiteId()): Promise<void> {
        if (!this.earlierOffsets.has(siteId)) {
            const site = await this.sites.getSite(siteId);
            this.earlierOffsets.set(siteId, Number(await site.getLocalSiteConfig(SETTING, 0).catch(() => 0)));
        }
    }

    /** Whether the site has told its time since the device's was set. If not, it has to be asked before an attempt is taken away. */
    isKnown(siteId = this.sites.getCurrentSiteId()): boolean {
        const start = this.starts.get(siteId);

        return start !== undefined && Math.abs(getStart() - start) < JUMP && this.getDoubt(siteId) < JUMP;
    }

    /** By how many milliseconds the time may be earlier than `now` tells, because the site was slow to tell its own. */
    getDoubt(siteId = this.sites.getCurrentSiteId()): number {
        const { atLeast, atMost } = this.ranges.get(siteId) ?? { atLeast: -Infinity, atMost: Infinity };

        return atMost - atLeast;
    }

    /** Milliseconds. Rather too late than too early: nobody may count on time that is not there. */
    now(siteId = this.sites.getCurrentSiteId()): number {
        const { atLeast, atMost } = this.ranges.get(siteId) ?? { atLeast: -Infinity, atMost: Infinity };
        const offset = atMost < Infinity ? atMost : Math.max(atLeast, this.getEarlier(siteId));

        return Date.now() + offset;
    }

    /**
     * Milliseconds, and never ahead of the site: for what is compared with times that it tells, such as whether something is open, or
     * has changed since. The device's own time as long as that may be right.
     */
    getTime(siteId = this.sites.getCurrentSiteId()): number {
        const range = this.ranges.get(siteId);
        // What is known of a start, or of an earlier run of the app, says more than that something happened once.
        const atLeast = Math.max(range?.atLeast ?? -Infinity, this.isTold(siteId) ? -Infinity : this.getEarlier(siteId));
        const isRight = atLeast < JUMP && (this.isTold(siteId) ? range!.atMost : atLeast) > -JUMP;

        return Date.now() + (isRight ? 0 : atLeast);
    }

    /** The last full second of `getTime`. */
    getLastSecond(siteId?: string): number {
        return Math.floor(this.getTime(siteId) / 1000);
    }

    /** @param after A moment before the site's clock showed that time. */
    private learn(time: number, siteId: string, after = -Infinity): void {
        const start = getStart();
        const wasSet = Math.abs(start - (this.starts.get(siteId) ?? start)) >= JUMP;
        const known = (!wasSet && this.ranges.get(siteId)) || { atLeast: -Infinity, atMost: Infinity };
        const [atLeast, atMost] = [time * 1000 - Date.now(), time * 1000 - after];
        const range = { atLeast: Math.max(known.atLeast, atLeast), atMost: Math.min(known.atMost, atMost) };
        // Seconds are rounded down. What does not fit by more than that was told before the device's clock was set.
        const isPossible = range.atLeast <= range.atMost + 1000;
        this.ranges.set(siteId, isPossible ? range : { atLeast, atMost });
        if (after > -Infinity) {
            this.starts.set(siteId, start);
            this.store(siteId, this.now(siteId) - Date.now());
        }
    }

    /** Whether the site has told its time since the app was started. */
    private isTold(siteId: string): boolean {
        return (this.ranges.get(siteId)?.atMost ?? Infinity) < Infinity;
    }

    private getEarlier(siteId: string): number {
        return this.earlierOffsets.get(siteId) ?? 0;
    }

    private store(siteId: string, offset: number): void {
        if (Math.abs(offset - (this.stored.get(siteId) ?? Infinity)) > 1000) {
            this.stored.set(siteId, offset);
            void this.sites
                .getSite(siteId)
                .then((site) => site.setLocalSiteConfig(SETTING, offset))
                .catch(() => undefined);
        }
    }
}

export class CoreSiteClock extends makeSingleton(CoreSiteClockProvider) {}

/** When the device was started, by its clock. That moves when the clock is set. */
const getStart = () => Date.now() - performance.now();
