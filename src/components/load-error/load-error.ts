import {
    booleanAttribute,
    ChangeDetectionStrategy,
    Component,
    computed,
    DestroyRef,
    ElementRef,
    inject,
    input,
    output,
    signal,
} from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { merge } from 'rxjs';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { DeviceNetwork } from '@device/network';
import { CoreFormatTextDirective } from '@directives/format-text';
import { findRefusal } from '@navigation/screen';
import { CoreSiteSilence } from '@providers/site/silence';
import { promiseWorks, timeoutPromise } from '@providers/utils/promises';

/** How soon a silent site is asked again by itself, in milliseconds. That doubles each time. */
const FIRST_PAUSE = 8000;
const MAX_PAUSE = 60000;
/** How long a try that was under way when the connection came back may still take, in milliseconds. */
const ANSWER_TIME = 2500;

/** Says in place of a page's content why there is none, and offers to try again. Does so by itself once there is a connection. */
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
export class CoreLoadErrorComponent {
    /** As `CoreScreen` has it in `loadError`. */
    readonly message = input.required<string>();
    readonly inline = input(false, { transform: booleanAttribute });
    /** Asks to load again. Whoever does hands the work to the function it is given, and the button waits for its end. */
    readonly retry = output<(work: Promise<unknown>) => void>();

    /** What the site refuses has nothing to do with the connection, and is mostly refused for good. */
    protected readonly refusal = computed(() => findRefusal(this.message()));
    protected readonly isTrying = signal(false);

    private readonly destroyRef = inject(DestroyRef);
    private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly silence = inject(CoreSiteSilence);
    /** The last try. */
    private trying: Promise<unknown> = Promise.resolve();
    /** Whether there was a connection again, which the next try is for. */
    private isDue = false;
    private pause = FIRST_PAUSE;
    private timer?: ReturnType<typeof setTimeout>;

    constructor() {
        merge(inject(DeviceNetwork).onConnect(), this.silence.ended)
            .pipe(takeUntilDestroyed())
            .subscribe(() => void this.useConnection());
        this.watchSilence();
        this.destroyRef.onDestroy(() => clearTimeout(this.timer));
    }

    protected tryAgain(): void {
        this.retry.emit((work) => {
            this.isTrying.set(true);
            void this.waitFor(work).then(() => this.isTrying.set(false));
        });
    }

    /** The user can still try it too: what is asked now may be lost. */
    private tryQuietly(): void {
        this.retry.emit((work) => void this.waitFor(work));
    }

    private async waitFor(work: unknown): Promise<void> {
        this.trying = Promise.allSettled([work]);
        await this.trying;
        this.watchSilence();
    }

    private async useConnection(): Promise<void> {
        if (this.isDue) {
            return;
        }
        this.isDue = true;
        // A try under way may be what the site has just answered. If not, it began too early, and is lost.
        await promiseWorks(timeoutPromise(this.trying, ANSWER_TIME));
        // By then this is gone if the content is there.
        setTimeout(() => {
            this.isDue = false;
            if (!this.destroyRef.destroyed) {
                this.tryQuietly();
            }
        });
    }

    /** Nobody else may be asking a site that fell silent, and notice that it is back. */
    private watchSilence(): void {
        if (!this.timer && !this.destroyRef.destroyed && this.silence.isAnySilent()) {
            this.tryLater();
        }
    }

    private tryLater(): void {
        this.timer = setTimeout(() => {
            if (document.visibilityState !== 'visible' || !this.element.checkVisibility()) {
                this.tryLater();

                return;
            }
            this.pause = Math.min(this.pause * 2, MAX_PAUSE);
            this.timer = undefined;
            // What is lost now is known to be lost much later.
            this.watchSilence();
            this.tryQuietly();
        }, this.pause);
    }
}
