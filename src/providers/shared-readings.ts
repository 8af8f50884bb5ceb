import { inject, Service } from '@angular/core';

import { AsyncVariable } from '@singletons/async-context';

import { CoreSiteClockProvider } from './site-clock';
import { JUST_READ_TIME, justOpened } from './sites/reading-strategies';

interface Start {
    /** By the time that the device runs. */
    time: number;
    /** In seconds, by the clock of the site. */
    second: number;
}

/**
 * Lets work on many things, such as the download of a course with hundreds of activities, read once what tells of all of them. What it
 * gets is never older than the work itself.
 */
@Service()
export class CoreSharedReadings {
    private readonly clock = inject(CoreSiteClockProvider);
    private readonly start = new AsyncVariable<Start>();
    private readonly readings = new Map<string, { time: number; answer: Promise<unknown> }>();
    private running = 0;

    /** Has all that the work reads through `read` shared, also with other work of this kind. */
    share<T>(siteId: string, work: () => Promise<T>): Promise<T> {
        return this.run(siteId, work, 0);
    }

    /**
     * The same for the download of what somebody has just opened: what its screen has asked the site need not be asked again. So the work
     * counts as begun before that, and nothing that changes meanwhile is taken for known.
     */
    shareWithScreen<T>(siteId: string, work: () => Promise<T>): Promise<T> {
        return justOpened.run(true, () => this.run(siteId, work, JUST_READ_TIME));
    }

    private async run<T>(siteId: string, work: () => Promise<T>, age: number): Promise<T> {
        this.running++;
        const second = this.clock.getPastSecond(siteId) - age / 1000;
        try {
            return await this.start.run({ time: performance.now() - age, second }, work);
        } finally {
            if (!--this.running) {
                this.readings.clear();
            }
        }
    }

    /** When the running work began, in seconds: what has changed on the site since may be missing in what it reads. */
    getStart(): number | undefined {
        return this.start.get()?.second;
    }

    /** What this gives is not to be changed. Outside of such work it always reads. */
    read<T>(key: string, read: () => Promise<T>): Promise<T> {
        const start = this.start.get();
        if (!start) {
            return read();
        }
        const known = this.readings.get(key);
        if (known && known.time >= start.time) {
            return known.answer as Promise<T>;
        }
        const reading = { time: performance.now(), answer: read() };
        this.readings.set(key, reading);
        reading.answer.catch(() => {
            if (this.readings.get(key) === reading) {
                this.readings.delete(key);
            }
        });

        return reading.answer;
    }
}
