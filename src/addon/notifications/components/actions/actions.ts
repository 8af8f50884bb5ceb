import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';

import { AddonNotificationsOpening } from './opening';

/** The button of a notification in the list. */
@Component({
    selector: 'addon-notifications-actions',
    template: `
        <ion-button fill="clear" size="small" (click)="open()">
            <core-icon slot="start" name="eye" />
            {{ 'core.view' | translate }}
        </ion-button>
    `,
    host: { '[hidden]': '!leadsOn()' },
    styles: `
        :host:not([hidden]) {
            display: flex;
        }

        core-icon {
            margin-inline-end: var(--core-space-1);
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, IonButton, TranslatePipe],
})
export class AddonNotificationsActionsComponent extends AddonNotificationsOpening {}
