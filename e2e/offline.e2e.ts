/*
 * Checks what the service worker keeps on the device: the app without a network, stored files, new
 * builds and languages. Every test serves its own copy of the built app, so that `publish` can
 * turn the copy into a newer build and `stopServer` can take the network away. A new build usually
 * goes through `publish`, then `isInPlace`, which waits until the worker has all of it, and then a
 * reload that must show it. Some tests leave out the wait on purpose, to see the build come
 * straight from the server.
 */
import { cpSync, globSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { RequestListener, Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { expect, type Page, test } from '@playwright/test';

import { startDemoSite } from '../demo-site/server.ts';
import { appFolder, buildWorker, listFiles } from '../tools/build.ts';
import { protectPage } from '../tools/page.ts';
import { serveApp } from '../tools/serve.ts';
import { addSite, appIsKept, dialog, logInAs, openActivity, useDemoSite } from './support.ts';

/**
 * Set anew before each test and read by the helpers below, so they belong to one test at a time.
 */
let folder: string;
let server: Server;
let address: string;

test.beforeEach(async () => {
    folder = mkdtempSync(join(tmpdir(), 'quenlark-'));
    // `publish` rewrites files in place, so it must work on a copy and never on the built app
    // itself.
    cpSync(appFolder, folder, { recursive: true });
    // Port 0 lets the system choose a free one, so the address is known only once the server
    // listens.
    server = await serveApp({ port: 0, folder });
    address = `http://localhost:${(server.address() as AddressInfo).port}/`;
});

test.afterEach(async () => {
    // Some tests have stopped the server themselves. Closing it a second time does no harm, since
    // `close` without a callback does not throw.
    stopServer();
    rmSync(folder, { recursive: true });
});

function stopServer(): void {
    server.close();
    // `close` only turns new connections away. One still in use would go on answering, and the app
    // would not really be without its server.
    server.closeAllConnections();
}

/** Some hosts show no file twice, and say that their answers vary with the browser. */
function behaveLikeOtherHosts(): void {
    const [serve] = server.listeners('request') as RequestListener[];
    // The first listener is taken off and called from the new one; if it stayed, both would answer
    // the same request.
    server.removeAllListeners('request');
    server.on('request', (request, response) => {
        if (request.url === '/index.html') {
            response.writeHead(308, { Location: '/' }).end();

            return;
        }
        // Bound to the original before the method is replaced, or the new one would call itself
        // without end. It expects the headers as the second argument, so the handler has to pass
        // them that way.
        const writeHead = response.writeHead.bind(response) as (status: number, headers: object) => typeof response;
        // The browser's caches compare the headers that `Vary` names, so a file stored for one
        // request may not be found for another with a different `Accept`.
        response.writeHead = ((status: number, headers: object) =>
            writeHead(status, { ...headers, Vary: 'Accept-Encoding, User-Agent, Accept' })) as typeof response.writeHead;
        serve(request, response);
    });
}

/** As the browser does after half a minute. */
async function letWorkerSleep(page: Page): Promise<void> {
    // A stopped worker loses all that it held in memory and is started again by the next request.
    // The commands belong to the protocol of Chromium, hence the tag on the tests that use this.
    const session = await page.context().newCDPSession(page);
    await session.send('ServiceWorker.enable');
    await session.send('ServiceWorker.stopAllWorkers');
    await session.detach();
}

function writeFiles(page: Page, files: Record<string, string>): Promise<void> {
    return page.evaluate(async (files) => {
        // Writes to the private file system of the app's origin. The worker shows a file from here
        // under `/stored/sites/1/` and its name.
        const root = await navigator.storage.getDirectory();
        const sites = await root.getDirectoryHandle('sites', { create: true });
        const folder = await sites.getDirectoryHandle('1', { create: true });
        for (const [name, text] of Object.entries(files)) {
            const writable = await (await folder.getFileHandle(name, { create: true })).createWritable();
            await writable.write(text);
            // The text reaches the file only on closing.
            await writable.close();
        }
    }, files);
}

test(
    'the app opens without a network, and nothing that it keeps runs as its own page',
    { tag: '@chromium' },
    async ({ page }) => {
        // Has to come before the first visit, so that the worker fills its cache from these
        // answers.
        behaveLikeOtherHosts();
        await page.goto(address);
        await appIsKept(page);
        await writeFiles(page, {
            'ünit 1.html': '<script src="unit.js"></script><img src="red%20dot.svg?v=2"><p>Welcome</p>',
            'unit.js': 'parent.API.initialized = true;',
            'red dot.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="12" height="12"><circle r="6" fill="red"/></svg>',
        });
        // The window is called after its first page once the app stands.
        await expect(page).toHaveTitle(/^Welcome to /);

        // From here on, whatever loads comes from the device.
        stopServer();
        await page.reload();
        await expect(page.locator('ion-app')).toBeVisible();
        await expect(page).toHaveTitle(/^Welcome to /);
        await letWorkerSleep(page);
        await page.reload();
        await expect(page.locator('ion-app')).toBeVisible();

        // Packages play elsewhere; here the page would reach everything that the app keeps.
        await page.evaluate(() => {
            // The stored script would set `initialized` on this object if the frame could reach
            // the page around it.
            Object.assign(window, { API: {} });
            const frame = document.createElement('iframe');
            frame.src = '/stored/sites/1/ünit 1.html';
            document.body.append(frame);
        });
        const frame = page.frameLocator('iframe');
        // Shows that the stored page did load. Otherwise the untouched `API` below would prove
        // nothing.
        await expect(frame.getByText('Welcome')).toBeAttached();
        expect(await page.evaluate(() => (window as unknown as { API: object }).API)).toEqual({});

        const part = await page.evaluate(async () => {
            const response = await fetch('/stored/sites/1/unit.js', { headers: { Range: 'bytes=-5' } });

            return [response.status, response.headers.get('Content-Range'), await response.text()];
        });
        // The last five of 30 bytes are those from 25 to 29, `true;`. The server has stopped, so
        // the worker must cut the part out itself.
        expect(part).toEqual([206, 'bytes 25-29/30', 'true;']);
    },
);

test('a stored page in a window of its own cannot reach what the app keeps', async ({ page, context }) => {
    await page.goto(address);
    await appIsKept(page);
    await writeFiles(page, {
        'evil.html':
            '<title>quiet</title><script>try { document.title = "read " + localStorage.length } catch { document.title = "ran" }</script>',
    });
    const other = await context.newPage();
    await other.goto(`${address}stored/sites/1/evil.html`);

    // The title would be "read" and a number if the script reached the storage, and "ran" if it
    // was kept from that. "quiet" means that no script ran at all. `goto` waits for the page to
    // load, so a change would have happened by now.
    await expect(other).toHaveTitle('quiet');
});

/** Puts another build on the server. It names itself in `assets/build.json`, and in its page. Gives its number. */
function publish(name: string, files?: Record<string, string>): number {
    // The number is read from the worker before the loop below replaces it everywhere. Each call
    // counts one further, so builds can be published one after another.
    const build = /\bid:(\d+)/.exec(readFileSync(join(folder, 'sw.js'), 'utf8'))![1];
    const next = String(Number(build) + 1);
    // A script's name changes with its content, and with the names in it.
    const rename = (text: string) => text.replace(/(-[\w-]{5})[\w-]{3}(?=\.js)/g, `$1${next.slice(-3)}`);
    // The compressed copies still hold the old text and could be sent in place of the new files.
    globSync('*.{br,gz}', { cwd: folder }).forEach((copy) => rmSync(join(folder, copy)));
    for (const file of globSync('*.{js,html}', { cwd: folder })) {
        const text = rename(readFileSync(join(folder, file), 'utf8').replaceAll(build, next));
        // Removed before writing, for a file without a hash keeps its name: the other way round,
        // `index.html` would be deleted just after it was written. With build 1234,
        // `main-ABCDEFGH.js` becomes `main-ABCDE234.js`, in its name and wherever it is mentioned.
        rmSync(join(folder, file));
        writeFileSync(join(folder, rename(file)), text);
    }
    // The old policy is taken out, and `protectPage` gets the page once its text is final. The
    // name must consist of word characters, or the next call would not find the attribute and
    // would add a second one.
    const page = readFileSync(join(folder, 'index.html'), 'utf8')
        .replace(/<meta http-equiv="Content-Security-Policy"[^>]*>/, '')
        .replace(/<html( data-build="\w+")?/, `<html data-build="${name}"`);
    writeFileSync(join(folder, 'index.html'), protectPage(page));
    writeFileSync(join(folder, 'assets', 'build.json'), JSON.stringify(name));
    // Comes last, so that the list of files holds the new names and the finished page.
    buildWorker(join(folder, 'sw.js'), { id: Number(next), files: files ?? listFiles(folder) });

    return Number(next);
}

/** Until a build is on the device, and its worker answers for the app. */
async function isInPlace(page: Page, build: number): Promise<void> {
    // Makes the browser look for a new worker now and not when it next sees fit.
    await page.evaluate(() => navigator.serviceWorker.ready.then((registration) => registration.update()));
    const findState = async (build: number) => {
        const { active, waiting, installing } = await navigator.serviceWorker.ready;
        // The entry ending in `?whole=` and the number tells that this build is stored completely.
        const isWhole = (await (await caches.open('app')).keys()).some(({ url }) => url.endsWith(`?whole=${build}`));

        // False as long as a part is missing or another worker is on its way, so the poll goes on
        // until the active one is also done activating.
        return isWhole && !waiting && !installing && active?.state;
    };
    await expect.poll(() => page.evaluate(findState, build)).toBe('activated');
}

test(
    'a new build takes over whole while the old one stands, and the next load has it at once',
    { tag: '@chromium' },
    async ({ page, context }) => {
        const runs = async (name: string) => {
            // The other tab may have the data.
            await expect(page.locator('html')).not.toHaveClass(/core-starting/);
            const other = () => fetch('assets/build.json').then((response) => response.json());
            // The page and a file fetched by it must name the same build; a mixture would give,
            // say, One and Two.
            expect([await page.locator('html').getAttribute('data-build'), await page.evaluate(other)]).toEqual([name, name]);
        };
        const one = publish('One');
        await page.goto(address);
        await isInPlace(page, one);
        // By default a new worker waits until no tab uses the old one. This tab stays open, so the
        // builds must take over without that.
        const other = await context.newPage();
        await other.goto(address);

        // The page is the app at once, whether the worker is awake or not, and never a page that waits for another one.
        for (const [name, prepare] of [
            ['Two', () => undefined],
            ['Three', letWorkerSleep],
        ] as const) {
            const build = publish(name);
            let loads = 0;
            page.on('load', () => loads++);
            await isInPlace(page, build);
            // Getting a build ready must not reload the page under the user. After the reload
            // below the count is exactly 1, so the app has not loaded itself once more.
            expect(loads).toBe(0);
            await prepare(page);
            await page.reload();
            await runs(name);
            expect(loads).toBe(1);
            page.removeAllListeners('load');
        }
        await other.close();

        // What the builds before have left goes.
        await expect.poll(() => page.evaluate(async () => (await caches.keys()).length)).toBe(2);

        // When a site needs the newest one, it comes at once. Then that is also what opens without a network.
        const four = publish('Four');
        await page.evaluate(() => navigator.serviceWorker.controller!.postMessage({ type: 'forget' }));
        // Without `isInPlace` before it, this reload has to fetch the build from the server.
        await page.reload();
        await runs('Four');
        await isInPlace(page, four);
        stopServer();
        await page.reload();
        await runs('Four');
    },
);

test(
    'a build that a site needs comes from the server, also where the device has no room for it and another tab is open',
    { tag: '@chromium' },
    async ({ page, context }) => {
        const site = await startDemoSite({ port: 0, quiet: true });
        // Higher than the app's own version, so the site demands an update.
        site.control.minimumAppVersion('99.0');
        await page.goto(address);
        await appIsKept(page);
        await (await context.newPage()).goto(address);
        const browser = await context.newCDPSession(page);
        // With room for one byte, nothing new can be stored. The old build has to be kept before
        // that, or there would be none to replace.
        await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(address).origin, quotaSize: 1 });
        publish('Two');

        await page.getByRole('button', { name: 'Skip' }).click();
        await addSite(page, site.url);
        const update = dialog(page).getByRole('button', { name: 'Update' });
        await expect(update).toBeVisible();
        await context.setOffline(true);
        // Without a network the update must end in a message, with the old app still usable.
        // Connecting again then brings the same demand.
        await update.click();
        await expect(dialog(page)).toContainText('There was a problem connecting');
        await dialog(page).getByRole('button', { name: 'OK' }).click();
        await context.setOffline(false);
        await page.getByRole('button', { name: 'Connect', exact: true }).click();
        await update.click();
        await expect(page.locator('html')).toHaveAttribute('data-build', 'Two');
        // The worker of the old build does not have it loaded once more, when somebody may be typing already.
        const answer = await page.evaluate(async () => {
            const { active } = await navigator.serviceWorker.ready;
            active!.postMessage({ type: 'claim', build: 2 });

            // The listener is set in the same turn as the message is sent, so the answer cannot
            // slip by. The first message decides: anything but `claimed` fails.
            return new Promise((resolve) => (navigator.serviceWorker.onmessage = ({ data }) => resolve(data.type)));
        });
        expect(answer).toBe('claimed');
        await site.close();
    },
);

