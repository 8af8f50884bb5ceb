import { ChangeDetectionStrategy, Component, inject, input } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreIconComponent } from '@components/icon/icon';
import { CorePushNotificationsDelegate } from '@core/pushnotifications/providers/delegate';
import { NavController } from '@navigation/nav-controller';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';

import { AddonNotificationsRecord } from '../../providers/records';

/** Opens what a notification of the list is about, as a tap on its push does. */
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
export class AddonNotificationsActionsComponent {
    readonly notification = input.required<AddonNotificationsRecord>();

    private readonly delegate = inject(CorePushNotificationsDelegate);
    private readonly nav = inject(NavController, { optional: true }) ?? undefined;
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly urls = inject(CoreUrlUtilsProvider);

    protected leadsOn(): boolean {
        const { contexturl, customdata } = this.notification();

        return [customdata?.['appurl'], contexturl].some((url) => typeof url === 'string' && this.urls.isHttpURL(url));
    }

    protected open(): void {
        const notification = this.notification();
        void this.delegate.open({ ...notification, name: notification.eventtype, site: this.siteId }, this.nav);
    }
}
