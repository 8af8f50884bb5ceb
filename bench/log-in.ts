import type { Page } from 'playwright-core';

import { type DemoAccount, demoPassword } from '../demo-site/accounts.ts';

interface Sites {
    getUserToken(siteUrl: string, username: string, password: string): Promise<{ token: string }>;
    newSite(siteUrl: string, token: string): Promise<string>;
}

/** Opens the app with an account of a demo site, as after a login. */
export async function logIn(page: Page, url: string, siteUrl: string, username: DemoAccount): Promise<void> {
    await page.goto(url);
    await page.locator('core-nav .ion-page').first().waitFor({ state: 'attached' });
    await page.evaluate(
        async ([address, name, password]) => {
            // The app offers no way to its services from outside, but its injector knows every one that was made.
            const { injector } = (window as unknown as { appRef: { injector: object } }).appRef;
            const records = (injector as { records: Map<unknown, { value: unknown }> }).records;
            const sites = [...records.values()].find(
                (record) => typeof (record?.value as Partial<Sites> | undefined)?.newSite === 'function',
            )?.value as Sites;
            const { token } = await sites.getUserToken(address, name, password);
            await sites.newSite(address, token);
        },
        [siteUrl, username, demoPassword] as const,
    );
    await page.reload();
}
