import {
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    ElementRef,
    inject,
    input,
    OnInit,
    output,
    signal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { fromEvent, take } from 'rxjs';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { DeviceNetwork } from '@device/network';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreScreen, findRefusal } from '@navigation/screen';
import { CoreSiteSilence } from '@providers/site/silence';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';
import { readFlag } from '@singletons/flag';

/** How soon a silent site is asked again by itself, in milliseconds. That doubles each time. */
const FIRST_PAUSE = 8000;
const MAX_PAUSE = 60000;

interface Pause {
    length: number;
    end: number;
}

/** The last pause in each place: some screens take the error away while they try, and show it anew. */
const pauses = new WeakMap<Element, Pause>();

/** How long a try that was under way when the connection came back may still take, in milliseconds. */
const ANSWER_TIME = 2500;

/**
 * Says in place of a page's content why there is none, and offers to try again. Does so by itself once there is a connection, and while a
 * site is in trouble in growing steps; but not for what the site refuses, nor where nobody sees it.
 */
@Component({
    selector: 'core-load-error',
    template: `
        <core-empty-box [icon]="refusal() ? 'information-circle-outline' : 'cloud-offline-outline'" [inline]="inline()">
            <core-format-text [text]="message()" [filter]="false" />
            @if (refusal()?.mayPass ?? true) {
                <ion-button fill="outline" [disabled]="isTrying()" (click)="tryAgain()">
                    @if (isTrying()) {
                        <ion-spinner slot="start" aria-hidden="true" />
                    }
                    {{ 'core.tryagain' | translate }}
                </ion-button>
            }
        </core-empty-box>
    `,
    styles: `
        core-format-text {
            display: block;
            margin-block: var(--core-space-4);
            line-height: 1.5;
        }

        ion-spinner {
            width: 18px;
            height: 18px;
            margin-inline-end: var(--core-space-2);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEmptyBoxComponent, CoreFormatTextDirective, IonButton, IonSpinner, TranslatePipe],
})
export class CoreLoadErrorComponent implements OnInit {
    /** As `CoreScreen` has it in `loadError`. */
    readonly message = input.required<string>();
    readonly inline = input(false, { transform: readFlag });
    /** Asks to load again. Whoever does hands the work to the function it is given, and the button waits for its end. */
    readonly retry = output<(work: Promise<unknown>) => void>();

    /** What the site refuses has nothing to do with the connection, and is mostly refused for good. */
    protected readonly refusal = computed(() => findRefusal(this.message()));
    protected readonly isTrying = signal(false);

    private readonly destroyRef = inject(DestroyRef);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly screen = new CoreScreen();
    private readonly silence = inject(CoreSiteSilence);
    /** The last try. */
    private trying: Promise<unknown> = Promise.resolve();
    /** The one since the last quiet try. */
    private pause?: Pause;
    private timer?: ReturnType<typeof setTimeout>;
    /** When that ends, as `performance.now()` tells it; long ago while it only waits to be seen. */
    private timerEnd = Infinity;

    constructor() {
        inject(DeviceNetwork)
            .onConnect()
            .pipe(takeUntilDestroyed())
            .subscribe(() => {
                this.pause = undefined;
                void this.useConnection();
            });
        this.silence.ended.pipe(takeUntilDestroyed()).subscribe(() => void this.useConnection());
        this.destroyRef.onDestroy(() => clearTimeout(this.timer));
    }

    ngOnInit(): void {
        const last = this.element.parentElement && pauses.get(this.element.parentElement);
        // One from long ago was of another failure.
        this.pause = last && performance.now() < last.end + MAX_PAUSE ? last : undefined;
        this.watchSilence();
    }

    protected tryAgain(): void {
        this.retry.emit((work) => {
            this.isTrying.set(true);
            void this.waitFor(work).then(() => this.isTrying.set(false));
        });
    }

    /** The user can still try it too: what is asked now may be lost. */
    private tryQuietly(): void {
        const length = Math.min(2 * (this.pause?.length ?? FIRST_PAUSE), MAX_PAUSE);
        this.pause = { length, end: performance.now() + length };
        if (this.element.parentElement) {
            pauses.set(this.element.parentElement, this.pause);
        }
        // What is lost now is known to be lost much later.
        this.watchSilence();
        this.retry.emit((work) => void this.waitFor(work));
    }

    private async waitFor(work: unknown): Promise<void> {
        this.trying = Promise.allSettled([work]);
        await this.trying;
        this.watchSilence();
    }

    private async useConnection(): Promise<void> {
        // A try under way may be what the site has just answered. If not, it began too early, and is lost.
        await promiseWorks(timeoutPromise(this.trying, ANSWER_TIME));
        // By then this is gone if the content is there. A site that answers slowly seems to come back with each answer.
        this.tryLater(this.pause?.end ?? 0);
    }

    /** Nobody else may be asking a site that fell silent, and notice that it is back. */
    private watchSilence(): void {
        if (this.silence.isAnySilent()) {
            this.tryLater(this.pause?.end ?? performance.now() + FIRST_PAUSE);
        }
    }

    /** The earliest time that is asked for counts. */
    private tryLater(time: number): void {
        if (this.destroyRef.destroyed || this.timerEnd <= time || this.refusal()) {
            return;
        }
        clearTimeout(this.timer);
        this.timerEnd = time;
        this.timer = setTimeout(() => {
            this.timerEnd = -Infinity;
            this.whenSeen(() => {
                this.timerEnd = Infinity;
                this.tryQuietly();
            });
        }, time - performance.now());
    }

    private whenSeen(run: () => void): void {
        if (document.visibilityState === 'visible') {
            this.screen.whenOnScreen(run, this.element);

            return;
        }
        fromEvent(document, 'visibilitychange')
            .pipe(take(1), takeUntilDestroyed(this.destroyRef))
            .subscribe(() => this.whenSeen(run));
    }
}
