import type { Page } from '@playwright/test';

import { expect, logInAs, screen, test } from './support.ts';

/** How often the app is opened for the first time, and again with an account; 20 times of each take some minutes. */
const starts = Number(process.env['E2E_STARTS'] ?? 2);

async function slowDown(page: Page): Promise<void> {
    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: 6 });
}

test(
    'the app comes up on a phone that is six times as slow, for the first time and with an account',
    { tag: '@chromium' },
    async ({ app, site, browser, baseURL }) => {
        test.setTimeout(600_000 + starts * 120_000);
        for (let start = 0; start < starts; start++) {
            const context = await browser.newContext({ baseURL });
            const page = await context.newPage();
            await slowDown(page);
            await page.goto('/');
            await expect(screen(page, 'login-site'), `first start ${start}`).toBeVisible();
            await context.close();
        }

        await logInAs(app, site);
        await slowDown(app);
        for (let start = 0; start < starts; start++) {
            await app.reload();
            await expect(app.locator('.core-course-open').first(), `restart ${start}`).toBeVisible();
        }
    },
);
