import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonApp } from '@ionic/angular';

import { CoreNavComponent } from '@components/nav/nav';
import { CoreStoreNoticeComponent } from '@core/emulator/components/store-notice/store-notice';

@Component({
    selector: 'core-app-root',
    template: '<ion-app><core-nav [root]="rootPage" /></ion-app><core-store-notice />',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonApp, CoreNavComponent, CoreStoreNoticeComponent],
})
export class BrelvoMobileApp {
    protected readonly rootPage = 'CoreLoginInitPage';
}
