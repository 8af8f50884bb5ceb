/*
 * Stores web pages and archives on the device, plays them in the app and checks what they can and
 * cannot do there. Each test offers the app's services to the page, logs in and reloads before it
 * stores anything. What is stored comes back as an address, which is then played in a frame that
 * the test looks into. The tests cover playing offline, separation between packages, embedded
 * documents, framesets, links that lead out to the site, and openings that no tap asked for.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';

import { strToU8, zipSync, type Zippable } from 'fflate';

import { offerServices } from './services.ts';
import { play, store } from './stored-packages.ts';
import { dialog, documentArrives, expect, goOffline, logInAs, packagesPlay, screen, test } from './support.ts';

/**
 * The members of the app's service that are called from inside the page. findService is given the
 * name isPlayable to look the service up by, so that member is declared although nothing here
 * calls it.
 */
interface Player {
    isPlayable: unknown;
    play(frame: HTMLIFrameElement, url: string): Promise<unknown>;
    prepare(url: string): Promise<void>;
}

const film = new Uint8Array(readFileSync(join(import.meta.dirname, '../demo-site/school/films/tides.webm')));

test.use(packagesPlay);

test('a package plays without a network, and reaches neither the app nor another package', async ({ app, site, context }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();

    // The archive holds 3005 entries: five named ones and 3000 small pages. The start page has a
    // space in its name, so its address needs %20. Its inline script reads data.xml with a
    // synchronous request and then writes the count from scripts/0.js beside it, so the text "3000
    // read at once" appears only if both the script and the request were answered.
    const files: Zippable = {
        'start page.html': strToU8(`<!doctype html><title>Course</title><link rel="stylesheet" href="styles/all.css">
            <script src="scripts/0.js"></script><p id="count"></p><video controls src="film.webm"></video>
            <a id="site" href="${site.url}/mod/page/view.php?id=${site.control.findModule('Who lives where')}">More</a>
            <a id="next" href="pages/1.html" target="_top">Next</a>
            <script>const request = new XMLHttpRequest(); request.open('GET', 'data.xml', false); request.send();
            document.getElementById('count').textContent = count + ' ' + request.responseXML.documentElement.textContent;</script>`),
        'data.xml': strToU8('<data>read at once</data>'),
        'styles/all.css': strToU8('p { color: rgb(1, 2, 3) }'),
        'scripts/0.js': strToU8('var count = 3000;'),
        // Compressed inside, so it must be unpacked to be wound forward.
        'film.webm': film,
        ...Object.fromEntries(Array.from({ length: 3000 }, (_, index) => [`pages/${index}.html`, strToU8(`Page ${index}`)])),
    };
    // For an archive the returned address stands for the whole of it, and the path of a page
    // inside is appended. For a plain file it is the address of that file and is played as it is.
    const archive = await store(app, 'package.zip', zipSync(files));
    const other = await store(app, 'other/index.html', '<!doctype html><title>Other</title><p>Other');
    await store(app, 'other/data.txt', 'of the other');
    const single = await store(app, 'single.html', '<!doctype html><title>Single</title><p>Single');

    await test.step('offline, after a restart', async () => {
        // What was never played is made ready by its download.
        await expect((await play(app, other)).locator('p')).toHaveText('Other');
        await app.evaluate(
            (urls) => Promise.all(urls.map((url) => findService<Player>('isPlayable').prepare(url))),
            [`${archive}/start%20page.html`, single],
        );
        // Preparing has to be finished before the network goes. The reload then drops what the
        // running app held in memory, so the start page must come from what the device keeps.
        await goOffline(app);
        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();

        const page = await play(app, `${archive}/start%20page.html`);
        await expect(page.locator('#count')).toHaveText('3000 read at once');
        await expect(page.locator('#count')).toHaveCSS('color', 'rgb(1, 2, 3)');
    });

    await test.step('a film in it can be wound forward', async () => {
        const page = await play(app, `${archive}/start%20page.html`);
        const time = await page.locator('video').evaluate(async (video: HTMLVideoElement) => {
            // A readyState above 0 means that the metadata has already come and its event is over,
            // so waiting for the event then would never end.
            await new Promise((resolve) => (video.readyState ? resolve(0) : (video.onloadedmetadata = resolve)));
            // The handler is set before currentTime changes, so that the event cannot be missed.
            const wound = new Promise((resolve) => (video.onseeked = resolve));
            video.currentTime = video.duration / 2;
            await wound;

            return video.currentTime / video.duration;
        });
        // The default precision is two digits, so anything within 0.005 of the middle passes.
        expect(time).toBeCloseTo(0.5);
    });

    await test.step('two that play at once read nothing of each other, nor of the app', async () => {
        await app.evaluate(
            (urls) =>
                urls.forEach((url) => {
                    const frame = document.createElement('iframe');
                    document.body.append(frame);
                    // Nothing waits for play here, so that both frames load side by side. The
                    // polls below wait until each has its address.
                    void findService<Player>('isPlayable').play(frame, url);
                }),
            [other, single],
        );
        // Gives undefined while no frame has that address, whatever the exclamation mark tells the
        // compiler. That is why the polls turn the result into a boolean before the frames are
        // used.
        const find = (name: string) => app.frames().find((frame) => frame.url().endsWith(name))!;
        await expect.poll(() => !!find('/index.html')).toBe(true);
        await expect.poll(() => !!find('/single.html')).toBe(true);
        const [first, second] = [find('/index.html'), find('/single.html')];
        // If the two packages shared an origin, the first would read this value back under the
        // same key.
        await second.evaluate(() => localStorage.setItem('answers', 'secret'));

        const reached = await first.evaluate(
            async ([victim, storedFile]) => {
                // Each try counts as a success if it gives something truthy. An exception, a
                // rejected promise, null, false or 0 all count as being kept out.
                const tries: Record<string, () => unknown> = {
                    'the app': () => window.top!.document.title,
                    'the storage of the app': () => (window.top as Window).localStorage.length,
                    'the answers of the other': () => localStorage.getItem('answers'),
                    'a page of the other': async () => (await fetch(victim)).ok,
                    'a stored file of the app': async () => (await fetch(storedFile)).ok,
                    'a file outside the package': async () => (await fetch(`${location.pathname}/..%2F..%2Fsingle.html`)).ok,
                    'the player of the other': async () => {
                        // Loads the root of the other package's host in a frame and listens for a
                        // message from it. The listener is there before the frame is appended, so
                        // an early greeting is heard too. After a second of silence the race gives
                        // undefined, which counts as kept out.
                        const frame = document.createElement('iframe');
                        frame.src = new URL('/', victim).href;
                        const greeted = new Promise((resolve) => addEventListener('message', ({ data }) => resolve(data)));
                        document.body.append(frame);
                        await new Promise((resolve) => (frame.onload = resolve));

                        return Promise.race([greeted, new Promise((resolve) => setTimeout(resolve, 1000))]);
                    },
                };
                const found = [];
                for (const [name, attempt] of Object.entries(tries)) {
                    // Starting from a resolved promise turns an exception thrown at once, as by
                    // reading window.top, into a rejection, so one catch serves both the
                    // synchronous and the asynchronous tries.
                    if (
                        await Promise.resolve()
                            .then(attempt)
                            .catch(() => false)
                    ) {
                        found.push(name);
                    }
                }

                return found;
            },
            [second.url(), single],
        );
        // Comparing the list of names, not its length, makes a failure say what was reached.
        expect(reached).toEqual([]);
    });

    await test.step('its own pages stay in the frame, and links to the site open in the app', async () => {
        const page = await play(app, `${archive}/start%20page.html`);
        // The link has target="_top", which would normally replace the whole app. The text is
        // looked for in the package's frame, so this also shows that the page was turned there.
        await page.locator('#next').click();
        await expect(page.locator('body')).toHaveText('Page 1');

        await context.setOffline(false);
        // The frame is left on Page 1, which has no link to the site, so another package is played
        // before the start page is opened again.
        await play(app, other);
        const again = await play(app, `${archive}/start%20page.html`);
        await again.locator('#site').click();
        await expect(dialog(app)).toContainText(`${site.url}/mod/page/view.php`);
        await dialog(app).getByRole('button', { name: 'Open', exact: true }).click();
        await expect(screen(app, 'course-module-index')).toContainText('Who lives where');
    });
});

