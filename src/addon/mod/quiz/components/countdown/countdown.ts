import { ChangeDetectionStrategy, Component, computed, inject, input, OnDestroy, OnInit, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreTimerComponent } from '@components/timer/timer';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizPlay } from '../../providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';

/** Milliseconds between two looks at how near the end is. */
const INTERVAL = 1000;

/** The time that is left for an attempt, from when the rules of its quiz want that seen. */
@Component({
    selector: 'addon-mod-quiz-countdown',
    template: `
        @if (end(); as end) {
            <core-timer
                [endTime]="end"
                [timerText]="'addon.mod_quiz.timeleft' | translate"
                align="center"
                (ending)="ending.emit()"
                (finished)="finished.emit()"
            />
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreTimerComponent, TranslatePipe],
})
export class AddonModQuizCountdownComponent implements OnInit, OnDestroy {
    readonly play = input.required<AddonModQuizPlay>();
    readonly rules = input.required<string[]>();
    /** By the clock of the site, in seconds. */
    readonly endTime = input.required<number>();

    /** The last minute has begun. */
    readonly ending = output<void>();
    readonly finished = output<void>();

    /** The end by the clock of the device, which the countdown goes by. */
    protected readonly end = computed(() => (this.isNear() ? this.endTime() - this.lead() : 0));

    private readonly clock = inject(CoreSiteClockProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly isNear = signal(false);
    /** By how many seconds the site's clock is ahead. It may tell its time at any moment, and nothing on screen should move by that. */
    private readonly lead = signal(0);
    private interval?: ReturnType<typeof setInterval>;

    ngOnInit(): void {
        this.interval = setInterval(() => this.look(), INTERVAL);
        this.look();
    }

    ngOnDestroy(): void {
        clearInterval(this.interval);
    }

    private look(): void {
        const { attempt, siteId } = this.play();
        this.lead.set(Math.round((this.clock.now(siteId) - Date.now()) / 1000));
        if (!this.isNear()) {
            this.isNear.set(this.quizzes.shouldShowTimeLeft(this.rules(), attempt, this.endTime(), siteId));
        }
    }
}
