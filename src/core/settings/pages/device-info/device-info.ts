import { ChangeDetectionStrategy, Component, computed, inject, signal } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { IonButton } from '@ionic/angular/ion-button';
import { Platform } from '@ionic/angular/platform';
import { TranslatePipe, TranslateService } from '@ngx-translate/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreIconComponent } from '@components/icon/icon';
import { CorePageComponent } from '@components/page/page';
import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { DeviceInformation } from '@device/information';
import { DeviceNetwork } from '@device/network';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreLangProvider } from '@providers/lang';
import { CoreLocalNotificationsProvider } from '@providers/local-notifications';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

const SYSTEM_NAMES: Partial<Record<DeviceInformation['system'], string>> = {
    android: 'Android',
    ios: 'iOS',
    linux: 'Linux',
    mac: 'macOS',
    windows: 'Windows',
};

/** What somebody who helps with a problem has to know. */
@Component({
    selector: 'page-core-settings-device-info',
    templateUrl: './device-info.html',
    styleUrl: './device-info.scss',
    changeDetection: ChangeDetectionStrategy.OnPush,
    imports: [CoreIconComponent, CorePageComponent, IonButton, TranslatePipe],
})
export class CoreSettingsDeviceInfoPage {
    private readonly app = inject(CoreAppProvider);
    private readonly device = inject(DeviceInformation);
    private readonly files = inject(CoreFileProvider);
    private readonly notifications = inject(CoreLocalNotificationsProvider);
    private readonly platform = inject(Platform);
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly site = inject(CoreSitesProvider).getCurrentSite();
    private readonly translate = inject(TranslateService);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly networkChange = toSignal(inject(DeviceNetwork).onchange());

    private readonly language = signal('');
    private readonly fileSystemRoot = signal('');

    /** What is known, each with the last part of the key of its name. */
    protected readonly facts = computed(() => {
        const { versionname, versioncode, compilationtime, lastcommit, languages } = CoreConfigConstants;
        const language = this.language();
        const facts: Record<string, string | number | undefined> = {
            versionname,
            versioncode,
            compilationtime: compilationtime && new Date(compilationtime).toISOString(),
            lastcommit,
            siteurl: this.site?.getURL(),
            siteid: this.site?.getId(),
            siteversion: this.site?.getInfo()?.release,
            networkstatus: this.getNetworkStatus(),
            wificonnection: this.say(this.app.isWifi()),
            localnotifavailable: this.say(this.notifications.isAvailable()),
            pushid: this.pushNotifications.getPushId(),
            devicetype: this.translate.instant(`core.settings.devicetype-${this.getDeviceType()}`),
            deviceos: this.getSystemName(),
            osversion: this.device.systemVersion,
            model: this.device.model,
            uuid: this.device.uuid,
            bridgeversion: this.device.bridgeVersion,
            currentlanguage: language && `${languages[language] ?? ''} (${language})`,
            browserlanguage: navigator.language,
            screen: `${innerWidth}x${innerHeight} (${screen.width}x${screen.height})`,
            filesystemroot: this.fileSystemRoot(),
            locationhref: location.href.replace(/#.*/, ''),
            useragent: navigator.userAgent,
        };

        return Object.entries(facts).flatMap(([name, value]) => (value ? [{ name, value: String(value) }] : []));
    });

    constructor() {
        void inject(CoreLangProvider)
            .getCurrentLanguage()
            .then((code) => this.language.set(code));
        if (this.files.isAvailable()) {
            void this.files.getBasePath().then(
                (path) => this.fileSystemRoot.set(path),
                () => undefined,
            );
        }
    }

    protected copy(): void {
        const lines = this.facts().map(({ name, value }) => `${this.translate.instant(`core.settings.${name}`)}: ${value}`);
        void this.utils.copyToClipboard(lines.join('\n'));
    }

    private getNetworkStatus(): string {
        this.networkChange();

        return this.translate.instant(this.app.isOnline() ? 'core.online' : 'core.settings.offline');
    }

    private say(isSo: boolean): string {
        return this.translate.instant(isSo ? 'core.yes' : 'core.no');
    }

    private getDeviceType(): string {
        if (this.app.isMobile()) {
            return this.platform.is('tablet') ? 'tablet' : 'phone';
        }

        return this.device.shell;
    }

    private getSystemName(): string {
        return (
            SYSTEM_NAMES[this.device.system] ??
            /\(([^)]*)\)/.exec(navigator.userAgent)?.[1] ??
            this.translate.instant('core.unknown')
        );
    }
}
