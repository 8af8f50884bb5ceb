import { ChangeDetectionStrategy, Component, computed, inject, input, OnDestroy, OnInit, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreTimerComponent } from '@components/timer/timer';

import { isForgiving } from '../../providers/endings';
import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizPlay } from '../../providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';

/** Milliseconds between two looks at how near the end is. */
const INTERVAL = 1000;

/** With how many seconds left there is still time to hear that the end was moved. */
const LAST_MINUTE = 60;
/** The same for the last time; by so many more not everybody in a class asks in one second. */
const LAST_MOMENT = 14;
const SPREAD = 6;

/** The time that is left for an attempt, from when the rules of its quiz want that seen. */
@Component({
    selector: 'addon-mod-quiz-countdown',
    template: `
        @if (end(); as end) {
            <core-timer
                [endTime]="end"
                [timerText]="'addon.mod_quiz.timeleft' | translate"
                align="center"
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

    /** The end comes near, and may have been moved. */
    readonly ending = output<void>();
    readonly finished = output<void>();

    /** The end by the clock of the device, which the countdown goes by. */
    protected readonly end = computed(() => (this.isNear() ? this.endTime() - this.lead() : 0));

    private readonly clock = inject(CoreSiteClockProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly isNear = signal(false);
    /** By how many seconds the site's clock is ahead. It may tell its time at any moment, and nothing on screen should move by that. */
    private readonly lead = signal(0);
    private readonly lastMoment = LAST_MOMENT + SPREAD * Math.random();
    /** How many seconds were left at the last look. */
    private left = Infinity;
    private interval?: ReturnType<typeof setInterval>;

    ngOnInit(): void {
        this.interval = setInterval(() => this.look(), INTERVAL);
        this.look();
    }

    ngOnDestroy(): void {
        clearInterval(this.interval);
    }

    private look(): void {
        const { attempt, quiz, siteId } = this.play();
        const now = this.clock.now(siteId);
        this.lead.set(Math.round((now - Date.now()) / 1000));
        const left = this.endTime() - now / 1000;
        const marks = isForgiving(quiz) ? [LAST_MINUTE, this.lastMoment] : [LAST_MINUTE];
        if (marks.some((mark) => left <= mark && mark < this.left)) {
            this.ending.emit();
        }
        this.left = left;
        if (!this.isNear()) {
            this.isNear.set(this.quizzes.shouldShowTimeLeft(this.rules(), attempt, this.endTime(), siteId));
        }
    }
}
