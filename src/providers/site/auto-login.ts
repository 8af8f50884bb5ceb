import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { TranslateService } from '@ngx-translate/core';

import type { CoreSite } from '../site';
import { CoreError } from '@classes/error';
import { DeviceInAppBrowser, InAppBrowserOptions, InAppBrowserWindow } from '@device/in-app-browser';
import { CoreDomUtils } from '../utils/dom';
import { promiseWorks } from '../utils/promises';
import { CoreTextUtils } from '../utils/text';
import { CoreTimeUtils } from '../utils/time';
import { CoreUtils } from '../utils/utils';
import { isOfHostUser } from './addresses';
import { CoreBrowserLogins } from './browser-logins';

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
    private readonly logins = inject(CoreBrowserLogins);
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly translate = inject(TranslateService);

    constructor(private readonly site: CoreSite) {}

    /** Fails, with a text for the user, when the page would open as somebody else who uses the app. */
    async getUrl(url: string, showModal: boolean): Promise<string> {
        const address = await this.findUrl(url, showModal);
        if (address !== url) {
            await this.logins.note(this.site.getURL(), this.site.getId()).catch(() => undefined);
        } else if (!isOfHostUser(url, this.site.getURL())) {
            const $a = await this.logins.findOther(this.site.getURL(), this.site.getId());
            if ($a) {
                throw new CoreError(CoreTextUtils.instance.toAlertText(this.translate.instant('core.browserofother', { $a })));
            }
        }

        return address;
    }

    /** Says why a page does not open. Where the account never gets a key, waiting would not help, and the user decides. */
    private async refuse(url: string, reason: string): Promise<string | undefined> {
        if (this.canGetKey()) {
            void CoreDomUtils.instance.showErrorModal(reason);

            return undefined;
        }
        const question = `${reason} ${this.translate.instant('core.confirmopeninbrowser')}`;

        return (await promiseWorks(CoreDomUtils.instance.showConfirm(question))) ? url : undefined;
    }

    private canGetKey(): boolean {
        return !!this.site.privateToken && this.site.wsAvailable(FUNCTION);
    }

    private async findUrl(url: string, showModal: boolean): Promise<string> {
        const isTooSoon =
            this.lastAutoLogin && CoreTimeUtils.instance.timestamp() - this.lastAutoLogin < CoreSiteAutoLogin.INTERVAL;
        if (!this.canGetKey() || isTooSoon || isOfHostUser(url, this.site.getURL())) {
            return url;
        }

        const modal = showModal ? CoreDomUtils.instance.showModalLoading() : undefined;
        try {
            const { autologinurl, key } = await this.site.write<AutoLoginKey>(
                FUNCTION,
                { privatetoken: this.site.privateToken },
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
        const autoLoginUrl = await this.getUrl(url, true).catch((error: Error) => this.refuse(url, error.message));
        if (!autoLoginUrl) {
            return undefined;
        }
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
