import { afterNextRender, ChangeDetectionStrategy, Component, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { IonSpinner } from '@ionic/angular/ion-spinner';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePage, pageNamed } from '@navigation/pages';
import { CoreScreen } from '@navigation/screen';
import { CoreDeleteButtonComponent } from '@components/delete-button/delete-button';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { CoreSharedFilesProvider } from '@core/sharedfiles/providers/sharedfiles';
import { DeviceIncomingFiles } from '@device/incoming-files';
import { CoreNamePipe } from '@pipes/name';
import { CoreBytesToSizePipe } from '@pipes/bytes-to-size';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';

import { CoreSettingsDelegate, CoreSettingsHandlerData } from '../../providers/delegate';
import { CoreSettingsHelper, CoreSiteStorageUsage } from '../../providers/settings-helper';

/** What can be set for the account in use, and what can be done for it. */
@Component({
    selector: 'page-core-site-preferences',
    templateUrl: './site-preferences.html',
    styleUrl: '../accounts.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBytesToSizePipe,
        CoreDeleteButtonComponent,
        CoreHeaderComponent,
        CoreIconComponent,
        CoreNamePipe,
        CoreSplitViewComponent,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        IonSpinner,
        TranslatePipe,
    ],
})
export class CoreSitePreferencesPage {
    /** The name of the page to show at once. */
    readonly page = input<string>();

    private readonly settings = inject(CoreSettingsHelper);
    private readonly files = inject(CoreSharedFilesProvider);
    private readonly delegate = inject(CoreSettingsDelegate);
    private readonly screen = new CoreScreen();
    private readonly site = inject(CoreSitesProvider).getCurrentSite()!;
    private readonly siteId = this.site.getId();
    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    /** Files that other programs handed to the app. */
    protected readonly sharedFiles: CoreSettingsHandlerData | undefined = inject(DeviceIncomingFiles).isAvailable()
        ? {
              icon: 'folder-outline',
              title: 'core.sharedfiles.sharedfiles',
              page: pageNamed('CoreSharedFilesListPage'),
              params: { manage: true, siteId: this.siteId, hideSitePicker: true },
          }
        : undefined;
    protected readonly sharedFilesCount = signal(0);
    protected readonly handlers = computed(() => [
        ...(this.sharedFiles ? [this.sharedFiles] : []),
        ...this.delegate.getHandlers(),
    ]);
    protected readonly selectedPage = signal<string | undefined>(undefined);
    protected readonly account = signal(this.readAccount());
    protected readonly usage = signal<CoreSiteStorageUsage | undefined>(undefined);
    protected readonly isSynchronizing = computed(() => !!this.settings.getSiteSyncPromise(this.siteId));

    constructor() {
        this.screen.on(CoreEventsProvider.SITE_UPDATED, () => this.refreshData(), this.siteId);
        this.refreshData();
        afterNextRender(() => {
            const page = this.page();
            const [first] = this.handlers();
            if (page) {
                this.openHandler(page);
            } else if (first && this.splitView().isOn()) {
                this.openHandler(first.page, first.params);
            }
        });
    }

    protected openHandler(page: string, params?: CoreSettingsHandlerData['params']): void {
        this.selectedPage.set(page);
        void this.splitView().push<CorePage>(pageNamed(page), params);
    }

    protected async synchronize(): Promise<void> {
        try {
            await this.settings.synchronizeSite(false, this.siteId);
        } catch (error) {
            this.screen.showError(error, 'core.settings.errorsyncsite');
        }
    }

    protected async deleteStorage(): Promise<void> {
        // The user may think better of it, and the service tells of failures.
        const usage = await this.settings.deleteSiteStorage(this.account().siteName, this.siteId).catch(() => undefined);
        this.usage.update((before) => usage ?? before);
    }

    private refreshData(): void {
        this.account.set(this.readAccount());
        void this.settings.getSiteSpaceUsage(this.siteId).then(
            (usage) => this.usage.set(usage),
            () => undefined,
        );
        if (this.sharedFiles) {
            void this.files.getSiteSharedFiles(this.siteId).then(
                ({ length }) => this.sharedFilesCount.set(length),
                () => this.sharedFilesCount.set(0),
            );
        }
    }

    private readAccount(): { siteName: string; siteUrl: string; fullName: string } {
        return {
            siteName: this.site.getSiteName(),
            siteUrl: this.site.getURL(),
            fullName: this.site.getInfo()?.fullname ?? '',
        };
    }
}
