import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSitePublicConfig } from '../site';
import { CoreConfigConstants } from '@configconstants';
import { DeviceAppWindow } from '@device/app-window';
import { hasBegunAnything } from '@navigation/has-begun';
import { CoreAppProvider } from '@providers/app';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { convertVersionName } from './versions';

const RELOAD_DELAY = 1000;

/** Tells the user that a site needs a newer app, and where to get it. */
@Service()
export class CoreSiteUpdateNotice {
    private readonly app = inject(CoreAppProvider);
    private readonly appWindow = inject(DeviceAppWindow);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);

    isNeeded(config?: CoreSitePublicConfig): boolean {
        const required = config?.tool_mobile_minimumversion;

        return !!required && convertVersionName(required) > convertVersionName(CoreConfigConstants.versionname);
    }

    /** Nobody is thrown out of an exam, or loses what they write. Who goes on learns of it later: this is found out again and again. */
    async mustWait(): Promise<boolean> {
        return this.app.isMainMenuOpen() && (await hasBegunAnything());
    }

    /** @param isLoggingOut Whether the user loses an account's session by this. */
    async show(config: CoreSitePublicConfig, isLoggingOut: boolean): Promise<void> {
        const setupLink = config.tool_mobile_setuplink || undefined;
        const { desktop, mobile } = CoreConfigConstants.appstores;
        // A setup link leads back into the app as it is.
        const downloadUrl = (await this.appWindow.hasUpdate())
            ? undefined
            : this.app.getAppStoreUrl({
                  android: config.tool_mobile_androidappid || undefined,
                  ios: config.tool_mobile_iosappid || undefined,
                  desktop: setupLink ?? desktop,
                  mobile: setupLink ?? mobile,
                  default: setupLink,
              });

        // In a browser, the newest edition is the one that the next start fetches.
        const remedy = downloadUrl ? 'core.download' : 'core.updatenow';
        // Not a question of the account, with which it would close.
        await this.domUtils.showAlertWithOptions({
            title: this.translate.instant('core.updaterequired'),
            message: this.translate.instant('core.updaterequireddesc', { $a: config.tool_mobile_minimumversion }),
            buttons: [
                { text: this.translate.instant(isLoggingOut ? 'core.mainmenu.logout' : 'core.cancel'), role: 'cancel' },
                { text: this.translate.instant(remedy), handler: () => this.update(downloadUrl) },
            ],
        });
    }

    private update(downloadUrl?: string): void {
        if (downloadUrl) {
            this.utils.openInBrowser(downloadUrl);
        } else {
            // Once whoever asked has ended the account's session.
            setTimeout(() => {
                this.appWindow.update().catch(() => this.domUtils.showErrorModal('core.networkerrormsg', true));
            }, RELOAD_DELAY);
        }
    }
}
