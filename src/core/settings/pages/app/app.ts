import { afterNextRender, ChangeDetectionStrategy, Component, inject, input, linkedSignal, viewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { IonItem } from '@ionic/angular/ion-item';
import { IonLabel } from '@ionic/angular/ion-label';
import { IonList } from '@ionic/angular/ion-list';
import { TranslatePipe } from '@ngx-translate/core';

import { CorePage, pageNamed } from '@navigation/pages';
import { CoreHeaderComponent } from '@components/header/header';
import { CoreIconComponent } from '@components/icon/icon';
import { CoreSplitViewComponent } from '@components/split-view/split-view';
import { DeviceIncomingFiles } from '@device/incoming-files';

/** What can be set for the app on this device, whoever uses it. */
@Component({
    selector: 'page-core-app-settings',
    templateUrl: './app.html',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreHeaderComponent,
        CoreIconComponent,
        CoreSplitViewComponent,
        IonContent,
        IonItem,
        IonLabel,
        IonList,
        TranslatePipe,
    ],
})
export class CoreAppSettingsPage {
    /** The name of the page to show at once. */
    readonly page = input<string>();

    protected readonly selectedPage = linkedSignal(() => this.page());
    protected readonly entries = [
        { page: 'CoreSettingsGeneralPage', icon: 'build-outline', title: 'core.settings.general' },
        { page: 'CoreSettingsSpaceUsagePage', icon: 'pie-chart-outline', title: 'core.settings.spaceusage' },
        { page: 'CoreSettingsSynchronizationPage', icon: 'sync-outline', title: 'core.settings.synchronization' },
        ...(inject(DeviceIncomingFiles).isAvailable()
            ? [{ page: 'CoreSharedFilesListPage', icon: 'folder-outline', title: 'core.sharedfiles.sharedfiles' }]
            : []),
        { page: 'CoreSettingsAboutPage', icon: 'information-circle-outline', title: 'core.settings.about' },
    ];

    private readonly splitView = viewChild.required(CoreSplitViewComponent);

    constructor() {
        afterNextRender(() => {
            const page = this.selectedPage() ?? (this.splitView().isOn() ? 'CoreSettingsGeneralPage' : undefined);
            if (page) {
                this.open(page);
            }
        });
    }

    protected open(page: string): void {
        this.selectedPage.set(page);
        const params = page === 'CoreSharedFilesListPage' ? { manage: true } : undefined;
        void this.splitView().push<CorePage>(pageNamed(page), params);
    }
}
