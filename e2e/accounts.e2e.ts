import type { Page } from '@playwright/test';

import { demoPassword, expect, test } from './support.ts';

/** What is used here of what the app offers to programs that drive it. */
declare const appProvider: { getDB(): { countRecords(table: string): Promise<number> } };

const countAccounts = (app: Page) => app.evaluate(() => appProvider.getDB().countRecords('sites_2'));

test('a launch address adds an account only after the user agreed, and for good', async ({ app, site }) => {
    const messages: string[] = [];
    app.on('console', (message) => messages.push(message.text()));
    const answer = await fetch(`${site.url}/login/token.php`, {
        method: 'POST',
        body: new URLSearchParams({ username: 'student', password: demoPassword, service: 'brelvo_mobile_app' }),
    });
    const { token } = (await answer.json()) as { token: string };
    const launch = (attempt: number) =>
        app.evaluate(
            (url) => (window as unknown as { handleOpenURL(url: string): void }).handleOpenURL(url),
            `quenlarkapp://${site.url}?token=${token}&attempt=${attempt}`,
        );

    await launch(1);
    const question = app.getByText(`Do you want to add the account on ${new URL(site.url).host}`);
    await expect(question).toBeVisible();
    await app.getByRole('button', { name: 'Cancel' }).click();
    await expect(question).toBeHidden();
    expect(await countAccounts(app)).toBe(0);

    await launch(2);
    await app.getByRole('button', { name: 'OK' }).click();
    await expect(app.locator('page-core-mainmenu')).toBeVisible();

    await app.reload();
    await expect(app.locator('page-core-mainmenu')).toBeVisible();
    expect(await countAccounts(app)).toBe(1);
    expect(messages.join('\n')).not.toContain(token);
});
