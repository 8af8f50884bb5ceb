// The whole way at a school that did what the README says: https, three domains, a browser that keeps what it is given.
import { mkdtempSync, rmSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { chromium } from '@playwright/test';

import { LoginType } from '../src/core/login/constants.ts';
import { buildPlayer } from '../tools/build.ts';
import { serveApp } from '../tools/serve.ts';
import { appUrl, openSchool, packageOrigins, siteUrl, type School } from './school.ts';
import { packageName, played, press, readAttempt } from './scorm-packages.ts';
import { addSite, demoPassword, dialog, expect, goOffline, openActivity, screen, test as base } from './support.ts';

/**
 * Playwright ends fixtures in the reverse order of their needs, which it reads from the names in
 * the first parameter. So the context closes first, then the school with its server, and only then
 * does the folder go, which holds the browser's profile and the built player.
 */
const test = base.extend<{ folder: string; school: School }>({
    baseURL: appUrl,
    siteOptions: { publicUrl: siteUrl },
    folder: async ({}, use) => {
        const folder = mkdtempSync(join(tmpdir(), 'quenlark-'));
        await use(folder);
        rmSync(folder, { recursive: true });
    },
    school: async ({ folder }, use) => {
        const school = await openSchool();
        const player = join(folder, 'player');
        buildPlayer(player, appUrl);
        // Port 0 lets the system pick a free one, so the number is known only once the server
        // listens. Until `connect` has it, the school forwards requests for the app to port 0.
        const server = await serveApp({ port: 0, player });
        school.connect('app', (server.address() as AddressInfo).port);
        await use(school);
        school.close();
        server.close();
        server.closeAllConnections();
    },
    context: async (
        { deviceScaleFactor, folder, hasTouch, isMobile, launchOptions, locale, school, userAgent, viewport },
        use,
    ) => {
        // A persistent context keeps its profile in the folder and is started apart from
        // Playwright's own browser. The launch options and those of the device have to be handed
        // over here, or the project's settings would not reach it.
        const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
            ...launchOptions,
            args: [
                ...launchOptions.args!,
                ...school.args,
                // Some Chromium gives pages of other domains no storage until people allow it in its settings.
                '--disable-features=TrackingProtection3pcd',
            ],
            baseURL: appUrl,
            deviceScaleFactor,
            hasTouch,
            isMobile,
            locale,
            userAgent,
            viewport,
        });
        // The script runs in each new document, frames included, before the page's own scripts.
        // The condition leaves out frames and pages such as `about:blank`, which have no storage
        // to write to. The origins come as an argument, since the function goes to the browser as
        // text and sees no variable from here.
        await context.addInitScript((origins) => {
            if (window === window.top && location.protocol.startsWith('http')) {
                localStorage.setItem('quenlark-package-origins', origins);
            }
        }, packageOrigins);
        await use(context);
        await context.close();
    },
    site: async ({ school, site }, use) => {
        school.connect('site', site.port);
        site.control.allowAppPage(`${appUrl}/assets/sign-on/return.html`);
        await use(site);
    },
});

test(
    'a learner signs on, reads, plays a package and hands in a photo, with and without a network',
    { tag: '@chromium' },
    async ({ app, context, site }) => {
        // Only the path is kept, so a failing test prints no token:
        // `/pluginfile.php/5/a.png?token=x` is noted as `/pluginfile.php/5/a.png`. The listener
        // hangs on the context, so requests of the login window are looked at too.
        const withToken: string[] = [];
        context.on('request', (request) => {
            if (/pluginfile\.php.*[?&]token=/.test(request.url())) {
                withToken.push(new URL(request.url()).pathname);
            }
        });

        await test.step('the login of the site leads back to the app', async () => {
            site.control.setPublicConfig('typeoflogin', LoginType.browser);
            await addSite(app, new URL(siteUrl).host);
            const opening = context.waitForEvent('page');
            await dialog(app).getByRole('button', { name: 'OK' }).click();
            const login = await opening;
            await login.getByLabel('Username').fill('student');
            await login.getByLabel('Password').fill(demoPassword);
            await login.getByRole('button', { name: 'Log in' }).click();
            await expect(screen(app, 'mainmenu')).toBeVisible();
        });

        await test.step('pictures of the site show, and stay', async () => {
            const picture = (await openActivity(app, site, 'Who lives where')).locator('img[src]').first();
            // `complete` is true for a picture that failed as well, so its width has to tell. The
            // locator looks the picture up anew each time, which is why the same check serves
            // after the reload.
            const isSeen = () => picture.evaluate((image: HTMLImageElement) => image.complete && image.naturalWidth > 0);
            await expect.poll(isSeen).toBe(true);
            await goOffline(app);
            await app.reload();
            await openActivity(app, site, 'Who lives where');
            await expect.poll(isSeen).toBe(true);
            await context.setOffline(false);
        });

        await test.step('a page on http shows where it is on https too, and otherwise there is its address', async () => {
            const [secure, other] = ['http://film.example/', 'http://nowhere.invalid/film'];
            const content = `<iframe src="${secure}"></iframe><iframe src="${other}"></iframe>`;
            site.control.changeModule(site.control.findModule('A pasted page'), { content });
            const page = await openActivity(app, site, 'A pasted page');
            // This also says that the second frame is gone, as the check fails when the locator
            // finds more than one.
            await expect(page.locator('iframe')).toHaveAttribute('src', 'https://film.example/');
            await expect(page.getByRole('button', { name: other })).toBeVisible();
        });

        await test.step('a package plays on its own domain, and its score arrives', async () => {
            const page = await openActivity(app, site, packageName);
            await page.getByRole('button', { name: 'Start' }).click();
            await expect(played(app).getByText('Page 1 of 3')).toBeVisible();
            await press(played(app), 'Next');
            // The place counts from 0: one tap leads from page 1 to page 2, and the site must then
            // hold '1'.
            const readPlace = async () => (await readAttempt(site, packageName))[1]['cmi.core.lesson_location'];
            await expect.poll(readPlace).toBe('1');
            await app.locator('page-addon-mod-scorm-player core-back-button').click();
        });

        await test.step('a photo arrives', async () => {
            const page = await openActivity(app, site, 'A letter to the harbour master');
            await page.getByRole('button', { name: 'Add your work' }).click();
            const form = app.locator('page-addon-mod-assign-edit');
            await form.getByRole('button', { name: 'Add file' }).click();
            const choosing = app.waitForEvent('filechooser');
            await app.locator('ion-action-sheet').getByRole('button', { name: 'Choose a file' }).click();
            // The bytes are no real picture; only the name and the type make it one. Three million
            // of them give the upload some size.
            await (await choosing).setFiles({ name: 'lamp.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(3_000_000, 7) });
            await form.getByRole('button', { name: 'Save', exact: true }).click();
            await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
            await expect(page.getByRole('button', { name: /^lamp\.jpg/ })).toBeVisible();
            await expect(page).toContainText('Draft, not submitted');
        });

        // The token opens the whole account. Addresses hold a key that opens files alone.
        expect(withToken).toEqual([]);
    },
);
