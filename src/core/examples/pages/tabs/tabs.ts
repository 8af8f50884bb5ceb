import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreComponentsModule } from '@components/components.module';

@Component({
    selector: 'page-core-examples-tabs',
    templateUrl: './tabs.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreComponentsModule,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonLabel,
        IonList,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreExamplesTabsPage {
    protected readonly rows = Array.from({ length: 40 }, (_, index) => index + 1);
    protected readonly isBusy = signal(false);
    protected readonly showsPeople = signal(true);

    /** Stays in the open menu while it works. */
    protected refresh(close: () => void): void {
        this.isBusy.set(true);
        setTimeout(() => {
            this.isBusy.set(false);
            close();
        }, 1500);
    }
}
