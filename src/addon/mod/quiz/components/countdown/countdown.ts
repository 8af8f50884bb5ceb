import { ChangeDetectionStrategy, Component, computed, inject, input, OnDestroy, OnInit, output, signal } from '@angular/core';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreTimerComponent } from '@components/timer/timer';

import { AddonModQuizProvider } from '../../providers/quiz';
import type { AddonModQuizPlay } from '../../providers/records';
import { CoreSiteClockProvider } from '@providers/site-clock';

/** Milliseconds between two looks at whether the end is near enough to be shown. */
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
    protected readonly end = computed(() =>
        this.isNear() ? this.endTime() - Math.round((this.clock.now(this.play().siteId) - Date.now()) / 1000) : 0,
    );

    private readonly clock = inject(CoreSiteClockProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly isNear = signal(false);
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
        if (this.quizzes.shouldShowTimeLeft(this.rules(), attempt, this.endTime(), siteId)) {
            clearInterval(this.interval);
            this.isNear.set(true);
        }
    }
}
