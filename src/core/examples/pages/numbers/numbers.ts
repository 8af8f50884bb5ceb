import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToolbar } from '@ionic/angular/ion-toolbar';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreComponentsModule } from '@components/components.module';
import { CorePipesModule } from '@pipes/pipes.module';

@Component({
    selector: 'page-core-examples-numbers',
    templateUrl: './numbers.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreComponentsModule,
        CorePipesModule,
        IonButton,
        IonButtons,
        IonContent,
        IonHeader,
        IonTitle,
        IonToolbar,
    ],
})
export class CoreExamplesNumbersPage {
    protected readonly now = Math.round(Date.now() / 1000);
    protected readonly isRunning = signal(false);
    protected readonly labels = ['Every day', 'Once a week', 'Only before an exam, and then all night', 'Never'];
    protected readonly days = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri'];
    protected readonly progress = signal(35);
}
