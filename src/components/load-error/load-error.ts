import { booleanAttribute, ChangeDetectionStrategy, Component, input, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreFormatTextDirective } from '@directives/format-text';

/** Says in place of a page's content why there is none, and offers to try again. */
@Component({
    selector: 'core-load-error',
    template: `
        <core-empty-box icon="cloud-offline-outline" [inline]="inline()">
            <core-format-text [text]="message()" [filter]="false" />
            <ion-button fill="outline" [disabled]="busy()" (click)="retry.emit()">{{ 'core.tryagain' | translate }}</ion-button>
        </core-empty-box>
    `,
    styles: `
        core-format-text {
            display: block;
            margin-block: var(--core-space-4);
            line-height: 1.5;
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEmptyBoxComponent, CoreFormatTextDirective, IonButton, TranslatePipe],
})
export class CoreLoadErrorComponent {
    /** As `CoreScreen` has it in `loadError`. */
    readonly message = input.required<string>();
    readonly inline = input(false, { transform: booleanAttribute });
    readonly busy = input(false, { transform: booleanAttribute });
    readonly retry = output<void>();
}
