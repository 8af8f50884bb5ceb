import {
    ChangeDetectionStrategy,
    Component,
    input,
    OnChanges,
    OnDestroy,
    OnInit,
    output,
    signal,
    SimpleChanges,
} from '@angular/core';

import { CoreSecondsToHMSPipe } from '@pipes/seconds-to-hms';

/** A stopwatch that its owner starts, stops and resets. Times are in milliseconds. */
@Component({
    selector: 'core-chrono',
    template: '<span role="timer" translate="no">{{ time() / 1000 | coreSecondsToHMS }}</span>',
    styles: `
        span {
            font-variant-numeric: tabular-nums;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreSecondsToHMSPipe],
})
export class CoreChronoComponent implements OnChanges, OnInit, OnDestroy {
    readonly running = input(false);
    /** Where it starts, and returns to on a reset. */
    readonly startTime = input(0);
    /** Passing it stops the stopwatch. */
    readonly endTime = input<number | null>();
    /** A change to true stops it, and puts it back to its start. */
    readonly reset = input(false);
    // eslint-disable-next-line @angular-eslint/no-output-on-prefix
    readonly onEnd = output<void>();

    readonly time = signal(0);

    private interval?: ReturnType<typeof setInterval>;

    ngOnChanges({ running, reset }: SimpleChanges): void {
        if (running) {
            if (this.running()) {
                this.start();
            } else {
                this.stop();
            }
        }
        if (reset && this.reset()) {
            this.resetChrono();
        }
    }

    ngOnInit(): void {
        this.time.set(this.startTime() || 0);
    }

    ngOnDestroy(): void {
        this.stop();
    }

    start(): void {
        if (this.interval) {
            return;
        }

        // Ticks may come late; what counts is the clock.
        let last = Date.now();
        this.interval = setInterval(() => {
            const now = Date.now();
            this.time.update((time) => time + now - last);
            last = now;

            if (this.time() > (this.endTime() ?? Infinity)) {
                this.stop();
                this.onEnd.emit();
            }
        }, 200);
    }

    stop(): void {
        clearInterval(this.interval);
        this.interval = undefined;
    }

    resetChrono(): void {
        this.stop();
        this.time.set(this.startTime() || 0);
    }
}
