import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { firstValueFrom } from 'rxjs';

import { CoreSitesProvider } from '@providers/sites';
import { isSameSite } from '@providers/sites/identity';
import { CoreStoredSite, CoreStoredSiteSummary } from '@providers/sites/records';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { quoteName } from '@providers/utils/quote-name';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreLoginSignOn } from './sign-on';
import { isForCertainSites } from './site-settings';

/** The end of a host's name, which tells whose it is. In front of it, as in the path, its owner may write the name of any other. */
const DOMAIN = /^(?:[\d.]+|\[.*\])$|[^.]+\.(?:(?:ac|co|com|edu|gov|k12|net|org|sch)\.(?=..$))?[^.]+$|^[^.]+$/;
/** How much is shown of what stands in front of that, and of the path, in characters. */
const MAX_LENGTH = 20;
/** For how many milliseconds people are told who they are. */
const TOLD_TIME = 5000;

/** What is asked about an account. A user of the site who is not known yet has none of the others. */
type Whose = Pick<CoreStoredSite, 'siteUrl'> & Partial<Pick<CoreStoredSite, 'id' | 'info'>>;

/**
 * Says whose site and whose account links, codes and browsers lead to, before anything opens there. Anybody can write a link, and have a
 * server that tells whatever they like: so the app says first what it knows itself.
 */
@Service()
export class CoreLoginQuestions {
    private readonly sites = inject(CoreSitesProvider);
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly translate = inject(TranslateService);
    private readonly signOn = inject(CoreLoginSignOn);

    /**
     * Asks before a site that this device does not know is asked for anything: its plug-ins reach all that the app keeps, which is nothing
     * as long as there is no account. Fails when the user stays away from it. Gives whether there was something to ask.
     *
     * @param agreedUrl What the user has agreed to, and what has led on to this address.
     */
    async confirmSite(siteUrl: string, agreedUrl = ''): Promise<boolean> {
        const isAgreed = !!agreedUrl && this.getHost(agreedUrl) === this.getHost(siteUrl);
        if (isAgreed || isForCertainSites() || !(await this.sites.hasSites()) || (await this.findAccounts(siteUrl)).length) {
            return false;
        }
        const question = this.translate.instant('core.login.isnewsite', { $a: this.nameSite(siteUrl) });
        await this.domUtils.showConfirm(question, undefined, this.translate.instant('core.login.goon'));

        return true;
    }

    /** Fails when it is not the account that the user wants. */
    async confirmAccount(account: Whose): Promise<void> {
        const [yes, no] = [this.translate.instant('core.yes'), this.translate.instant('core.no')];
        await this.domUtils.showConfirm(await this.askWhose(account, 'core.login.isyouraccount'), undefined, yes, no);
    }

    /**
     * Whether the user is the one whose account a browser has brought: it asks nobody whom it knows, and keeps its login when the app is
     * left. Others are led to where that ends, and then log in as themselves. Fails when they do not want to.
     */
    async isUser(account: CoreStoredSite, wantedId?: string): Promise<boolean> {
        const alert = await this.domUtils.showAlertWithOptions({
            message: await this.askWhose(account, 'core.login.isbrowseraccount', wantedId),
            cssClass: 'core-nohead',
            buttons: [
                { text: this.translate.instant('core.login.loginasother'), role: 'other' },
                { text: this.translate.instant('core.yes'), role: 'user' },
            ],
        });
        const { role } = await firstValueFrom(alert.willDismiss);
        if (role === 'user') {
            return true;
        }
        if (role !== 'other') {
            throw this.domUtils.createCanceledError();
        }

        this.utils.openInBrowser(`${account.siteUrl}/login/logout.php`);
        const $a = quoteName(account.info?.fullname);
        await this.domUtils.showConfirm(
            this.translate.instant('core.login.logoutinbrowser', { $a }),
            undefined,
            this.translate.instant('core.login.login'),
        );
        await this.signOn.repeat();

        return false;
    }

    /**
     * For users who may take themselves for somebody else: a notice or a link has led into another account, or their browser, or their
     * old name, had one.
     *
     * @param isLikely Whether it is worth a question. On a device of one person it hardly ever happens.
     */
    tellWhoIsLoggedIn(isLikely = true): void {
        const $a = quoteName(this.sites.getCurrentSite()?.getInfo()?.fullname);
        const text = this.translate.instant('core.login.nowloggedinas', { $a });
        if (!isLikely) {
            this.domUtils.showToast(text, false, TOLD_TIME, '', false);

            return;
        }
        void this.domUtils.showAlert(this.translate.instant('core.notice'), text);
    }

    /** The accounts on exactly this site. */
    async findAccounts(siteUrl: string): Promise<CoreStoredSiteSummary[]> {
        const url = this.urlUtils.formatURL(siteUrl);

        return (await this.sites.getSites()).filter((account) => isSameSite(account.siteUrl, url));
    }

    /**
     * What to ask before somebody gets into an account. People give themselves the names of others, so their numbers tell whether it is
     * another one than before.
     *
     * @param question What to ask if it is not.
     * @param wantedId The account that the user wanted to get into, if that is known.
     */
    private async askWhose({ id, siteUrl, info }: Whose, question: string, wantedId?: string): Promise<string> {
        const accounts = await this.findAccounts(siteUrl);
        const open = accounts.filter((account) => this.sites.isCurrentSite(account.id));
        const isOther = wantedId
            ? id !== wantedId
            : accounts.length > 0 && !(open.length ? open : accounts).some((account) => account.id === id);
        const asked = this.translate.instant(isOther ? 'core.login.isotheraccount' : question, { $a: this.nameSite(siteUrl) });
        const name = quoteName(info?.fullname);

        return `<p>${asked}</p>${name && `<p>${name}</p>`}`;
    }

    /** One host may hold sites of several people, each in a folder of its own. */
    private nameSite(siteUrl: string): string {
        const { hostname: name = '', port = '', pathname = '' } = this.parse(siteUrl) ?? {};
        // With a dot at its end it is the same.
        const hostname = name.replace(/\.$/, '');
        const [domain = ''] = DOMAIN.exec(hostname) ?? [];
        const start = hostname.slice(0, hostname.length - domain.length);
        const path = pathname.replace(/\/+$/, '');
        const [before, owner, after] = [
            // Without a break behind the sign.
            start.length > MAX_LENGTH ? `…\u2060${start.slice(-MAX_LENGTH)}` : start,
            domain + (port && `:${port}`),
            path.length > MAX_LENGTH ? `${path.slice(0, MAX_LENGTH)}…` : path,
        ].map((part) => this.textUtils.escapeHTML(part));

        return `<bdi dir="ltr">${before}<strong>${owner}</strong>${after}</bdi>`;
    }

    private getHost(siteUrl: string): string | undefined {
        return this.parse(siteUrl)?.host.replace(/^www\./, '');
    }

    private parse(siteUrl: string): URL | null {
        return URL.parse(this.urlUtils.formatURL(siteUrl));
    }
}