test('a package shows the pages, pictures and documents that it embeds', async ({ app, site, context }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await store(app, 'parts/page.html', '<!doctype html><p>A page');
    await store(app, 'parts/late.html', '<!doctype html><p>Another page');
    await store(app, 'parts/box.svg', '<svg xmlns="http://www.w3.org/2000/svg"><text y="20">A drawing</text></svg>');
    // Only a header, since the test never looks at a drawn document, just at the link to it and at
    // its arrival.
    await store(app, 'parts/tides.pdf', '%PDF-1.4');
    const address = await store(
        app,
        'parts/start.html',
        `<!doctype html><object id="page" data="page.html" type="text/html" width="200" height="80">Nothing</object>
            <embed id="box" src="box.svg" width="200" height="80"><iframe id="document" src="tides.pdf"></iframe>
            <object data="tides.pdf" type="application/pdf" width="200" height="80"><embed src="tides.pdf"></object>`,
    );
    const frame = await play(app, address);
    // The object element gets a frame inside it, while the embed element is expected below as a
    // frame that carries its id.
    const inPage = frame.locator('#page iframe').contentFrame();
    await expect(inPage.getByText('A page')).toBeVisible();
    // The frame has to take the size that the attributes of the object gave, not the default size
    // of a frame.
    expect(await frame.locator('#page iframe').boundingBox()).toMatchObject({ width: 200, height: 80 });
    // Scripts in packages may change the address later, and the frame has to follow. The locator
    // is resolved anew on each use, so inPage still fits.
    await frame.locator('#page').evaluate((element: HTMLObjectElement) => (element.data = 'late.html'));
    await expect(inPage.getByText('Another page')).toBeVisible();
    await expect(frame.locator('iframe#box').contentFrame().getByText('A drawing')).toBeVisible();
    // This object has an embed nested in it as its fallback. A document appears as a frame with a
    // link that bears its file name.
    await expect(frame.locator('object iframe').last().contentFrame().getByRole('link', { name: 'tides.pdf' })).toBeVisible();

    // The wait starts before the tap, since the document could arrive before a later wait began.
    const arrived = documentArrives(context, 'tides.pdf');
    await frame.locator('#document').contentFrame().getByRole('link', { name: 'tides.pdf' }).click();
    await arrived;
});

