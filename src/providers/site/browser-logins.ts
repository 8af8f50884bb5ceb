import { inject, Service } from '@angular/core';

import { CoreConfigProvider } from '@providers/config';
import { CoreSites } from '@providers/sites';
import { isSameSite } from '@providers/sites/identity';

const SETTING = 'CoreBrowserLogins';

/** After this time, in milliseconds, sites have ended the login of a browser that nobody used. */
const SESSION_TIME = 8 * 3600_000;

interface BrowserLogin {
    siteUrl: string;
    siteId: string;
    time: number;
}

/** Remembers as whom the browser was last logged in to each site: it keeps one login for all accounts of the app. */
@Service()
export class CoreBrowserLogins {
    private readonly config = inject(CoreConfigProvider);

    async note(siteUrl: string, siteId: string): Promise<void> {
        const others = (await this.read()).filter((login) => !isSameSite(login.siteUrl, siteUrl));
        await this.config.set(SETTING, JSON.stringify([...others, { siteUrl, siteId, time: Date.now() }]));
    }

    /** The name of another account's user, if pages of the site would open as theirs. */
    async findOther(siteUrl: string, siteId: string): Promise<string | undefined> {
        const login = (await this.read()).findLast((known) => isSameSite(known.siteUrl, siteUrl));
        if (!login || login.siteId === siteId) {
            return undefined;
        }
        const other = await CoreSites.instance.getSite(login.siteId).catch(() => undefined);

        return other?.getInfo()?.fullname ?? '?';
    }

    private async read(): Promise<BrowserLogin[]> {
        const stored = await this.config.get<string>(SETTING, '[]').catch(() => '[]');
        const logins = JSON.parse(stored) as BrowserLogin[];

        return logins.filter(({ time }) => Math.abs(Date.now() - time) < SESSION_TIME);
    }
}
