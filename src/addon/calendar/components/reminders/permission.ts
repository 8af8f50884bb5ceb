import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLocalNotificationsProvider } from '@providers/local-notifications';

/** Says when this device shows reminders, and that it does not as long as the user does not let it. */
@Component({
    selector: 'addon-calendar-reminders-permission',
    template: `
        @if (notifications.isAvailable()) {
            @if (notifications.permission() === 'denied') {
                <p class="core-quiet">{{ 'addon.calendar.remindersblocked' | translate }}</p>
            } @else {
                <p class="core-quiet">{{ 'addon.calendar.reminderswhileopen' | translate }}</p>
            }
            @if (notifications.permission() === 'default') {
                <ion-button fill="outline" (click)="notifications.requestPermission()">{{
                    'core.allownotifications' | translate
                }}</ion-button>
            }
        }
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonButton, TranslatePipe],
})
export class AddonCalendarRemindersPermissionComponent {
    protected readonly notifications = inject(CoreLocalNotificationsProvider);
}
