import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent, IonSpinner } from '@ionic/angular';

@Component({
    selector: 'page-core-login-init',
    template: '<ion-content><ion-spinner /></ion-content>',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [IonContent, IonSpinner],
})
export class CoreLoginInitPage {}
