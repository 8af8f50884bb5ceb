import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonItem } from '@ionic/angular/ion-item';
import { IonList } from '@ionic/angular/ion-list';
import { IonToggle } from '@ionic/angular/ion-toggle';
import { TranslatePipe } from '@ngx-translate/core';

import { CoreEmptyBoxComponent } from '@components/empty-box/empty-box';
import { CorePageComponent } from '@components/page/page';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CorePageContent } from '@navigation/page-content';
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
        <core-page [heading]="'addon.messageoutput_airnotifier.processorsettingsdesc' | translate" [content]="content">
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
        </core-page>
    `,
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreEmptyBoxComponent, CorePageComponent, IonItem, IonList, IonToggle, TranslatePipe],
})
export class AddonMessageOutputAirnotifierDevicesPage {
    protected readonly content = new CorePageContent<readonly ShownDevice[]>(
        () => this.read(),
        'core.unexpectederror',
        () => this.airnotifier.invalidateUserDevices(this.siteId),
    );
    protected readonly devices = this.content.value;

    private readonly airnotifier = inject(AddonMessageOutputAirnotifierProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly pushId = inject(CorePushNotificationsProvider).getPushId();
    private readonly siteId = inject(CoreSitesProvider).getCurrentSiteId();
    private readonly utils = inject(CoreUtilsProvider);

    constructor() {
        void this.content.load();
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

    private async read(): Promise<ShownDevice[]> {
        const devices = await this.airnotifier.getUserDevices(false, this.siteId);

        return devices.map((device) => ({
            ...device,
            description: [device.name, device.model].filter(Boolean).join(' ') || (device.platform ?? ''),
            isThisDevice: !!device.pushid && device.pushid === this.pushId,
        }));
    }

    private change(id: number, changes: Partial<ShownDevice>): void {
        this.devices.update((devices) => devices?.map((device) => (device.id === id ? { ...device, ...changes } : device)));
    }
}
