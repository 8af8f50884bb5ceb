import { booleanAttribute, ChangeDetectionStrategy, Component, input, output, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreFormatTextDirective } from '@directives/format-text';

/** Says in place of a page's content why there is none, and offers to try again. */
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

    protected tryAgain(): void {
        this.retry.emit((work) => void this.waitFor(work));
    }

    private async waitFor(work: unknown): Promise<void> {
        this.isTrying.set(true);
        await Promise.allSettled([work]);
        this.isTrying.set(false);
    }
}