test(
    'a new build leaves alone whoever is in the middle of something, and then opens the page that they were on',
    { tag: '@chromium' },
    async ({ page, context }) => {
        const site = await startDemoSite({ port: 0, quiet: true });
        await useDemoSite(context, site);
        // Installed before the app loads, so that its timers run on this clock from the start.
        await page.clock.install();
        const one = publish('One');
        await page.goto(address);
        await page.getByRole('button', { name: 'Skip' }).click();
        await logInAs(page, site);
        await isInPlace(page, one);
        // The second build is ready on the device while the page still runs the first, so only the
        // app's own restraint holds it back.
        await isInPlace(page, publish('Two'));
        // Jumps over 61 minutes at once, firing each timer that is due at most once.
        const workOnPaper = () => page.clock.fastForward('01:01:00');

        for (const [name, player, button] of [
            ['Do you know the tides?', 'page-addon-mod-quiz-player', 'Next'],
            ['Into the harbour at night', 'page-addon-mod-lesson-player', 'The charts'],
        ]) {
            const activity = await openActivity(page, site, name);
            await activity.getByRole('button', { name: /^Start/ }).click();
            await expect(page.locator(player).getByRole('button', { name: button })).toBeVisible();
            // Until it has slid in, nobody is in the middle of it.
            await expect(activity).toBeHidden();
            await workOnPaper();
            // What a window gets when somebody returns to it. The two minutes after it run timer
            // by timer, which gives a delayed reload its chance to happen.
            await page.evaluate(() => window.dispatchEvent(new Event('focus')));
            await page.clock.runFor(2 * 60_000);
            await expect(page.locator(player)).toBeVisible();
            await expect(page.locator('html')).toHaveAttribute('data-build', 'One');
            // The player has to be gone before the next activity, or its work would still count as
            // unfinished.
            await page.locator(player).getByRole('button', { name: 'Back' }).click();
            await expect(page.locator(player)).toHaveCount(0);
        }

        // Here somebody only looks at a page, so after the same hour the new build may load, and
        // must come back to this activity.
        await openActivity(page, site, 'Why there are tides');
        await workOnPaper();
        await expect(page.locator('html')).toHaveAttribute('data-build', 'Two');
        await expect(page.locator('page-core-course-module-index ion-title')).toContainText('Why there are tides');
        await site.close();
    },
);

