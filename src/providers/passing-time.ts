import { computed, DestroyRef, effect, inject, Service, signal, untracked, type WritableSignal } from '@angular/core';
import dayjs, { type Dayjs } from 'dayjs';

const MINUTE = 60_000;

/** The device's time for what is told in relation to it, as "today" or "in two hours": a screen may lie open for a night. */
@Service()
export class CorePassingTime {
    private readonly lastMinute = signal(Date.now());
    /** Changes each minute, and when people come back to the app. In milliseconds. */
    readonly minute = this.lastMinute.asReadonly();
    /** The local midnight with which the day began, in milliseconds. */
    readonly today = computed(() => new Date(this.minute()).setHours(0, 0, 0, 0));

    constructor() {
        const update = () => {
            // Nothing is drawn for nobody: it comes up to date with the page.
            if (!document.hidden) {
                this.lastMinute.set(Date.now());
            }
        };
        const interval = setInterval(update, MINUTE);
        document.addEventListener('visibilitychange', update);
        inject(DestroyRef).onDestroy(() => {
            clearInterval(interval);
            document.removeEventListener('visibilitychange', update);
        });
    }

    /**
     * Has the day on a screen begin at midnight also after a journey to another time zone. For the screen's constructor.
     *
     * @param travelled Called then: something else may take place on that day.
     */
    keepMidnight(day: WritableSignal<Dayjs>, travelled: () => void): void {
        effect(() => {
            this.minute();
            untracked(() => {
                // It still knows its date where it was chosen.
                const midnight = dayjs(new Date(day().year(), day().month(), day().date()));
                if (!midnight.isSame(day())) {
                    day.set(midnight);
                    travelled();
                }
            });
        });
    }
}
