import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';

import { type DemoAccount, demoPassword } from '../../demo-site/accounts.ts';

export { type RunningDemoSite, startDemoSite } from '../../demo-site/server.ts';

/** Logs an account of a running demo site in, makes it current and gives its id. */
export async function logIn(siteUrl: string, username: DemoAccount = 'student'): Promise<string> {
    const sites = TestBed.inject(CoreSitesProvider);
    const { token, privateToken } = await sites.getUserToken(siteUrl, username, demoPassword);

    return sites.newSite(siteUrl, token, privateToken);
}
