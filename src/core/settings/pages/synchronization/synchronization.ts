import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreScreen } from '@navigation/screen';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { DeviceNetwork } from '@device/network';
import { CoreNamePipe } from '@pipes/name';
import { CoreConfigProvider } from '@providers/config';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreStoredSiteSummary } from '@providers/sites/records';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreConstants } from '@singletons/constants';

import { CoreSettingsHelper } from '../../providers/settings-helper';

/** When accounts are synchronised, and a way to do it now. */
@Component({
    selector: 'page-core-settings-synchronization',
    templateUrl: './synchronization.html',
    styleUrl: '../accounts.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadingComponent,
        CoreNamePipe,
        IonButton,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        IonSpinner,
        IonToggle,
        TranslatePipe,
    ],
})
export class CoreSettingsSynchronizationPage {
    private readonly config = inject(CoreConfigProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly settings = inject(CoreSettingsHelper);
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly screen = new CoreScreen();

    protected readonly sites = signal<readonly CoreStoredSiteSummary[]>([]);
    protected readonly sitesLoaded = signal(false);
    protected readonly currentSiteId = this.sitesProvider.getCurrentSiteId();
    /** Without that, the switch would promise what nobody can keep. */
    protected readonly tellsWifi = inject(DeviceNetwork).tellsType;
    protected readonly syncOnlyOnWifi = signal(false);

    constructor() {
        this.screen.on(CoreEventsProvider.SITE_UPDATED, () => void this.loadSites());
        void Promise.all([
            this.loadSites(),
            // Known before it can be changed, or the switch would turn back.
            this.config.isSyncOnlyOnWifi().then((isOn) => this.syncOnlyOnWifi.set(isOn)),
        ]).finally(() => this.sitesLoaded.set(true));
    }

    protected isSynchronizing(siteId: string): boolean {
        return !!this.settings.getSiteSyncPromise(siteId);
    }

    protected async synchronize(siteId: string): Promise<void> {
        try {
            await this.settings.synchronizeSite(false, siteId);
        } catch (error) {
            this.screen.showError(error, 'core.settings.errorsyncsite');
        }
    }

    protected changeSyncOnlyOnWifi(isOn: boolean): void {
        this.syncOnlyOnWifi.set(isOn);
        void this.config.set(CoreConstants.SETTINGS_SYNC_ONLY_ON_WIFI, isOn ? 1 : 0);
    }

    protected showInfo(): void {
        void this.domUtils.showAlertTranslated('core.help', 'core.settings.synchronizenowhelp');
    }

    private async loadSites(): Promise<void> {
        this.sites.set(await this.sitesProvider.getSortedSites().catch(() => this.sites()));
    }
}
