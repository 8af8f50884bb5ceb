import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreLocalNotificationsProvider } from '@providers/local-notifications';

/** Says that this device shows no reminders, as long as the user does not let it. */
@Component({
    selector: 'addon-calendar-reminders-permission',
    template: `
        @switch (notifications.isAvailable() && notifications.permission()) {
            @case ('denied') {
                <p class="core-quiet">{{ 'addon.calendar.remindersblocked' | translate }}</p>
            }
            @case ('default') {
                <p class="core-quiet">{{ 'addon.calendar.remindersnotallowed' | translate }}</p>
                <ion-button fill="outline" (click)="notifications.requestPermission()">{{
                    'addon.calendar.allownotifications' | translate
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
