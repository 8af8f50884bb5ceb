import { booleanAttribute, ChangeDetectionStrategy, Component, DestroyRef, inject, input, output, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';
import { merge } from 'rxjs';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { DeviceNetwork } from '@device/network';
import { CoreFormatTextDirective } from '@directives/format-text';
import { CoreSiteSilence } from '@providers/site/silence';

/** Says in place of a page's content why there is none, and offers to try again. Does so by itself once there is a connection. */
@Component({
    selector: 'core-load-error',
    template: `
        <core-empty-box icon="cloud-offline-outline" [inline]="inline()">
            <core-format-text [text]="message()" [filter]="false" />
            <ion-button fill="outline" [disabled]="isTrying()" (click)="tryAgain()">
                @if (isTrying()) {
                    <ion-spinner slot="start" aria-hidden="true" />
                }
                {{ 'core.tryagain' | translate }}
            </ion-button>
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
    readonly retry = output<(work: unknown) => void>();

    protected readonly isTrying = signal(false);

    private readonly destroyRef = inject(DestroyRef);
    /** Whether there was a connection again while a try was under way, which may have begun too early. */
    private isDue = false;

    constructor() {
        merge(inject(DeviceNetwork).onConnect(), inject(CoreSiteSilence).ended)
            .pipe(takeUntilDestroyed())
            .subscribe(() => (this.isTrying() ? (this.isDue = true) : this.tryAgain()));
    }

    protected tryAgain(): void {
        this.retry.emit((work) => void this.waitFor(work));
    }

    private async waitFor(work: unknown): Promise<void> {
        this.isDue = false;
        this.isTrying.set(true);
        await Promise.allSettled([work]);
        this.isTrying.set(false);
        // By then this is gone if the content is there.
        setTimeout(() => this.isDue && !this.destroyRef.destroyed && this.tryAgain());
    }
}
