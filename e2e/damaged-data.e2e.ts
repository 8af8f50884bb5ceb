import type { Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { expect, logInAs, screen, test } from './support.ts';

interface Database {
    execute(sql: string): Promise<unknown>;
}

/** What the app offers to programs that drive it. */
declare const appProvider: { forceOffline: boolean; getDB(): Database };
declare const courseProvider: {
    markCompletedManually(module: number, completed: number, course: number): Promise<unknown>;
    getActivitiesCompletionStatus(course: number): Promise<Record<number, { tracking: number; offline?: boolean }>>;
};

const course = 2;
const readStatuses = (app: Page) => app.evaluate((id) => courseProvider.getActivitiesCompletionStatus(id), course);

/** Overwrites a part of the file of each database whose name begins like this, from a page that does not run the app. */
async function damage(app: Page, name: string, start: number, length: number): Promise<void> {
    // What stands only in the log would be lost with it.
    await app.evaluate(async () => {
        const sites = findService<{ getSiteDb(): Promise<Database> }>('getSiteDb');
        const databases = [appProvider.getDB(), await sites.getSiteDb()];
        await Promise.all(databases.map((db) => db.execute('PRAGMA wal_checkpoint(TRUNCATE)')));
    });
    await app.goto('/assets/manifest.webmanifest');
    const count = await app.evaluate(
        async ([name, start, length]) => {
            const root = await navigator.storage.getDirectory();
            const pool = await (await root.getDirectoryHandle('.quenlark-databases')).getDirectoryHandle('.opaque');
            let damaged = 0;
            for await (const file of pool.values()) {
                const text = file.kind === 'file' ? await (await file.getFile()).slice(0, 500).text() : '';
                if (file.kind === 'file' && text.startsWith(name)) {
                    // A log without its beginning counts as none.
                    const isLog = text.slice(0, text.indexOf('\0')).endsWith('-wal');
                    const writable = await file.createWritable({ keepExistingData: true });
                    await writable.write({
                        type: 'write',
                        position: isLog ? 4096 : start,
                        data: new Uint8Array(isLog ? 32 : length).fill(0xff),
                    });
                    await writable.close();
                    damaged += Number(!isLog);
                }
            }

            return damaged;
        },
        [name, start, length] as const,
    );
    expect(count).toBe(1);
}

test('damaged data are explained, and what can be read is saved', async ({ app, site }) => {
    await offerServices(app);
    await app.reload();
    await logInAs(app, site);
    const marked = Object.entries(await readStatuses(app)).flatMap(([id, { tracking }]) => (tracking === 1 ? [+id] : []))[0];
    await app.evaluate(
        ([module, id]) => {
            appProvider.forceOffline = true;

            return courseProvider.markCompletedManually(module, 1, id);
        },
        [marked, course] as const,
    );
    site.control.fail('error500');

    const notice = app.getByRole('heading', { name: 'Some of your stored data was damaged' });
    const goOn = app.getByRole('button', { name: 'Continue' });
    // The very beginning of the account's database, where it says what it is.
    await damage(app, '/Site-', 4096, 100);
    await app.goto('/');
    await expect(notice).toBeVisible();
    await goOn.click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    expect((await readStatuses(app))[marked].offline).toBe(true);

    // All that the list of accounts stands in.
    await damage(app, '/BrelvoMobile', 4096, 8192);
    await app.goto('/');
    await expect(notice).toBeVisible();
    await goOn.click();
    await expect(screen(app, 'login-sites').getByText('Tidewater School')).toBeVisible();
});
