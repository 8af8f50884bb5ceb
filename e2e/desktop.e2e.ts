// The app as people install it: a window and an icon of its own. Only the clicks on notices of the system are made by the flow.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { chromium, type CDPSession, type Page } from '@playwright/test';

import { requireChromium } from '../tools/chromium.ts';
import { serveApp } from '../tools/serve.ts';
import { computer } from './devices.ts';
import { allowNotices } from './notices.ts';
import { offerServices } from './services.ts';
import {
    appIsKept,
    courseButton,
    dialog,
    expect,
    launchWithToken,
    leaveAccount,
    logInAs,
    openActivity,
    openTab,
    screen,
    test as base,
} from './support.ts';

/** What is used here of the service worker's own world. */
declare const registration: ServiceWorkerRegistration;
declare const clients: { openWindow(url: string): Promise<void> };
declare const NotificationEvent: new (type: string, options: { notification: Notification }) => Event;

interface Fixtures {
    folder: string;
    server: Server;
    desktop: Desktop;
}

/** The system, as far as it deals with the installed app. */
class Desktop {
    private readonly session: CDPSession;
    private readonly manifestId: string;

    constructor(session: CDPSession, manifestId: string) {
        this.session = session;
        this.manifestId = manifestId;
    }

    /** Installs the app from its page, and closes that. */
    async install(page: Page): Promise<void> {
        await appIsKept(page);
        const { manifestId } = this;
        await this.session.send('PWA.install', { manifestId, installUrlOrBundleUrl: manifestId });
        await this.session.send('PWA.changeAppUserSettings', { manifestId, displayMode: 'standalone' });
        // The browser itself goes on.
        await page.goto('about:blank');
    }

    /** Starts the app from its icon. Gives what tells one window from another. */
    async start(url?: string): Promise<string> {
        return (await this.session.send('PWA.launch', { manifestId: this.manifestId, url })).targetId;
    }

    async openWith(...files: string[]): Promise<void> {
        await this.session.send('PWA.launchFilesInApp', { manifestId: this.manifestId, files });
    }

    /** Has a window fill the screen. */
    async fillScreen(page: Page): Promise<void> {
        const session = await page.context().newCDPSession(page);
        const { windowId } = await session.send('Browser.getWindowForTarget');
        await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'fullscreen' } });
    }

    /** The number on the icon. */
    async getBadge(): Promise<number> {
        return (await this.session.send('PWA.getOsAppState', { manifestId: this.manifestId })).badgeCount;
    }
}

const test = base.extend<Fixtures, { awake: void }>({
    awake: [
        async ({}, use) => {
            // A process without an open browser ends, although further flows are to run in it.
            const timer = setInterval(() => undefined, 1000);
            await use();
            clearInterval(timer);
        },
        { scope: 'worker', auto: true },
    ],
    folder: async ({}, use) => {
        const folder = mkdtempSync(join(tmpdir(), 'quenlark-'));
        await use(folder);
        rmSync(folder, { recursive: true });
    },
    server: async ({}, use) => {
        const server = await serveApp({ port: 0 });
        await use(server);
        server.close();
        server.closeAllConnections();
    },
    baseURL: async ({ server }, use) => use(`http://localhost:${(server.address() as AddressInfo).port}/`),
    context: async ({ baseURL, folder, launchOptions, locale }, use) => {
        const context = await chromium.launchPersistentContext(join(folder, 'profile'), {
            ...launchOptions,
            executablePath: requireChromium(),
            baseURL,
            locale,
            ...computer,
        });
        await use(context);
        await context.close();
    },
    desktop: async ({ baseURL, context }, use) => use(new Desktop(await context.browser()!.newBrowserCDPSession(), baseURL!)),
});

/** Sends a file as the system does when somebody shares it with the app, and opens the app as it does then. */
async function share(page: Page, name: string): Promise<void> {
    await page.evaluate(async (name) => {
        const body = new FormData();
        body.append('files', new File(['light'], name));
        await fetch('/share', { method: 'POST', body });
    }, name);
    await page.reload();
}

test(
    'the installed app opens without a server, in one window',
    { tag: '@chromium' },
    async ({ app, context, site, server, desktop }) => {
        await logInAs(app, site);
        await courseButton(app).click();
        const readsCourse = (page: Page) =>
            expect(screen(page, 'course-section').getByRole('button', { name: 'Who lives where Page' })).toBeVisible();
        await readsCourse(app);
        await desktop.install(app);

        server.close();
        server.closeAllConnections();
        await context.setOffline(true);
        const opening = context.waitForEvent('page');
        const window = await desktop.start();
        const installed = await opening;
        await courseButton(installed).click();
        await readsCourse(installed);

        expect(await desktop.start()).toBe(window);
        await readsCourse(installed);

        await desktop.fillScreen(installed);
        await expect.poll(() => installed.evaluate(() => matchMedia('(display-mode: fullscreen)').matches)).toBe(true);
        await installed.reload();
        await expect(installed.locator('html.platform-desktop')).toBeVisible();
    },
);

