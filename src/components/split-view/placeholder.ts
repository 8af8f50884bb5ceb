import { ChangeDetectionStrategy, Component } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';

/** Stands beside a list until something of it is chosen. */
@Component({
    selector: 'page-core-split-view-placeholder',
    template: `
        <ion-content>
            <core-empty-box icon="albums-outline" [message]="'core.emptysplit' | translate" />
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEmptyBoxComponent, IonContent, TranslatePipe],
})
export class CoreSplitViewPlaceholderPage {}
