import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';

/** How far the site was ahead when it told its time last: by what it said of attempts, and by all that it said. */
const ATTEMPT_SETTING = 'CoreSiteClock';
const TIME_SETTING = 'CoreSiteClockTime';

/** A clock that is set, or a device that slept, shows by so many milliseconds. Nobody minds one that is wrong by less. */
const JUMP = 5000;

/** By how many seconds the clocks of devices that people use every day are wrong at most. */
const USUAL_DOUBT = 600;

/** Between which two values the site's clock is ahead of the device's, in milliseconds. */
interface Difference {
    atLeast: number;
    atMost: number;
    /** How far the device's clock was ahead of the time that it runs, when the site told its own. */
    start: number;
}

/**
 * Tells the time of a site. All times in its answers are by its clock, and that of a device may be wrong by hours. Sites that let the
 * app read the date of their answers tell it with each. Others do so only when an attempt is started, or something handed in; how
 * long the site took to say so is no part of the difference. A date may be that of a proxy, so no attempt is ended by it alone.
 */
@Service()
export class CoreSiteClockProvider {
    private readonly sites = inject(CoreSitesProvider);
    /** By what was said of attempts. */
    private readonly attempts = new Map<string, Difference>();
    /** By the dates of answers. */
    private readonly dates = new Map<string, Difference>();
    /** What sites told last, also before the app was started anew. The clock of the device may have been set since. */
    private readonly earlierOffsets = new Map<string, number>();
    /** The last hand-in of each attempt, by the time that the device runs, and what the attempt said before it. */
    private readonly handIns = new Map<string, { sentAt: number; before: number; start: number }>();
    private readonly changes = new Map<string, number>();
    private readonly stored = new Map<string, number>();

    /**
     * Notes that an attempt was just started.
     *
     * @param time What the site's clock showed then, in seconds.
     * @param sentAt When it was asked to, by the device's.
     */
    set(time: number, siteId = this.sites.getCurrentSiteId(), sentAt = Date.now()): void {
        this.attempts.delete(siteId);
        this.learnFromAttempt(time, siteId, sentAt);
    }

    /** Learns from the date that an answer bears. Never fails. */
    noteDate(date: string | null, siteId: string, sentAt: number): void {
        const time = Date.parse(date ?? '') / 1000;
        if (time > 0) {
            learn(this.dates, time, siteId, sentAt);
            this.store(TIME_SETTING, siteId, this.getTime(siteId) - Date.now());
        }
    }

    noteHandIn(attemptId: number, sentAt: number, siteId = this.sites.getCurrentSiteId()): void {
        const key = `${siteId}#${attemptId}`;
        const known = this.handIns.get(key);
        const start = getStart();
        // Of two on their way nobody knows which one an answer tells of.
        this.handIns.set(
            key,
            known && hasRunOn(known) ? known : { sentAt: sentAt - start, before: this.changes.get(key) ?? Infinity, start },
        );
    }

    /** Learns from when an attempt was changed last, in seconds. */
    noteChange(attemptId: number, time = 0, siteId = this.sites.getCurrentSiteId()): void {
        const key = `${siteId}#${attemptId}`;
        const handIn = this.handIns.get(key);
        this.changes.set(key, time);
        // The site's clock shows at least that, and was there only after the hand-in was sent.
        const isTold = handIn && time > handIn.before && hasRunOn(handIn);
        this.learnFromAttempt(time, siteId, isTold ? handIn.sentAt + getStart() : undefined);
        this.handIns.delete(key);
    }

    /** Recalls what the site told before the app was started anew. Never fails. */
    async recall(siteId = this.sites.getCurrentSiteId()): Promise<void> {
        const settings = [ATTEMPT_SETTING, TIME_SETTING].filter((setting) => !this.earlierOffsets.has(setting + siteId));
        if (!settings.length) {
            return;
        }
        const site = await this.sites.getSite(siteId);
        await Promise.all(
            settings.map(async (setting) => {
                const offset = Number(await site.getLocalSiteConfig(setting, 0).catch(() => 0));
                // The site may have told its time meanwhile.
                this.earlierOffsets.set(setting + siteId, this.earlierOffsets.get(setting + siteId) ?? offset);
            }),
        );
    }

    /** Whether an attempt has told the time since the device's was set. If not, the site has to be asked before one is taken away. */
    isKnown(siteId = this.sites.getCurrentSiteId()): boolean {
        return !!getValid(this.attempts, siteId) && this.getDoubt(siteId) < JUMP;
    }

    /** By how many milliseconds the time may be earlier than `now` tells, because the site was slow to tell its own. */
    getDoubt(siteId = this.sites.getCurrentSiteId()): number {
        const { atLeast, atMost } = this.attempts.get(siteId) ?? UNKNOWN;

        return atMost - atLeast;
    }

