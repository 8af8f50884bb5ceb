import { createRequire } from 'node:module';
import { resolve } from 'node:path';

import { TestBed } from '@angular/core/testing';

import { CoreSitesProvider } from '@providers/sites';

import { type DemoAccount, demoPassword } from '../../demo-site/accounts.ts';
import type { DemoSiteOptions, RunningDemoSite } from '../../demo-site/server.ts';

export type { RunningDemoSite };

/** The site is no part of what is built for the tests: it collects its parts from its own folder, where Node finds it. */
const { startDemoSite } = createRequire(resolve('package.json'))('./demo-site/server.ts') as {
    startDemoSite: (options: DemoSiteOptions) => Promise<RunningDemoSite>;
};

export { startDemoSite };

/** Logs an account of a running demo site in, makes it current and gives its id. */
export async function logIn(siteUrl: string, username: DemoAccount = 'student'): Promise<string> {
    const sites = TestBed.inject(CoreSitesProvider);
    const { token, privateToken } = await sites.getUserToken(siteUrl, username, demoPassword);

    return sites.newSite(siteUrl, token, privateToken);
}
