import { ChangeDetectionStrategy, Component, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';

import { CoreIconComponent } from '@components/icon/icon';

/** The button in a row that deletes what the row is about. */
@Component({
    selector: 'core-delete-button',
    template: `
        <ion-button fill="clear" color="danger" [attr.aria-label]="name()">
            <core-icon slot="icon-only" name="trash-outline" />
        </ion-button>
    `,
    // Over links that take up the whole row.
    styles: ':host { position: relative; z-index: 1 }',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton],
})
export class CoreDeleteButtonComponent {
    /** What it deletes, for those who do not see the row. */
    readonly name = input.required<string>();
}
