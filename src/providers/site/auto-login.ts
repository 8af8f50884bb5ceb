import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { TranslateService } from '@ngx-translate/core';

import type { CoreSite } from '../site';
import { DeviceInAppBrowser, InAppBrowserOptions, InAppBrowserWindow } from '@device/in-app-browser';
import { CoreDomUtils } from '../utils/dom';
import { CoreTimeUtils } from '../utils/time';
import { CoreUtils } from '../utils/utils';
import { isOfHostUser } from './addresses';

const FUNCTION = 'tool_mobile_get_autologin_key';

interface AutoLoginKey {
    autologinurl?: string;
    key?: string;
}

/** Opens pages of the site in a browser with the user logged in already. */
export class CoreSiteAutoLogin {
    /** Seconds that a site lets pass between two keys. */
    static readonly INTERVAL = 360;
    /** How long a note stays before the page opens, in milliseconds. */
    static readonly NOTE_TIME = 3000;

    /** When the last key was had, in seconds. */
    private lastAutoLogin = 0;
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly translate = inject(TranslateService);

    constructor(private readonly site: CoreSite) {}

    async getUrl(url: string, showModal: boolean): Promise<string> {
        const { privateToken } = this.site;
        const isTooSoon =
            this.lastAutoLogin && CoreTimeUtils.instance.timestamp() - this.lastAutoLogin < CoreSiteAutoLogin.INTERVAL;
        if (!privateToken || !this.site.wsAvailable(FUNCTION) || isTooSoon || isOfHostUser(url, this.site.getURL())) {
            return url;
        }

        const modal = showModal ? CoreDomUtils.instance.showModalLoading() : undefined;
        try {
            const { autologinurl, key } = await this.site.write<AutoLoginKey>(
                FUNCTION,
                { privatetoken: privateToken },
                { patient: false },
            );
            if (!autologinurl || !key) {
                return url;
            }
            this.lastAutoLogin = CoreTimeUtils.instance.timestamp();

            return `${autologinurl}?userid=${this.site.getUserId()}&key=${key}&urltogo=${encodeURIComponent(url)}`;
        } catch {
            // The user can still log in on the page.
            return url;
        } finally {
            modal?.dismiss();
        }
    }

    /** Call it within the tap that asks for the page. */
    open(
        inApp: boolean,
        url: string,
        options?: InAppBrowserOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserWindow | undefined> {
        return this.browser.holdWindow(() => this.logInAndOpen(inApp, url, options, alertMessage));
    }

    private async logInAndOpen(
        inApp: boolean,
        url: string,
        options?: InAppBrowserOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserWindow | undefined> {
        const autoLoginUrl = await this.getUrl(url, true);
        if (alertMessage) {
            const alert = await CoreDomUtils.instance.showAlert(
                this.translate.instant('core.notice'),
                alertMessage,
                undefined,
                CoreSiteAutoLogin.NOTE_TIME,
            );
            await firstValueFrom(alert.didDismiss, { defaultValue: undefined });
        }
        if (inApp) {
            return CoreUtils.instance.openInApp(autoLoginUrl, options);
        }
        CoreUtils.instance.openInBrowser(autoLoginUrl);

        return undefined;
    }
}
