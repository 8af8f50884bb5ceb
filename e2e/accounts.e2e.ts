import type { Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { dialog, expect, launchWithToken, logInAs, screen, test } from './support.ts';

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

test('nothing on the device holds the keys of a deleted account', async ({ app, site }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const findKeys = () =>
        app.evaluate(async (keys) => {
            const found: string[] = [];
            const search = async (folder: FileSystemDirectoryHandle): Promise<void> => {
                for await (const entry of (folder as unknown as { values(): AsyncIterable<FileSystemHandle> }).values()) {
                    if (entry.kind === 'directory') {
                        await search(entry as FileSystemDirectoryHandle);
                    } else {
                        const text = await (await (entry as FileSystemFileHandle).getFile()).text();
                        found.push(...keys.filter((key) => text.includes(key)).map(() => text.slice(0, 30).split('\0')[0]));
                    }
                }
            };
            await search(await navigator.storage.getDirectory());

            return found;
        }, site.control.secrets());
    expect((await findKeys()).length).toBeGreaterThan(0);

    await app.evaluate(async () => {
        const sites = findService<{ getCurrentSiteId(): string; deleteSite(id: string): Promise<void> }>('deleteSite');
        await sites.deleteSite(sites.getCurrentSiteId());
    });
    expect(await findKeys()).toEqual([]);
});