test(
    'a file that is opened with the app goes to the chosen account, and is handed in',
    { tag: '@chromium' },
    async ({ app, context, site, desktop, folder }) => {
        await launchWithToken(app, site, 'teacher');
        await dialog(app).getByRole('button', { name: 'Yes' }).click();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        await leaveAccount(app);
        await screen(app, 'login-sites').getByRole('button', { name: 'Add' }).click();
        await logInAs(app, site);
        // Any page can send a file to a tab.
        await share(app, 'Unasked.jpg');
        await expect.poll(() => app.evaluate(() => caches.has('shared'))).toBe(false);
        await desktop.install(app);

        const file = join(folder, 'Lamps & tides.pdf');
        writeFileSync(file, '%PDF-1.4');
        const opening = context.waitForEvent('page');
        await desktop.openWith(file);
        const installed = await opening;
        const choice = installed.locator('page-core-shared-files-choose-site');
        const choose = async (name: string) => {
            await expect(choice.getByText(name)).toBeVisible();
            await choice.getByRole('button', { name: 'Amara Okafor' }).click();
            await dialog(installed).getByRole('button', { name: 'OK' }).click();
            await expect(dialog(installed)).toHaveCount(0);
        };
        await choose('Lamps & tides.pdf');
        await openTab(installed, 'More');
        await installed.getByText('Preferences', { exact: true }).click();
        const entry = installed.locator('page-core-site-preferences ion-item', { hasText: 'Shared files' });
        await expect(entry).toContainText('1');

        const page = await openActivity(installed, site, 'A letter to the harbour master');
        await page.getByRole('button', { name: 'Add your work' }).click();
        await installed.getByRole('button', { name: 'Add file' }).click();
        await installed.locator('ion-action-sheet').getByRole('button', { name: 'Shared files' }).click();
        await installed
            .locator('page-core-shared-files-list')
            .getByRole('button', { name: /^Lamps/ })
            .click();
        const editor = installed.locator('page-addon-mod-assign-edit');
        await expect(editor.getByText('Lamps & tides.pdf')).toBeVisible();
        await editor.getByRole('button', { name: 'Save', exact: true }).click();
        await dialog(installed).getByRole('button', { name: 'OK', exact: true }).click();
        // Sites leave such signs out of names.
        await expect(page.getByText('Lamps tides.pdf')).toBeVisible();
        await expect(page.locator('.addon-mod-assign-standing')).toContainText('Draft, not submitted');

        // What shows a document is no window of the app, which would be given the next file.
        const shown = context.waitForEvent('page');
        await page.getByText('Lamps tides.pdf').click();
        await (await shown).waitForURL(/\/stored\//);
        const other = join(folder, 'Sails.pdf');
        writeFileSync(other, '%PDF-1.4');
        await desktop.openWith(other);
        await choose('Sails.pdf');

        await share(installed, 'Lamp 100%.jpg');
        await expect(choice.getByText('Lamp 100%.jpg')).toBeVisible();
    },
);

test(
    'something new shows on the icon and as a notice, which leads to it although the app was closed',
    { tag: '@chromium' },
    async ({ app, context, site, desktop }) => {
        const about = 'Which beach shall we clean?';
        await offerServices(context);
        await logInAs(app, site);
        await desktop.install(app);
        const opening = context.waitForEvent('page');
        await desktop.start();
        const installed = await opening;
        await expect(screen(installed, 'mainmenu')).toBeVisible();
        await allowNotices(installed);
        await expect.poll(() => desktop.getBadge()).toBeGreaterThan(0);
        const before = await desktop.getBadge();

        const worker = context.serviceWorkers().find((running) => running.url().includes('/sw.js'))!;
        const countNotices = () => worker.evaluate(async () => (await registration.getNotifications()).length);
        // What is there when the app first looks is not announced.
        await expect(async () => {
            site.control.notify('student', { subject: 'Boots or sandals', component: 'mod_choice', about });
            await installed.evaluate(() =>
                findService<{ forceCronHandlerExecution(name: string): Promise<void> }>(
                    'forceCronHandlerExecution',
                ).forceCronHandlerExecution('AddonNotificationsCronHandler'),
            );
            await expect.poll(countNotices, { timeout: 3000 }).toBe(1);
        }).toPass();
        await expect.poll(() => desktop.getBadge()).toBeGreaterThan(before);

        await installed.close();
        const reopening = context.waitForEvent('page');
        // Without a hand that clicks, the browser lets nobody open a window.
        const address = await worker.evaluate(async () => {
            const [notification] = await registration.getNotifications();
            const opened = new Promise<string>((resolve) => {
                clients.openWindow = async (url) => resolve(url);
            });
            dispatchEvent(new NotificationEvent('notificationclick', { notification }));

            return opened;
        });
        await desktop.start(address);
        await expect(screen(await reopening, 'course-module-index')).toContainText(about);
    },
);
