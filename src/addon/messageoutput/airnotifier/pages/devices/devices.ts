import { ChangeDetectionStrategy, Component, inject, signal } from '@angular/core';
import { IonButtons } from '@ionic/angular/ion-buttons';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonTitle } from '@ionic/angular/ion-title';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { IonToolbar } from '@ionic/angular/ion-toolbar';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreBackButtonComponent } from '@components/back-button/back-button';
import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CoreLoadErrorComponent } from '@components/load-error/load-error';
import { CoreLoadingComponent } from '@components/loading/loading';
import { CoreRefresherComponent } from '@components/refresher/refresher';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreScreen } from '@navigation/screen';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonMessageOutputAirnotifierDevice, AddonMessageOutputAirnotifierProvider } from '../../providers/airnotifier';

interface ShownDevice extends AddonMessageOutputAirnotifierDevice {
    description: string;
    isThisDevice: boolean;
    isUpdating?: boolean;
}

/** The devices to which the site sends notifications. Each can be switched off. */
@Component({
    selector: 'page-addon-messageoutput-airnotifier-devices',
    template: `
        <ion-header>
            <ion-toolbar>
                <ion-buttons slot="start"><core-back-button /></ion-buttons>
                <ion-title>{{ 'addon.messageoutput_airnotifier.processorsettingsdesc' | translate }}</ion-title>
            </ion-toolbar>
        </ion-header>
        <ion-content>
            <core-refresher [disabled]="!devicesLoaded()" (refresh)="$event(refreshDevices())" />
            <core-loading [hideUntil]="devicesLoaded()">
                @if (screen.loadError()) {
                    <core-load-error [message]="screen.loadError()" (retry)="$event(refreshDevices())" />
                } @else {
                    <ion-list class="core-page" lines="full">
                        @for (device of devices(); track device.id) {
                            <ion-item>
                                <ion-toggle
                                    justify="space-between"
                                    [checked]="!!device.enable"
                                    [disabled]="!!device.isUpdating"
                                    (ionChange)="enableDevice(device, $event.detail.checked)"
                                >
                                    <span dir="auto">{{ device.description }}</span>
                                    @if (device.isThisDevice) {
                                        <small class="core-quiet">
                                            · {{ 'addon.messageoutput_airnotifier.thisdevice' | translate }}
                                        </small>
                                    }
                                </ion-toggle>
                            </ion-item>
                        }
                    </ion-list>
                    @if (devices()?.length === 0) {
                        <core-empty-box
                            icon="phone-portrait-outline"
                            [message]="'addon.messageoutput_airnotifier.nodevices' | translate"
                        />
                    }
                }
            </core-loading>
        </ion-content>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [
        CoreBackButtonComponent,
        CoreEmptyBoxComponent,
        CoreLoadErrorComponent,
        CoreLoadingComponent,
        CoreRefresherComponent,
        IonButtons,
        IonContent,
        IonHeader,
        IonItem,
        IonList,
        IonTitle,
        IonToggle,
        IonToolbar,
        TranslatePipe,
    ],
})
export class AddonMessageOutputAirnotifierDevicesPage {
    /** Absent while nobody knows them. */
    protected readonly devices = signal<readonly ShownDevice[] | undefined>(undefined);
    protected readonly devicesLoaded = signal(false);

    private readonly airnotifier = inject(AddonMessageOutputAirnotifierProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly pushId = inject(CorePushNotificationsProvider).getPushId();
    protected readonly screen = new CoreScreen();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        void this.fetchDevices();
    }

    protected async refreshDevices(): Promise<void> {
        await this.utils.ignoreErrors(this.airnotifier.invalidateUserDevices(this.siteId));
        await this.fetchDevices();
    }

    protected async enableDevice(device: ShownDevice, enable: boolean): Promise<void> {
        if (enable === !!device.enable) {
            return;
        }
        this.change(device.id, { enable, isUpdating: true });
        try {
            await this.domUtils.explainSilence(this.airnotifier.enableDevice(device.id, enable, this.siteId));
            this.change(device.id, { isUpdating: false });
            await this.utils.ignoreErrors(this.airnotifier.invalidateUserDevices(this.siteId));
        } catch (error) {
            this.change(device.id, { enable: !enable, isUpdating: false });
            // Also when the user has left meanwhile: the change is lost.
            void this.domUtils.showErrorModalDefault(error, 'core.unexpectederror', true);
        }
    }

    private async fetchDevices(): Promise<void> {
        try {
            const devices = await this.airnotifier.getUserDevices(false, this.siteId);
            this.devices.set(
                devices.map((device) => ({
                    ...device,
                    description: [device.name, device.model].filter(Boolean).join(' ') || (device.platform ?? ''),
                    isThisDevice: !!device.pushid && device.pushid === this.pushId,
                })),
            );
            this.screen.loadError.set('');
        } catch (error) {
            this.screen.showLoadError(error, 'core.unexpectederror', !!this.devices());
        }
        this.devicesLoaded.set(true);
    }

    private change(id: number, changes: Partial<ShownDevice>): void {
        this.devices.update((devices) => devices?.map((device) => (device.id === id ? { ...device, ...changes } : device)));
    }
}
