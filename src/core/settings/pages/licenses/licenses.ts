import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreLinkDirective } from '@directives/link';
import { CoreWSProvider } from '@providers/ws';

import { CoreSettingsLicense, getLicensesUrl, readLicenses } from '../../classes/licenses';

/** The packages that the app is made of, and who made them. */
@Component({
    selector: 'page-core-settings-licenses',
    templateUrl: './licenses.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHeaderComponent,
        CoreLinkDirective,
        CoreLoadingComponent,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreSettingsLicensesPage {
    protected readonly licensesUrl = getLicensesUrl(CoreConfigConstants.versionname, CoreConfigConstants.licensesurl);
    protected readonly licenses = signal<readonly CoreSettingsLicense[]>([]);
    protected readonly loaded = signal(false);
    protected readonly error = signal(false);

    constructor() {
        void this.load(inject(CoreWSProvider));
    }

    private async load(ws: CoreWSProvider): Promise<void> {
        try {
            this.licenses.set(readLicenses(await ws.getText(this.licensesUrl)));
        } catch {
            this.error.set(true);
        }
        this.loaded.set(true);
    }
}
