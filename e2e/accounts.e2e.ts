import type { Page } from '@playwright/test';

import { dialog, expect, launchWithToken, screen, test } from './support.ts';

/** What is used here of what the app offers to programs that drive it. */
declare const appProvider: { getDB(): { getAllRecords(table: string): Promise<object[]> } };

const readAccounts = (app: Page) => app.evaluate(() => appProvider.getDB().getAllRecords('sites_2'));

test('a launch address adds or renews an account only after the user agreed, and for good', async ({ app, site }) => {
    const launch = async () => {
        await launchWithToken(app, site);
        await expect(dialog(app)).toContainText(`Do you want to add the account on ${new URL(site.url).host}`);
    };
    const decline = async () => {
        await dialog(app).getByRole('button', { name: 'Cancel' }).click();
        await expect(dialog(app)).toHaveCount(0);
    };

    await launch();
    await decline();
    expect(await readAccounts(app)).toEqual([]);

    await launch();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const accounts = await readAccounts(app);
    expect(accounts).toHaveLength(1);

    // Another login of the same user.
    site.control.expireTokens('student');
    await launch();
    await decline();
    expect(await readAccounts(app)).toEqual(accounts);
});
