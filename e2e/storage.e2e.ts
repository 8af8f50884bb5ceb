import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { chromium, expect, Page, test } from '@playwright/test';

/** What of the app's own database is used here; the app offers it to programs that drive it. */
interface Database {
    execute(sql: string): Promise<unknown>;
    insertRecords(table: string, records: object[]): Promise<void>;
    countRecords(table: string): Promise<number>;
}

declare const appProvider: { getDB(): Database };

async function open(page: Page, url = '/'): Promise<void> {
    await page.goto(url);
    await page.waitForFunction(() => 'appProvider' in window);
}

const countNotes = (page: Page) => page.evaluate(() => appProvider.getDB().countRecords('notes'));
const addNote = (page: Page) => page.evaluate(() => appProvider.getDB().insertRecords('notes', [{ text: 'a' }]));
const useHere = (page: Page) => page.getByRole('button', { name: 'Use Quenlark here' });

test('one tab at a time has the data, and nothing is lost on the way', async ({ page, context }) => {
    await open(page);
    await page.evaluate(() => appProvider.getDB().execute('CREATE TABLE notes (text)'));
    await addNote(page);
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

    // Without the other tab there is nothing to ask.
    await page.close();
    await second.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect(useHere(second)).toBeHidden();
    await expect(countNotes(second)).resolves.toBe(3);
});

test('a tab killed in the middle of a batch leaves all of it or nothing', async ({ baseURL }) => {
    const rows = 100_000;
    const profile = await mkdtemp(join(tmpdir(), 'quenlark-e2e-'));
    const context = await chromium.launchPersistentContext(profile, test.info().project.use.launchOptions);
    try {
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
            await page.goto('chrome://crash').catch(() => undefined);

            const next = await context.newPage();
            await open(next, baseURL);
            const count = await countNotes(next);
            expect([0, rows]).toContain(count);
            seen.add(count);
            await Promise.all([page.close(), next.close()]);
        }
        // At least one tab died before its batch was written.
        expect(seen).toContain(0);
    } finally {
        await context.close();
        await rm(profile, { recursive: true, force: true });
    }
});