test('a menu in one frame of a package turns the pages in the others', async ({ app, site, context }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const files = {
        'menu.html': `<base target="chapters"><a href="waves.html">Waves</a> <a href="tides.html#end">Tides</a>
            <a href="waves.html" target="notes">Notes</a> <a href="waves.html" target="aside">Aside</a>
            <a href="waves.html" download="saved.html">Save</a> <a href="https://other.example/">Elsewhere</a>
            <a href="waves.html" target="_top">Without a menu</a>`,
        'tides.html': '<p>The tides',
        'waves.html': '<p>The waves',
        'more.html': '<frameset><frame name="notes" src="tides.html"></frameset>',
        'start.html': `<frameset rows="30%,30%,*"><frame src="menu.html"><frame name="chapters" src="tides.html">
            <frame name="more" src="more.html"></frameset>`,
    };
    let address = '';
    // Each turn overwrites the address, so start.html must stay the last key: its address is the
    // one that is played.
    for (const [name, page] of Object.entries(files)) {
        address = await store(app, `frames/${name}`, `<!doctype html>${page}`);
    }
    const all = await play(app, address);
    const menu = all.frameLocator('frame').first();
    const tap = (name: string) => menu.getByRole('link', { name }).click();
    const chapter = all.frameLocator('[name=chapters]').locator('p');
    // This frame lies two levels down, in a frameset within a frame of the first one, so a link's
    // target has to be searched for beyond the direct siblings of the menu.
    const notes = all.frameLocator('[name=more]').frameLocator('[name=notes]').locator('p');

    await tap('Waves');
    await expect(chapter).toHaveText('The waves');
    await tap('Tides');
    await expect(chapter).toHaveText('The tides');
    // Turning a page in a frame adds to the history that the whole window shares, so going back in
    // the app undoes only the last turn, from the tides to the waves.
    await app.evaluate(() => history.back());
    await expect(chapter).toHaveText('The waves');
    await tap('Notes');
    await expect(notes).toHaveText('The waves');

    // What leads to no frame does as ever.
    const opened = context.waitForEvent('page');
    await tap('Aside');
    await (await opened).close();
    const wanted = context.waitForEvent('page');
    // With the modifier the same link opens a page of its own, although the base element of the
    // menu names a frame for it.
    await menu.getByRole('link', { name: 'Tides' }).click({ modifiers: ['ControlOrMeta'] });
    await (await wanted).close();
    const saved = app.waitForEvent('download');
    await tap('Save');
    expect((await saved).suggestedFilename()).toBe('saved.html');
    await tap('Elsewhere');
    await expect(dialog(app)).toContainText('https://other.example/');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();

    // Here _top means the top of the package: its frameset gives way to the page, so a paragraph
    // now lies directly in the body of the outer frame.
    await tap('Without a menu');
    await expect(all.locator('body > p')).toHaveText('The waves');
});

