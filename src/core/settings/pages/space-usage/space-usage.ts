import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreDeleteButtonComponent } from '@components/delete-button/delete-button';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CoreNamePipe } from '@pipes/name';
import { CoreBytesToSizePipe } from '@pipes/bytes-to-size';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreStoredSiteSummary } from '@providers/sites/records';
import { CoreDomUtilsProvider } from '@providers/utils/dom';

import { CoreSettingsHelper, CoreSiteStorageUsage } from '../../providers/settings-helper';

/** An account, and what it keeps on the device as far as that could be read. */
type SiteEntry = CoreStoredSiteSummary & Partial<CoreSiteStorageUsage>;

/** What each account keeps on the device, and a way to free it. */
@Component({
    selector: 'page-core-settings-space-usage',
    templateUrl: './space-usage.html',
    styleUrl: '../accounts.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBytesToSizePipe,
        CoreDeleteButtonComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreLoadingComponent,
        CoreNamePipe,
        CoreRefresherComponent,
        IonButton,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreSettingsSpaceUsagePage {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly settings = inject(CoreSettingsHelper);
    private readonly sitesProvider = inject(CoreSitesProvider);

    protected readonly sites = signal<readonly SiteEntry[]>([]);
    protected readonly totalUsage = computed(() => this.sites().reduce((sum, { spaceUsage = 0 }) => sum + spaceUsage, 0));
    protected readonly loaded = signal(false);
    protected readonly currentSiteId = this.sitesProvider.getCurrentSiteId();

    constructor() {
        void this.loadSiteData().finally(() => this.loaded.set(true));
    }

    protected async deleteSiteStorage(site: SiteEntry): Promise<void> {
        // The user may think better of it, and the service tells of failures.
        const usage = await this.settings.deleteSiteStorage(site.siteName, site.id).catch(() => undefined);
        if (usage) {
            this.sites.update((sites) => sites.map((other) => (other.id === site.id ? { ...other, ...usage } : other)));
        }
    }

    protected showInfo(): void {
        void this.domUtils.showAlertTranslated('core.help', 'core.settings.spaceusagehelp');
    }

    protected async loadSiteData(): Promise<void> {
        const sites = await this.sitesProvider.getSortedSites().catch(() => []);
        const usages = await Promise.all(sites.map(({ id }) => this.settings.getSiteSpaceUsage(id).catch(() => undefined)));
        this.sites.set(sites.map((site, index) => ({ ...site, ...usages[index] })));
    }
}
