import type { Page } from '@playwright/test';

import { demoPassword, dialog, expect, screen, test } from './support.ts';

/** What is used here of what the app offers to programs that drive it. */
declare const appProvider: { getDB(): { getAllRecords(table: string): Promise<object[]> } };

const readAccounts = (app: Page) => app.evaluate(() => appProvider.getDB().getAllRecords('sites_2'));

test('a launch address adds or renews an account only after the user agreed, and for good', async ({ app, site }) => {
    const launch = async () => {
        const answer = await fetch(`${site.url}/login/token.php`, {
            method: 'POST',
            body: new URLSearchParams({ username: 'student', password: demoPassword, service: 'brelvo_mobile_app' }),
        });
        const { token } = (await answer.json()) as { token: string };
        await app.evaluate((url) => window.handleOpenURL!(url), `quenlarkapp://${site.url}?token=${token}&time=${Date.now()}`);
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
