// The browser's own way back, which scripts cannot press: it passes over entries of the history that were made without a touch.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { chromium, type Page } from '@playwright/test';

import { requireChromium, wholeBrowsers } from '../tools/chromium.ts';
import { expect, logInAs, openTab, screen, test as base } from './support.ts';

/** What an extension of the browser may do. */
declare const chrome: { tabs: { query(what: object): Promise<{ id: number }[]>; goBack(id: number): Promise<void> } };

/** Only an extension presses the browser's back button as people do. */
const EXTENSION = {
    'manifest.json': JSON.stringify({
        manifest_version: 3,
        name: 'Back button',
        version: '1',
        background: { service_worker: 'worker.js' },
    }),
    'worker.js': '',
};

const test = base.extend<{ folder: string; goBack: (presses?: number) => Promise<void> }>({
    folder: async ({}, use) => {
        const folder = mkdtempSync(join(tmpdir(), 'quenlark-'));
        await use(folder);
        rmSync(folder, { recursive: true });
    },
    context: async ({ baseURL, folder, launchOptions, locale, viewport }, use) => {
        const extension = join(folder, 'extension');
        mkdirSync(extension);
        for (const [name, text] of Object.entries(EXTENSION)) {
            writeFileSync(join(extension, name), text);
        }
        const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
            ...launchOptions,
            args: [...launchOptions.args!, `--load-extension=${extension}`, `--disable-extensions-except=${extension}`],
            ignoreDefaultArgs: ['--disable-extensions'],
            executablePath: requireChromium(wholeBrowsers),
            baseURL,
            locale,
            viewport,
        });
        await use(context);
        await context.close();
    },
    goBack: async ({ context }, use) => {
        const extension = context.serviceWorkers()[0] ?? (await context.waitForEvent('serviceworker'));
        await use(async () => {
            await extension.evaluate(async () => {
                const [tab] = await chrome.tabs.query({ active: true });
                await chrome.tabs.goBack(tab.id);
            });
        });
    },
});

const page = (app: Page, number: number) =>
    app.locator('page-core-examples-stack:not(.ion-page-hidden)', { has: app.getByText(`Page ${number}`, { exact: true }) });

test(
    'the way back leads through all that was opened, without a touch between',
    { tag: '@chromium' },
    async ({ app, site, goBack }) => {
        await logInAs(app, site);
        await openTab(app, 'More');
        await app.getByRole('button', { name: 'Parts of the interface' }).click();
        await app.getByRole('button', { name: 'Pages and modals' }).click();
        await page(app, 1).getByText('Open the next page').click();
        await page(app, 2).getByText('Open the next page').click();
        await page(app, 3).getByText('Open a modal').click();
        await expect(page(app, 30)).toBeVisible();

        for (const number of [3, 2, 1]) {
            await goBack();
            await expect(page(app, number)).toBeVisible();
        }
        await goBack();
        await expect(page(app, 1)).toBeHidden();
        await goBack();
        await expect(screen(app, 'mainmenu-more')).toBeVisible();
        await goBack();
        await expect(app.getByRole('tab', { name: 'Home', selected: true })).toBeVisible();
    },
);