test('the app speaks the languages that were chosen without a network, and keeps no other', async ({ browser }) => {
    const context = await browser.newContext({ locale: 'ar' });
    const page = await context.newPage();
    // Driven browsers get English, whatever they are set to.
    await page.addInitScript(() => Object.defineProperty(navigator, 'webdriver', { value: false }));
    await page.goto(address);
    await expect(page.locator('html[lang=ar]')).toHaveAttribute('dir', 'rtl');
    await appIsKept(page);
    const listLanguages = () =>
        page.evaluate(async () => {
            // A path with `lang/ar` gives `ar`; files of other kinds give an empty list, which
            // `flatMap` drops.
            const files = await (await caches.open('app')).keys();

            return files.flatMap(({ url }) => /lang\/(\w+)/.exec(url)?.[1] ?? []).sort();
        });
    // English is kept beside the chosen language, and nothing else.
    await expect.poll(listLanguages).toEqual(['ar', 'en']);
    // Somebody tries another.
    await page.evaluate(() => fetch('assets/lang/fi.json').then((response) => response.text()));
    await expect.poll(listLanguages).toEqual(['ar', 'en', 'fi']);

    stopServer();
    await page.reload();
    await expect(page.locator('html[lang=ar]')).toHaveAttribute('dir', 'rtl');
    // The test made this context itself, so no fixture closes it.
    await context.close();
});
