import { inject } from '@angular/core';
import { firstValueFrom } from 'rxjs';
import { TranslateService } from '@ngx-translate/core';

import type { CoreSite } from '../site';
import { CoreError, CoreTimeoutError } from '@classes/error';
import { DeviceInAppBrowser, InAppBrowserOptions, InAppBrowserWindow } from '@device/in-app-browser';
import { readSiteAddress, toDownload } from '@singletons/site-address';
import { CoreDomUtils } from '../utils/dom';
import { promiseWorks, timeoutPromise } from '../utils/promises';
import { CoreTextUtils } from '../utils/text';
import { CoreTimeUtils } from '../utils/time';
import { CoreUtils } from '../utils/utils';
import { CoreBrowserLogins } from './browser-logins';

const FUNCTION = 'tool_mobile_get_autologin_key';

/** Those of plug-ins may show a file whatever they are asked. */
const OWN_SCRIPTS = ['pluginfile.php', 'draftfile.php'];

/** Gives the account's token to the app that its address names, which may be anybody's. */
const TOKEN_PAGE = /^(?:admin\/tool|local)\/mobile\/launch\.php(?:\/|$)/i;

interface AutoLoginKey {
    autologinurl?: string;
    key?: string;
}

interface AskedKey {
    answer: Promise<AutoLoginKey>;
    askedAt: number;
}

/** The end of a host's name that an organisation has for itself; an address made of numbers as it is. */
const getDomain = (host: string): string => (/^[\d.]+$|:/.test(host) ? host : host.split('.').slice(-2).join('.'));

/**
 * Opens pages of the site in a browser with the user logged in already. Nothing else is opened like that: a page that somebody has handed
 * in would act in the user's name. So files of the site come to be saved, and for all other addresses nobody is logged in.
 */
export class CoreSiteAutoLogin {
    /** Seconds that a site lets pass between two keys. */
    static readonly INTERVAL = 360;
    /** How long a note stays before the page opens, in milliseconds. */
    static readonly NOTE_TIME = 3000;
    /** How long a page waits for its key, in milliseconds. Five seconds after a tap, browsers refuse the window that it opens in. */
    static readonly PATIENCE = 4500;
    /** The same where the site is known to be silent. */
    static readonly SHORT_PATIENCE = 2500;
    /** For how long a key surely lets somebody in after it was asked for, in milliseconds. */
    static readonly KEY_LIFE = 60000;

    /** When the last key was had, in seconds. */
    private lastAutoLogin = 0;
    /** A key that came too late for its page, or is still on its way. */
    private late?: AskedKey;
    private readonly logins = inject(CoreBrowserLogins);
    private readonly browser = inject(DeviceInAppBrowser);
    private readonly translate = inject(TranslateService);

    constructor(private readonly site: CoreSite) {}

    /** Fails as `checkUser` does. */
    async getUrl(url: string, showModal: boolean): Promise<string> {
        // For other sites, what opens the window knows whether the user has an account there.
        const isElsewhere = readSiteAddress(url, this.site.getURL())?.kind === 'elsewhere';
        const harmless = isElsewhere ? url : toDownload(url);
        const address = this.isOwn(url) ? await this.findUrl(harmless, showModal) : harmless;
        if (address !== harmless) {
            await this.logins.note(this.site.getURL(), this.site.getId()).catch(() => undefined);
        } else {
            await this.checkUser(url);
        }

        return address;
    }

    /** Whether it is the site that answers, with a page of its own or with a file that it sends as it is asked to. */
    private isOwn(url: string): boolean {
        const address = readSiteAddress(url, this.site.getURL());

        return (
            (address?.kind === 'page' && !TOKEN_PAGE.test(address.path)) ||
            (address?.kind === 'file' && OWN_SCRIPTS.includes(address.script))
        );
    }

    /**
     * An address for a frame. Browsers keep a login there only where app and site are below one domain; elsewhere a key would be lost.
     * Fails as `checkUser` does.
     */
    async getFrameUrl(url: string): Promise<string> {
        if (getDomain(new URL(url).hostname) === getDomain(location.hostname)) {
            return this.getUrl(url, false);
        }
        await this.checkUser(url);

        return url;
    }

    /** Fails, with a text for the user, when a page would open as somebody else who uses the app. */
    async checkUser(url: string): Promise<void> {
        if (!this.isOwn(url)) {
            return;
        }
        const $a = await this.logins.findOther(this.site.getURL(), this.site.getId());
        if ($a) {
            throw new CoreError(CoreTextUtils.instance.toAlertText(this.translate.instant('core.browserofother', { $a })));
        }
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
        const asked = this.canGetKey() ? this.askForKey() : undefined;
        if (!asked) {
            return url;
        }

        const modal = showModal ? CoreDomUtils.instance.showModalLoading() : undefined;
        try {
            const patience = this.site.isSilent() ? CoreSiteAutoLogin.SHORT_PATIENCE : CoreSiteAutoLogin.PATIENCE;
            const { autologinurl, key } = await timeoutPromise(asked.answer, patience);

            return autologinurl && key
                ? `${autologinurl}?userid=${this.site.getUserId()}&key=${key}&urltogo=${encodeURIComponent(url)}`
                : url;
        } catch (error) {
            if (error instanceof CoreTimeoutError) {
                this.late = asked;
                asked.answer.catch(() => (this.late = undefined));
            }

            // The user can still log in on the page.
            return url;
        } finally {
            modal?.dismiss();
        }
    }

    /** Gives none where the site would refuse it. Each key lets somebody in once. */
    private askForKey(): AskedKey | undefined {
        const { late } = this;
        this.late = undefined;
        if (late && performance.now() - late.askedAt < CoreSiteAutoLogin.KEY_LIFE) {
            return late;
        }
        const isTooSoon =
            this.lastAutoLogin && CoreTimeUtils.instance.timestamp() - this.lastAutoLogin < CoreSiteAutoLogin.INTERVAL;

        return isTooSoon ? undefined : { answer: this.requestKey(), askedAt: performance.now() };
    }

    private async requestKey(): Promise<AutoLoginKey> {
        const answer = await this.site.write<AutoLoginKey>(FUNCTION, { privatetoken: this.site.privateToken });
        if (answer.autologinurl && answer.key) {
            this.lastAutoLogin = CoreTimeUtils.instance.timestamp();
        }

        return answer;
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
