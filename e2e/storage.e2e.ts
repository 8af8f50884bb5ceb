import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { type BrowserContext, chromium, expect, type Page, test } from '@playwright/test';

import { demoPassword } from '../demo-site/accounts.ts';
import { startDemoSite } from '../demo-site/server.ts';
import { useHere } from './support.ts';

/** What of the app's own database is used here; the app offers it to programs that drive it. */
interface Database {
    execute(sql: string): Promise<unknown>;
    insertRecords(table: string, records: object[]): Promise<void>;
    countRecords(table: string): Promise<number>;
}

declare const appProvider: { getDB(): Database };

/** What is used here of the accounts. */
interface Sites {
    getUserToken(url: string, username: string, password: string): Promise<{ token: string; privateToken: string }>;
    newSite(url: string, token: string, privateToken: string): Promise<string>;
    deleteSite(id: string): Promise<void>;
    getSitesIds(): Promise<string[]>;
    getSite(id: string): Promise<{
        getInfo(): { userid: number };
        getDb(): { getFieldSql(sql: string): Promise<number> };
        read(method: string, data: object, preSets?: object): Promise<unknown[]>;
    }>;
}

declare const sites: Sites;
declare const noteStored: (id: string) => Promise<void>;
declare const noteDeleted: (id: string) => Promise<void>;

async function open(page: Page, url = '/'): Promise<void> {
    await page.goto(url);
    await page.waitForFunction(() => 'appProvider' in window);
}

const countNotes = (page: Page) => page.evaluate(() => appProvider.getDB().countRecords('notes'));
const addNote = (page: Page) => page.evaluate(() => appProvider.getDB().insertRecords('notes', [{ text: 'a' }]));

test('one tab at a time has the data, and nothing is lost on the way', async ({ page, context }) => {
    await open(page);
    await page.evaluate(() => appProvider.getDB().execute('CREATE TABLE notes (text)'));
    await addNote(page);
    await page.evaluate(() => appProvider.getDB().insertRecords('notes', []));
    await open(page);
    await expect(countNotes(page)).resolves.toBe(1);
    await expect(useHere(page)).toBeHidden();

    const second = await context.newPage();
    await open(second);
    await expect(second.getByRole('heading', { name: 'Quenlark is open in another tab' })).toBeVisible();
    await useHere(second).click();
    await expect(countNotes(second)).resolves.toBe(1);
    await expect(useHere(second)).toBeHidden();
    await expect(useHere(page)).toBeVisible();

    // What the first tab still writes waits until it has the data again.
    const late = addNote(page);
    await addNote(second);
    await expect(countNotes(second)).resolves.toBe(2);
    await useHere(page).click();
    await late;
    await expect(countNotes(page)).resolves.toBe(3);
    await expect(useHere(second)).toBeVisible();

    // The tab in use is loaded again, and the waiting one does not keep what is free meanwhile.
    await open(page);
    await expect(countNotes(page)).resolves.toBe(3);
    await expect(useHere(second)).toBeVisible();
    await expect(useHere(page)).toBeHidden();

    // Without the other tab there is nothing to ask.
    await page.close();
    await expect(useHere(second)).toBeHidden();
    await expect(countNotes(second)).resolves.toBe(3);
});

test('a slow device is not taken for another tab', async ({ page }) => {
    await page.addInitScript(() => {
        const request = navigator.locks.request.bind(navigator.locks) as (...values: unknown[]) => Promise<unknown>;
        navigator.locks.request = async (...values: unknown[]) => {
            await new Promise((resolve) => setTimeout(resolve, 5000));

            return request(...values);
        };
        const shown: string[] = [];
        Object.assign(window, { shown });
        new MutationObserver(() => shown.push(document.querySelector('.core-store-notice[open]')?.textContent ?? '')).observe(
            document,
            { subtree: true, attributeFilter: ['open'] },
        );
    });
    await open(page);
    await page.evaluate(() => appProvider.getDB().execute('SELECT 1'));
    expect(await page.evaluate(() => (window as unknown as { shown: string[] }).shown.join(''))).toBe('');
});

/** Runs with a browser whose storage lies on the disk, as people have it. */
async function withProfile(work: (context: BrowserContext) => Promise<void>): Promise<void> {
    const profile = await mkdtemp(join(tmpdir(), 'quenlark-e2e-'));
    const context = await chromium.launchPersistentContext(profile, {
        ...test.info().project.use.launchOptions,
        // Killing a tab takes the worker with it, and programs that drive a browser then wait for that one forever.
        serviceWorkers: 'block',
    });
    try {
        await work(context);
    } finally {
        await context.close();
        await rm(profile, { recursive: true, force: true });
    }
}

