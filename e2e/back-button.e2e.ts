// The browser's own way back, which scripts cannot press: it passes over entries of the history that were made without a touch.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { chromium, type Page, type Worker } from '@playwright/test';

import { requireChromium } from '../tools/chromium.ts';
import { played } from './scorm-packages.ts';
import { dialog, expect, logInAs, openActivity, openTab, packagesPlay, screen, test as base } from './support.ts';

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

const test = base.extend<{ folder: string; goBack: () => Promise<void> }>({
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
            executablePath: requireChromium(),
            baseURL,
            locale,
            viewport,
        });
        await use(context);
        await context.close();
    },
    goBack: async ({ context }, use) => {
        // The app has a worker too.
        const isExtension = (worker: Worker) => worker.url().startsWith('chrome-extension:');
        const extension =
            context.serviceWorkers().find(isExtension) ??
            (await context.waitForEvent('serviceworker', { predicate: isExtension }));
        await use(async () => {
            await extension.evaluate(async () => {
                const [tab] = await chrome.tabs.query({ active: true });
                await chrome.tabs.goBack(tab.id);
            });
        });
    },
});

test.use(packagesPlay);

const page = (app: Page, number: number) =>
    app.locator('page-core-examples-stack:not(.ion-page-hidden)', { has: app.getByText(`Page ${number}`, { exact: true }) });

test(
    'the way back leads through all that was opened, also when it is pressed quickly',
    { tag: '@chromium' },
    async ({ app, site, goBack }) => {
        await logInAs(app, site);
        await openTab(app, 'More');
        await app.getByRole('button', { name: 'Parts of the interface' }).click();
        await app.getByRole('button', { name: 'Pages and modals' }).click();
        await page(app, 1).getByText('Open the next page').click();
        await page(app, 2).getByText('Open the next page').click();
        await page(app, 3).getByText('Ask before leaving').click();
        await page(app, 3).getByText('Open a modal').click();
        await expect(page(app, 30)).toBeVisible();

        // The second press comes while the modal still moves, and leads on all the same.
        await goBack();
        await goBack();
        await dialog(app).getByRole('button', { name: 'Cancel' }).click();
        await expect(dialog(app)).toBeHidden();
        await goBack();
        await dialog(app).getByRole('button', { name: 'OK' }).click();
        await expect(page(app, 2)).toBeVisible();

        await goBack();
        await goBack();
        await expect(screen(app, 'examples-index')).toBeVisible();
        await goBack();
        await expect(screen(app, 'mainmenu-more')).toBeVisible();
        await goBack();
        await expect(app.getByRole('tab', { name: 'Home', selected: true })).toBeVisible();
    },
);

test('pages that were turned in a package take no press once it is left', { tag: '@chromium' }, async ({ app, site, goBack }) => {
    await logInAs(app, site);
    const activity = await openActivity(app, site, 'A day on the shore');
    const readPlace = () => app.evaluate(() => history.state as unknown);
    const place = await readPlace();
    await activity.getByRole('button', { name: 'Start' }).click();
    for (const name of ['Chapter 2', 'Chapter 3']) {
        const lesson = played(app);
        await expect(lesson.getByText('Welcome to the shore')).toBeVisible();
        await lesson.locator('body').evaluate((body, textContent) => {
            body.prepend(Object.assign(document.createElement('a'), { href: `?${textContent}`, textContent }));
        }, name);
        await lesson.getByText(name).click();
        await expect(lesson.getByText(name)).toHaveCount(0);
    }
    // What is opened above such a page has an entry of its own, behind those of the package.
    await app.getByRole('button', { name: 'Table of contents' }).click();
    const contents = app.locator('page-addon-mod-scorm-toc');
    await contents.getByRole('button', { name: 'Close' }).click();
    await expect(contents).toHaveCount(0);
    await app.locator('page-addon-mod-scorm-player core-back-button').click();
    await expect(activity).toBeVisible();
    // Nobody presses as fast as a flow.
    await expect.poll(readPlace).toEqual(place);
    await goBack();
    await expect(activity).toBeHidden();
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test(
    'the way back leads out of the app after more pages were turned than browsers keep',
    { tag: '@chromium' },
    async ({ app, site, goBack }) => {
        await logInAs(app, site);
        const activity = await openActivity(app, site, 'A day on the shore');
        await activity.getByRole('button', { name: 'Start' }).click();
        await expect(played(app).getByText('Welcome to the shore')).toBeVisible();
        await played(app)
            .locator('body')
            .evaluate((body) => {
                const link = Object.assign(document.createElement('a'), { href: '#0', textContent: 'Turn' });
                link.addEventListener('click', () => (link.href += '0'));
                body.prepend(link);
            });
        for (let turned = 0; turned < 60; turned++) {
            await played(app).getByText('Turn').click();
        }
        await app.locator('page-addon-mod-scorm-player core-back-button').click();
        await expect(activity).toBeVisible();
        await expect.poll(() => app.evaluate(() => history.state as unknown)).toEqual({ steps: 2 });
        await goBack();
        await expect(screen(app, 'course-section')).toBeVisible();
        await goBack();
        await expect(screen(app, 'courses-dashboard')).toBeVisible();
        // The browser has nothing left to go back to: a phone shows its own first screen then.
        await expect(goBack()).rejects.toThrow('Cannot find a next page in history');
    },
);
