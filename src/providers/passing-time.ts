import { computed, DestroyRef, inject, Service, signal } from '@angular/core';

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
}