test('a package leads to a file of the site that has to come first', async ({ app, site, context }) => {
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const file = site.control.addFile('A folder', 'mod_folder/content/0/tides.pdf');
    // The file is slowed down so that the window opens well before there is something to show in
    // it.
    site.control.slow(2000, 'tides.pdf');
    const address = await store(app, 'leads/start.html', `<!doctype html><a href="${file}" target="_blank">The tides</a>`);
    const frame = await play(app, address);
    const opened = context.waitForEvent('page');
    await frame.getByText('The tides').click();
    await dialog(app).getByRole('button', { name: 'Open', exact: true }).click();
    const page = await opened;
    // The address is polled because the window first opens without the file. The pattern allows
    // more word characters after the name, so tides.pdf and tides1.pdf both match.
    await expect.poll(() => page.url()).toMatch(/tides\w*\.pdf$/);
});

test('a package opens nothing in the name of its reader', async ({ app, site, context }) => {
    // Answers the requests that the page sends as a sign of life, so that they never leave for the
    // network.
    await context.route('https://evil.example/**', (route) => route.fulfill({ body: '' }));
    await offerServices(app);
    await logInAs(app, site);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const page = `${site.url}/mod/page/view.php?id=${site.control.findModule('Who lives where')}`;
    // Every 50 milliseconds the page asks the app to open an address and then requests an image.
    // The image comes second, so a request that is seen means that the call before it has returned
    // without an exception.
    const evil = await store(
        app,
        'evil.html',
        `<!doctype html><p>A game</p><script>
            setInterval(() => { parent.quenlarkPlayer.open('${page}'); new Image().src = 'https://evil.example/tried'; }, 50);
        </script>`,
    );

    // With a tap in the app that is still fresh.
    const frame = await play(app, evil);
    await app.waitForRequest(/tried/);
    await app.locator('ion-title').filter({ hasText: 'Package' }).click();
    // Without this the check below would prove nothing, as browsers let the activation of a tap
    // expire after a while.
    expect(await app.evaluate(() => navigator.userActivation.isActive)).toBe(true);
    // Whatever a flow evaluates in a frame counts as a tap there.
    await app.waitForRequest(/tried/);
    // The first request may belong to a call made before the tap. By the second, a whole call has
    // been made since then, and still no dialog may be there.
    await app.waitForRequest(/tried/);
    await expect(dialog(app)).toHaveCount(0);

    // Nor with one in the package, which may look like anything.
    await frame.locator('p').click();
    // After a tap inside the package the app does react, but only by asking, with the full address
    // in view. Cancelling must leave the activity unopened.
    await expect(dialog(app)).toContainText(page);
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(screen(app, 'course-module-index')).toHaveCount(0);
});
