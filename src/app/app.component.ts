import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonApp } from '@ionic/angular';

import { CoreNavComponent } from '@components/nav/nav';

@Component({
    selector: 'core-app-root',
    template: '<ion-app><core-nav [root]="rootPage" /></ion-app>',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonApp, CoreNavComponent],
})
export class BrelvoMobileApp {
    protected readonly rootPage = 'CoreLoginInitPage';
}
