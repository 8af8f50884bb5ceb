/*
 * Supplies fixed sample values and two changeable states to a page of examples with numbers,
 * clocks and progress.
 */
import { ChangeDetectionStrategy, Component, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';

import { CoreComponentsModule } from '@components/components.module';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CorePipesModule } from '@pipes/pipes.module';

@Component({
    selector: 'page-core-examples-numbers',
    templateUrl: './numbers.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreComponentsModule,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadingComponent,
        CorePipesModule,
        IonButton,
        IonContent,
    ],
})
export class CoreExamplesNumbersPage {
    /**
     * Whole seconds since 1970, rounded from milliseconds: 1700000000600 becomes 1700000001. It is
     * read once when the page is built and does not move on while the page stays open.
     */
    protected readonly now = Math.round(Date.now() / 1000);
    /**
     * A signal, unlike the plain fields around it, because a later change must reach the view
     * under OnPush.
     */
    protected readonly isRunning = signal(false);
    protected readonly labels = ['Every day', 'Once a week', 'Only before an exam, and then all night', 'Never'];
    protected readonly days = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri'];
    protected readonly progress = signal(35);
}