    /** Milliseconds, for attempts. Rather too late than too early: nobody may count on time that is not there. */
    now(siteId = this.sites.getCurrentSiteId()): number {
        const { atLeast, atMost } = this.attempts.get(siteId) ?? UNKNOWN;
        const offset = atMost < Infinity ? atMost : Math.max(atLeast, this.getEarlier(ATTEMPT_SETTING, siteId));

        return Date.now() + offset;
    }

    /**
     * Milliseconds, and never ahead of the site: for what is compared with times that it tells. The device's own time as long as that
     * may be right.
     */
    getTime(siteId = this.sites.getCurrentSiteId()): number {
        const best = this.getBest(siteId);
        const earlier = this.getEarlier(TIME_SETTING, siteId);
        // What is known of a start, or of an earlier run of the app, says more than that something happened once.
        const atLeast = isTold(best) ? best.atLeast : Math.max(best.atLeast, earlier);
        const isRight = atLeast < JUMP && (isTold(best) ? best.atMost : atLeast) > -JUMP;

        return Date.now() + (isRight ? 0 : atLeast);
    }

    /**
     * The last full second of `getTime`. The device's clock may have been set right since the site told its own: until it does again,
     * what is open by one of both is not closed.
     *
     * @param opens When what is asked about opens, in seconds; 0 if it always was.
     * @param closes When it closes; 0 for never.
     */
    getLastSecond(siteId = this.sites.getCurrentSiteId(), opens = 0, closes = 0): number {
        const time = Math.floor(this.getTime(siteId) / 1000);
        const isOpen = opens <= time && (!closes || time < closes);

        return isOpen || isTold(this.getBest(siteId)) ? time : Math.floor(Date.now() / 1000);
    }

    /** A second that is over on the site, whichever clock is right: what changes there from now on is later. */
    getPastSecond(siteId = this.sites.getCurrentSiteId()): number {
        const time = this.getTime(siteId);

        return Math.floor((isTold(this.getBest(siteId)) ? time : Math.min(time, Date.now())) / 1000);
    }

    /** What is made on the site from now on bears this second or a later one, whichever clock is right. */
    getEarliestSecond(siteId = this.sites.getCurrentSiteId()): number {
        const best = this.getBest(siteId);

        return isTold(best) ? Math.floor((Date.now() + best.atLeast) / 1000) : this.getPastSecond(siteId) - USUAL_DOUBT;
    }

    /** What is known since the device's clock was set. */
    private getBest(siteId: string): Difference {
        return (!this.isKnown(siteId) && getValid(this.dates, siteId)) || getValid(this.attempts, siteId) || UNKNOWN;
    }

    private learnFromAttempt(time: number, siteId: string, after?: number): void {
        learn(this.attempts, time, siteId, after);
        if (after !== undefined) {
            this.store(ATTEMPT_SETTING, siteId, this.now(siteId) - Date.now());
            this.store(TIME_SETTING, siteId, this.getTime(siteId) - Date.now());
        }
    }

    private getEarlier(setting: string, siteId: string): number {
        return this.earlierOffsets.get(setting + siteId) ?? 0;
    }

    private store(setting: string, siteId: string, offset: number): void {
        const key = setting + siteId;
        this.earlierOffsets.set(key, offset);
        if (Math.abs(offset - (this.stored.get(key) ?? Infinity)) > 1000) {
            this.stored.set(key, offset);
            void this.sites
                .getSite(siteId)
                .then((site) => site.setLocalSiteConfig(setting, offset))
                .catch(() => undefined);
        }
    }
}

export class CoreSiteClock extends makeSingleton(CoreSiteClockProvider) {}

/** When the device was started, by its clock. That moves when the clock is set. */
const getStart = () => Date.now() - performance.now();

const UNKNOWN: Difference = { atLeast: -Infinity, atMost: Infinity, start: 0 };

/** Whether the site's time is known, and not only that something has happened there. */
const isTold = ({ atMost }: Difference) => atMost < Infinity;

/** Whether the device has neither slept since then, nor was its clock set. */
const hasRunOn = ({ start }: { start: number }) => Math.abs(getStart() - start) < JUMP;

/** What was told since the device's clock was set. */
function getValid(told: Map<string, Difference>, siteId: string): Difference | undefined {
    const difference = told.get(siteId);

    return difference && hasRunOn(difference) ? difference : undefined;
}

/** @param after A moment before the site's clock showed that time. */
function learn(told: Map<string, Difference>, time: number, siteId: string, after = -Infinity): void {
    const known = getValid(told, siteId) ?? UNKNOWN;
    const [atLeast, atMost] = [time * 1000 - Date.now(), time * 1000 - after];
    const both = { atLeast: Math.max(known.atLeast, atLeast), atMost: Math.min(known.atMost, atMost) };
    // Seconds are rounded down. What does not fit by more than that was told before the device's clock was set.
    const isPossible = both.atLeast <= both.atMost + 1000;
    told.set(siteId, { ...(isPossible ? both : { atLeast, atMost }), start: getStart() });
}
