import { ChangeDetectionStrategy, Component, computed, inject, input, OnDestroy, OnInit, output, signal } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CoreSecondsToHMSPipe } from '@pipes/seconds-to-hms';
import { CoreTimeUtilsProvider } from '@providers/utils/time';
import { announce } from '@singletons/announce';

/** With how many seconds left screen readers say so. */
const MARKS = [1800, 600, 300, 60, 30];
/** With how many seconds left there is still time to hear that the end was moved. */
const LAST_MINUTE = 60;

/** Counts down to a point in time, and tells when it has come. */
@Component({
    selector: 'core-timer',
    template: `
        <ion-item lines="none" class="core-timer" [class]="[timeClass(), 'core-timer-' + (align() ?? 'start')]">
            <span>
                <core-icon name="timer" />
                @if (timeLeft() !== undefined) {
                    @if (timeLeft()! > 0) {
                        @if (timerText()) {
                            <span class="core-timer-text">{{ timerText() }}</span>&ngsp;
                        }
                        <span class="core-timer-time" translate="no">{{ timeLeft() | coreSecondsToHMS }}</span>
                    } @else {
                        <span class="core-timesup">{{ 'core.timesup' | translate }}</span>
                    }
                }
            </span>
        </ion-item>
    `,
    styleUrl: './timer.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, CoreSecondsToHMSPipe, IonItem, TranslatePipe],
    // Items set their own role.
    host: { role: 'timer' },
})
export class CoreTimerComponent implements OnInit, OnDestroy {
    /** The end, in seconds since 1970. It may be moved until it has come. */
    readonly endTime = input<number | string>();
    /** What is said before the time left. */
    readonly timerText = input<string>();
    /** The last 99 seconds each have a class: this, and the number of seconds. */
    readonly timeLeftClass = input('core-timer-timeleft-');
    readonly align = input<'center' | 'right'>();
    /** The last minute has begun. */
    readonly ending = output<void>();
    readonly finished = output<void>();

    protected readonly timeLeft = signal<number | undefined>(undefined);
    protected readonly timeClass = computed(() => {
        const left = this.timeLeft();

        return left !== undefined && left < 100 ? this.timeLeftClass() + Math.max(left, 0) : '';
    });

    private readonly time = inject(CoreTimeUtilsProvider);
    private readonly translate = inject(TranslateService);
    private interval?: ReturnType<typeof setInterval>;

    ngOnInit(): void {
        this.interval = setInterval(() => {
            const end = Math.round(Number(this.endTime()));
            if (!end) {
                return;
            }
            const before = this.timeLeft() ?? Infinity;
            const left = end - this.time.timestamp();
            this.tell(this.timeLeft(), left);
            this.timeLeft.set(left);
            if (left < 0) {
                clearInterval(this.interval);
                this.finished.emit();
            } else if (left <= LAST_MINUTE && before > LAST_MINUTE) {
                this.ending.emit();
            }
        }, 200);
    }

    ngOnDestroy(): void {
        clearInterval(this.interval);
    }

    private tell(before: number | undefined, left: number): void {
        const mark = MARKS.findLast((seconds) => left <= seconds);
        if (before === undefined || before <= 0) {
            return;
        }
        if (left <= 0) {
            announce(this.translate.instant('core.timesup'));
        } else if (mark && before > mark) {
            announce([this.timerText(), this.time.formatTime(left)].filter(Boolean).join(' '));
        }
    }
}