async function kill(page: Page): Promise<void> {
    // A page that is opened before this one is quite dead may die with it.
    await Promise.all([page.waitForEvent('crash'), page.goto('chrome://crash').catch(() => undefined)]);
}

test('a tab killed in the middle of a batch leaves all of it or nothing', { tag: '@chromium' }, async ({ baseURL }) => {
    const rows = 100_000;
    await withProfile(async (context) => {
        const seen = new Set<number>();
        for (const delay of [20, 80, 150, 220, 300, 400]) {
            const page = await context.newPage();
            await open(page, baseURL);
            await page.evaluate(async (count) => {
                const db = appProvider.getDB();
                await db.execute('DROP TABLE IF EXISTS notes');
                await db.execute('CREATE TABLE notes (text)');
                void db.insertRecords(
                    'notes',
                    Array.from({ length: count }, (_, index) => ({ text: `Note ${index} `.repeat(20) })),
                );
            }, rows);
            await new Promise((resolve) => setTimeout(resolve, delay));
            await kill(page);

            const next = await context.newPage();
            await open(next, baseURL);
            const count = await countNotes(next);
            expect([0, rows]).toContain(count);
            seen.add(count);
            await Promise.all([page.close(), next.close()]);
        }
        // At least one tab died before its batch was written.
        expect(seen).toContain(0);
    });
});

test(
    'a tab killed while accounts and answers are stored loses none, and leaves none half there',
    { tag: '@chromium' },
    async ({ baseURL }) => {
        test.slow();
        const school = await startDemoSite({ port: 0, quiet: true });
        /** Numbers of accounts that were there after a kill. */
        const counts = new Set<number>();

        const killOften = async (context: BrowserContext): Promise<void> => {
            /** The accounts that were stored, and not to be deleted since. */
            const stored = new Set<string>();
            await context.exposeFunction('noteStored', (id: string) => void stored.add(id));
            await context.exposeFunction('noteDeleted', (id: string) => void stored.delete(id));
            let lifetime = 0;

            // It is up to chance which moments the kills meet, so they go on until each was among them.
            for (let kills = 0; kills <= 10 || (counts.size < 3 && kills < 40); kills++) {
                const page = await context.newPage();
                await page.goto(baseURL!);
                await page.locator('page-core-mainmenu, page-core-login-site, page-core-login-sites').first().waitFor();
                const accounts = await page.evaluate(findAccounts);
                expect(accounts).toEqual(expect.arrayContaining([...stored]));
                counts.add(accounts.length);

                const start = performance.now();
                const life = page.evaluate(storeAndDelete, [school.url, demoPassword] as const);
                if (kills) {
                    life.catch(() => undefined);
                    await new Promise((resolve) => setTimeout(resolve, Math.random() * lifetime));
                } else {
                    // The first one lives to its end, which tells how long that takes on this machine.
                    await life;
                    lifetime = performance.now() - start;
                }
                await kill(page);
                await page.close();
            }
        };

        // Five browsers at once, 50 kills in all.
        await Promise.all(Array.from({ length: 5 }, () => withProfile(killOften)));
        await school.close();
        expect([...counts].sort()).toEqual([0, 1, 2]);
    },
);

/** Gives the accounts, and fails if something of one is missing. */
async function findAccounts(): Promise<string[]> {
    const { injector } = (window as unknown as { appRef: { injector: { records: Map<unknown, { value: unknown }> } } }).appRef;
    const services = [...injector.records.values()].map((record) => record?.value as Partial<Sites> | undefined);
    Object.assign(window, { sites: services.find((service) => typeof service?.newSite === 'function') });

    const ids = await sites.getSitesIds();
    for (const id of ids) {
        const site = await sites.getSite(id);
        const broken = await site.getDb().getFieldSql('SELECT COUNT(*) FROM wscache_2 WHERE NOT json_valid(data)');
        const courses = await site.read(
            'core_enrol_get_users_courses',
            { userid: site.getInfo().userid },
            { getFromCache: false, emergencyCache: false },
        );
        if (broken || !courses.length) {
            throw new Error(`The account ${id} is not whole.`);
        }
    }

    return ids;
}

/** Logs two users in and reads, then deletes the account of one. */
async function storeAndDelete([url, password]: readonly [string, string]): Promise<void> {
    for (const username of ['student', 'teacher']) {
        const { token, privateToken } = await sites.getUserToken(url, username, password);
        const id = await sites.newSite(url, token, privateToken);
        void noteStored(id);
        const site = await sites.getSite(id);
        await Promise.all([2, 3, 4].map((courseid) => site.read('core_course_get_contents', { courseid })));
        if (username === 'teacher') {
            await noteDeleted(id);
            await sites.deleteSite(id);
        }
    }
}
