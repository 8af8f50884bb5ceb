/*
 * Checks that what packages store in the browser is kept from other packages and goes when it
 * should. fill writes to five kinds of storage on the origin of a package, and findStored lists
 * what is there, asked either in the package's frame or in a page opened without the app. Between
 * the two, the tests delete the account or its storage, or play another package; one test floods
 * the app with cookies instead. Each starts logged in, with the main menu on the screen.
 */
import type { BrowserContext, Frame, Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { play, store } from './stored-packages.ts';
import { appIsKept, expect, goOffline, logInAs, packagesPlay, screen, test } from './support.ts';

/**
 * This and the next two describe the services that findService returns inside the page, with just
 * the members needed here.
 */
interface Sites {
    getCurrentSiteId(): string;
    deleteSite(siteId: string): Promise<void>;
}

interface Settings {
    deleteSiteStorage(siteName: string, siteId: string): Promise<unknown>;
}

interface Player {
    /**
     * Not called here: its name is what findService looks for to find the player.
     */
    isPlayable: unknown;
    getPlace(files: object): { origin: string };
    play(frame: HTMLIFrameElement, url: string): Promise<unknown>;
}

const page = (title: string) => `<!doctype html><title>${title}</title><p>${title}</p>`;

/** Stores something in each way that a page has. */
const fill = (frame: Frame) =>
    frame.evaluate(async () => {
        localStorage.setItem('answers', 'secret');
        document.cookie = 'answers=secret; max-age=1000';
        await (await caches.open('answers')).put('/answers', new Response('secret'));
        await (await navigator.storage.getDirectory()).getFileHandle('answers', { create: true });
        await new Promise((resolve) => {
            // It stays open, as in most pages.
            const request = indexedDB.open('answers');
            // An open connection holds up the deletion of its database until it is closed, so
            // clearing the origin has to cope with that.
            request.onsuccess = resolve;
        });
    });

/** What is stored on the origin of a page. */
const findStored = (frame: Frame | Page) =>
    frame.evaluate(async () => {
        const folder = await navigator.storage.getDirectory();
        // After fill this comes to five entries: 'secret', 'answers=secret', and 'answers' once
        // each from the caches, the databases and the folder.
        const found = [
            localStorage.getItem('answers'),
            document.cookie,
            ...(await caches.keys()),
            ...(await indexedDB.databases()).map(({ name }) => name),
        ];
        for await (const name of folder.keys()) {
            found.push(name);
        }

        // Where nothing is stored, the item is null and the cookies are an empty text; without
        // both, an empty origin gives an empty list.
        return found.filter(Boolean);
    });

/** Looks without the app, until nothing is stored there. The page may leave while it is asked, and can't be closed while it does. */
async function expectNothingLeft(context: BrowserContext, address: string): Promise<void> {
    const visitor = await context.newPage();
    // Any failure in here starts the block again from the address, also one that comes from the
    // page leaving while it is asked.
    await expect(async () => {
        await visitor.goto(address);
        expect(await findStored(visitor)).toEqual([]);
        await visitor.goto('about:blank');
    }).toPass();
}

test.use(packagesPlay);

test.beforeEach(async ({ app, site }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test('what packages have stored goes with their account', async ({ app, context }) => {
    const address = await store(app, 'package/index.html', page('Package'));
    // Either screen may follow: the main menu while the account exists, the login once it has been
    // deleted.
    const restart = async () => {
        await app.reload();
        await expect(screen(app, 'mainmenu').or(screen(app, 'login-site'))).toBeVisible();
    };

    await test.step('when what the account stores is deleted', async () => {
        const frame = await play(app, address);
        await fill(frame);
        // Proves that all five were written; otherwise finding nothing later would say little.
        expect(await findStored(frame)).toHaveLength(5);
        await restart();
        await app.evaluate(() => {
            const siteId = findService<Sites>('getCurrentSiteId').getCurrentSiteId();
            // Not awaited, as the app asks first: the call would wait for an answer that the test
            // gives only after evaluate has returned.
            void findService<Settings>('deleteSiteStorage').deleteSiteStorage('School', siteId);
        });
        await app.getByRole('alertdialog').getByRole('button').last().click();
        await expectNothingLeft(context, frame.url());
    });

    await test.step('when the account is deleted without a network, and the app is closed at once', async () => {
        // Stored once more under the same path, since the step before deleted what the account
        // had; the address from above is used again.
        await store(app, 'package/index.html', page('Package'));
        const frame = await play(app, address);
        await fill(frame);
        await appIsKept(app);
        // So many that no server would answer the app any more.
        await frame.evaluate(() => {
            // What follows the first dot: 'a.b.c' gives 'b.c'. The package's host lies below that
            // of the app, so cookies for this domain go with the app's requests too.
            const domain = location.hostname.slice(location.hostname.indexOf('.') + 1);
            for (let number = 0; number < 40; number++) {
                // Forty times 3900 characters would add about 156,000 to the header of a request.
                document.cookie = `flood${number}=${'x'.repeat(3900)}; domain=${domain}; path=/; max-age=1000`;
            }
        });
        await goOffline(app);
        await app.evaluate(() => {
            const sites = findService<Sites>('getCurrentSiteId');

            // The promise is returned, so the restart comes after deleteSite has settled; what is
            // still there by then has to be cleared by the app that starts next.
            return sites.deleteSite(sites.getCurrentSiteId());
        });
        await restart();
        // Checked while the network is still off, as clearing the cookies must not depend on an
        // answer from the server.
        await expect.poll(() => context.cookies()).toEqual([]);
        await context.setOffline(false);
        await expectNothingLeft(context, frame.url());
    });
});

test('packages that set cookies for the app keep it neither from its files nor from its next build', async ({ app, context }) => {
    const frame = await play(app, await store(app, 'package/index.html', page('Package')));
    await appIsKept(app);
    await frame.evaluate(() => {
        const domain = location.hostname.slice(location.hostname.indexOf('.') + 1);
        for (const path of ['/', '/sw.js']) {
            for (let number = 0; number < 8; number++) {
                document.cookie = `flood${number}=${'x'.repeat(3900)}; domain=${domain}; path=${path}; max-age=1000`;
            }
        }
    });
    // Has the browser fetch the script of the service worker again, and rejects when that fails.
    // The result becomes true because a registration cannot be handed from the page to the test.
    const update = () => navigator.serviceWorker.ready.then((registration) => registration.update()).then(() => true);
    // An update that was under way already may still succeed.
    await expect(() => expect(app.evaluate(update)).rejects.toThrow()).toPass();
    // One that no screen of the app shows.
    expect(await app.evaluate(() => fetch('svg/bowling-ball.svg').then(({ ok }) => ok))).toBe(true);

    // Gathers where the app's own window goes during the reload, leaving out its frames. A detour
    // to get rid of the cookies would leave a second address here.
    const addresses = new Set<string>();
    app.on('framenavigated', (frame) => frame === app.mainFrame() && addresses.add(frame.url()));
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await expect.poll(() => context.cookies()).toEqual([]);
    // Whoever loads the app anew meanwhile gets what is at the address that it has just then.
    expect([...addresses]).toEqual([app.url()]);
    // The same update that failed under the flood goes through now that the cookies are gone.
    expect(await app.evaluate(update)).toBe(true);
});

test('on one origin for all, packages play one after the other and find nothing of each other', async ({ app, context }) => {
    // Gives all packages one origin by replacing getPlace in the running app. A reload would undo
    // it, so none may follow in this test.
    await app.evaluate(() => {
        const player = findService<Player>('isPlayable');
        // Bound to the player, as the replacement calls it on its own, where it would lose its
        // this.
        const getPlace = player.getPlace.bind(player);
        const origin = `${location.protocol}//p${'0'.repeat(32)}.${location.host}`;
        player.getPlace = (files) => ({ ...getPlace(files), origin });
    });
    const [one, two] = [await store(app, 'one/first.html', page('One')), await store(app, 'two/second.html', page('Two'))];
    // Lies beside first.html, so that the relative address window.html leads from there to this
    // page.
    await store(app, 'one/window.html', '<!doctype html><p>Window');
    const single = await store(app, 'single.html', page('Single'));

    const first = await play(app, one);
    await fill(first);
    const [opened] = await Promise.all([
        context.waitForEvent('page'),
        first.evaluate(() => void window.open('window.html', 'window')),
    ]);
    await expect(opened.locator('p')).toHaveText('Window');

    // The second package has the origin that the first has just filled, so an empty list means
    // that it was cleared in between.
    const second = await play(app, two);
    expect(await findStored(second)).toEqual([]);
    expect(first.isDetached()).toBe(true);
    // Windows of a package end with it.
    await expect.poll(() => opened.isClosed()).toBe(true);
    // False both when the answer is an error and when the request fails altogether, since either
    // way the package does not get the file.
    const isFound = (url: string) =>
        fetch(url).then(
            ({ ok }) => ok,
            () => false,
        );
    expect(await second.evaluate(isFound, first.url())).toBe(false);
    // The same once more, followed by a package that is a single file without a folder.
    await fill(second);
    expect(await findStored(await play(app, single))).toEqual([]);

    await test.step('the one that must end for another is there again after a tap', async () => {
        // Plays the first package in a frame outside the viewer, so that the one in the viewer has
        // to make way. The call is not awaited, as the tap below takes the turn from it again.
        await app.evaluate((url) => {
            const frame = document.createElement('iframe');
            document.body.append(frame);
            void findService<Player>('isPlayable').play(frame, url);
        }, one);
        await screen(app, 'viewer-iframe').getByRole('button', { name: 'Open' }).click();
        // Until it is its turn, the other one may still begin.
        const findPages = () => app.frames().filter((frame) => frame.url().endsWith('.html'));
        // The list holds each package page in the app, so one entry shows both that single.html is
        // back and that first.html has ended.
        await expect.poll(() => findPages().map((frame) => frame.url().split('/').at(-1))).toEqual(['single.html']);
        await expect(findPages()[0].locator('p')).toHaveText('Single');
    });
});
