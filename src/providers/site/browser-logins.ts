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
    /** Whether it was in a frame of the app. Few browsers have it in their windows then. */
    isFramed?: boolean;
}

/** Remembers as whom the browser was last logged in to each site: it keeps one login for all accounts of the app. */
@Service()
export class CoreBrowserLogins {
    private readonly config = inject(CoreConfigProvider);

    async note(siteUrl: string, siteId: string, isFramed = false): Promise<void> {
        const others = (await this.read()).filter(
            (login) => !isSameSite(login.siteUrl, siteUrl) || !!login.isFramed !== isFramed,
        );
        await this.config.set(SETTING, JSON.stringify([...others, { siteUrl, siteId, time: Date.now(), isFramed }]));
    }

    /** The name of another account's user, if pages of the site would open as theirs. */
    async findOther(siteUrl: string, siteId: string, isFramed = false): Promise<string | undefined> {
        const logins = (await this.read()).filter((login) => isSameSite(login.siteUrl, siteUrl) && (isFramed || !login.isFramed));
        // Some browsers share the login of their windows with frames, in others these have one of their own.
        const candidates = [logins.at(-1), logins.findLast((login) => login.isFramed)];
        const login = candidates.find((candidate) => candidate && candidate.siteId !== siteId);
        if (!login) {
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
