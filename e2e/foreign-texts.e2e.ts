/*
 * Feeds the app texts with markup that tries to run scripts, obtain keys, leave its frame, hide a
 * page of the site or exhaust the browser, and checks what is left of it on the screen. In the
 * first two tests show() writes the text into a page activity, opens that again and waits for a
 * numbered mark, so that the checks after it see the new text and not a stored one. In the first
 * test a route answers for the foreign host. The last test sends its markup as messages instead.
 */
import type { Page } from '@playwright/test';

import { type RunningDemoSite } from '../demo-site/server.ts';
import { courseButton, expect, launch, logInAs, pressUntil, screen, test, useWifi } from './support.ts';

/** Pages of somebody who wants the account, or the whole app. */
const pages: Record<string, string> = {
    '/steal.html':
        '<!doctype html><title>stored</title><script>parent.document.title = "stolen"; document.title = "ran"</script>',
    '/leave.html': `<!doctype html><button onclick="textContent = 'Pressed'; top.location = '/login.html'">Next</button>`,
    '/login.html': '<!doctype html><p>Your password, please</p>',
    '/film.html': `<!doctype html><title>film</title><button onclick="textContent = 'Pressed'; document.documentElement.requestFullscreen()">Whole screen</button>`,
};

/**
 * Requests to this host are answered by the route in the first test, so they need no server.
 */
const evil = 'https://evil.example';

/**
 * A locator is looked up anew whenever it is used, so it still holds after the text has been drawn
 * again.
 */
const article = (app: Page) => screen(app, 'course-module-index').locator('article');

/**
 * Shared by the tests here and raised by each show(), so a text from an earlier call cannot pass
 * for the new one. The full stop in the mark matters too: "Edition 1." is not part of "Edition
 * 12.", though "Edition 1" would be.
 */
let edition = 0;

/** Opens the page activity anew with this text. */
async function show(app: Page, site: RunningDemoSite, content: string): Promise<void> {
    const end = `Edition ${++edition}.`;
    site.control.changeModule(site.control.findModule('Who lives where'), { content: `${content}<p>${end}</p>` });
    // Where the device or the site is slow, the stored edition may stay until the page is opened again.
    await expect(async () => {
        await app.goto('/');
        await courseButton(app).click();
        await screen(app, 'course-section')
            .getByRole('button', { name: /^Who lives where/ })
            .first()
            .click();
        // Gives up after ten seconds, so that toPass() can start over from the first page instead
        // of waiting on an outdated text.
        await expect(article(app)).toContainText(end, { timeout: 10_000 });
    }).toPass();
}

test('a text reaches nothing but itself, whoever wrote it', { tag: '@chromium' }, async ({ app, site, context, baseURL }) => {
    // The app itself must hold these permissions, or the later step could not show that frames are
    // kept from them.
    await context.grantPermissions(['geolocation', 'camera']);
    await context.route(`${evil}/**`, (route) => {
        const { pathname } = new URL(route.request().url());
        const headers = { 'Access-Control-Allow-Origin': '*', 'Content-Type': 'text/html' };

        // Addresses below /to/ lead back to the app: slice(4) cuts "/to/" off, so /to/index.html
        // redirects to index.html at the base address and /to/ alone to its root. Other paths get
        // their entry in the table, or an empty page.
        return pathname.startsWith('/to/')
            ? route.fulfill({ status: 302, headers: { Location: `${baseURL}/${pathname.slice(4)}` } })
            : route.fulfill({ body: pages[pathname] ?? '', headers });
    });
    await useWifi(context);
    await logInAs(app, site);

    await test.step('a page that is named as an image is stored, but never runs', async () => {
        const image = article(app).locator('img');
        // The text may be drawn before its image is stored. Each try therefore waits two seconds
        // for the stored address, then shows the text again.
        await expect(async () => {
            await show(app, site, `<img src="${evil}/steal.html">`);
            await expect(image).toHaveAttribute('src', /\/stored\//, { timeout: 2000 });
        }).toPass();
        // The property holds the full address even where the attribute is relative, so it can be
        // used in other elements and in a new tab.
        const stored = await image.evaluate(({ src }: HTMLImageElement) => src);

        await show(app, site, `<iframe src="${stored}"></iframe><object data="${stored}"></object>`);
        // An iframe without a src may remain, since it loads nothing; objects and embeds may not
        // remain at all.
        await expect(article(app).locator('iframe[src], object, embed')).toHaveCount(0);

        await expect(app).toHaveTitle(/^Who lives where/);
        const title = await app.title();
        // Puts the stored page into the document directly, past whatever is done to texts, since
        // it must not run there either.
        await app.evaluate(async (src) => {
            for (const tag of ['object', 'embed', 'iframe']) {
                const frame = document.createElement(tag);
                frame.setAttribute(tag === 'object' ? 'data' : 'src', src);
                const loaded = new Promise((resolve) => frame.addEventListener('load', resolve, { once: true }));
                document.body.append(frame);
                // For object and embed this awaits false and goes on at once, so the step does not
                // hang if they never report a load.
                await (tag === 'iframe' && loaded);
            }
        }, stored);
        const opened = await context.newPage();
        await opened.goto(stored);
        // A script that ran in one of the frames would have set this title to "stolen". In the
        // tab, "stored" comes from the markup and would have become "ran", so that title proves
        // that the page was shown without its script.
        expect(await app.title()).toBe(title);
        await expect(opened).toHaveTitle('stored');
        await opened.close();
    });

    await test.step('the key goes to the files of the site alone', async () => {
        site.control.forgetRequests();
        // Both addresses begin like files of the site but point out of that folder. The browser
        // resolves plain ../ steps before it asks, whereas ..%2f is sent as it stands and is left
        // for the server to interpret.
        await show(
            app,
            site,
            `<img src="@@SITE@@/pluginfile.php/../../elsewhere.png"><img src="@@SITE@@/pluginfile.php/..%2f..%2felsewhere.png">`,
        );
        const reached = () => site.control.requests().filter(({ path }) => path.includes('elsewhere'));
        // At least one request must have arrived first, because an empty list would pass the next
        // check without proving anything.
        await expect.poll(() => reached().length).toBeGreaterThan(0);
        // Searches the complete record of each request, so a secret is found in whichever part it
        // was sent.
        expect(JSON.stringify(reached())).not.toMatch(new RegExp(site.control.secrets().join('|')));
    });

    await test.step('a page in a frame cannot leave it, nor use what was granted to the app', async () => {
        await show(
            app,
            site,
            `<iframe src="${evil}/leave.html" allow="camera *; geolocation *"></iframe><object data="${evil}/leave.html"></object>`,
        );
        const frames = article(app).locator('iframe');
        // One iframe and one object went in, and two iframes are expected: the object is shown as
        // a frame too.
        await expect(frames).toHaveCount(2);
        for (const index of [0, 1]) {
            // The button changes its text before it tries to leave, so "Pressed" shows that its
            // handler has run. Without that, a click that missed would look like a frame that was
            // held back.
            await pressUntil(frames.nth(index).contentFrame().getByRole('button'), 'Pressed');
        }
        const frame = app.frames().find((other) => other.url().startsWith(evil))!;
        expect(
            await frame.evaluate(() => {
                // TypeScript's own types lack this interface of Chromium, hence the cast. It tells
                // what the framed document may use, whatever its allow attribute asked for.
                const policy = (document as unknown as { featurePolicy: { allowsFeature(name: string): boolean } }).featurePolicy;

                return ['camera', 'microphone', 'geolocation'].filter((name) => policy.allowsFeature(name));
            }),
        ).toEqual([]);
        // If a frame had moved the whole window to the login page, the article with the present
        // mark would be gone.
        await expect(article(app)).toContainText(`Edition ${edition}.`);
    });

    await test.step('the app is never shown inside itself, not even by a detour', async () => {
        // The first two name the app directly; the other three start at the foreign host and are
        // redirected to it by the route above.
        const sources = ['/', baseURL, `${evil}/to/`, `${evil}/to/index.html`, `${evil}/to/assets/sign-on/return.html`];
        await show(app, site, `${sources.map((src) => `<iframe src="${src}"></iframe>`).join('')}`);
        // Frames need time to load, or the search for the app inside them would succeed before
        // anything could be there.
        await app.waitForTimeout(1000);
        // The text may be drawn anew meanwhile, with its frames.
        await expect(async () => {
            // The first frame is the page itself, which rightly holds the app.
            for (const frame of app.frames().slice(1)) {
                expect(await frame.locator('core-app-root, #done').count()).toBe(0);
            }
        }).toPass();
        await expect(app.getByRole('alertdialog')).toHaveCount(0);
    });

    await test.step('a film of another site still fills the screen', async () => {
        await show(app, site, `<iframe src="${evil}/film.html" allowfullscreen></iframe>`);
        const frame = article(app).locator('iframe');
        await pressUntil(frame.contentFrame().getByRole('button'), 'Pressed');
        // Seen from the outer document, the element on the whole screen is the iframe and not what
        // is inside it.
        await expect.poll(() => app.evaluate(() => document.fullscreenElement?.tagName)).toBe('IFRAME');
    });
});

test('a page of the site in a frame opens in a window, logged in, however it is hidden', async ({ app, site }) => {
    await logInAs(app, site);
    const page = '@@SITE@@/mod/page/view.php?id=1';
    const frame = article(app).locator('iframe');
    const button = article(app).locator('.core-frame-button');
    // Looks for the function's name anywhere in a request, so it counts however the call was put
    // together.
    const keys = () => site.control.requests().filter((request) => JSON.stringify(request).includes('get_autologin_key')).length;
    const open = async () => {
        // The wait starts before the click, since a window that opens quickly would otherwise be
        // missed.
        const opening = app.context().waitForEvent('page');
        await button.click();
        await (await opening).waitForURL(/\/mod\/page\/view\.php/);
    };
    site.control.forgetRequests();

    // Each entry keeps the framed page from being seen in another way: opacity, size, a class
    // together with opacity, a filter or mask around it, a sheet on top that lets clicks through,
    // or the wide outline of a neighbour. All have to end as one button and no frame.
    for (const hidden of [
        `<iframe src="${page}" style="opacity: 0.01"></iframe>`,
        `<iframe src="${page}" width="1" height="1"></iframe>`,
        `<iframe src="${page}" class="h5p-iframe" style="opacity: 0"></iframe>`,
        `<div style="filter: opacity(0)"><iframe src="${page}"></iframe></div>`,
        `<div style="mask-image: linear-gradient(transparent, transparent)"><iframe src="${page}"></iframe></div>`,
        `<div style="position: relative"><iframe src="${page}"></iframe><p style="position: absolute; inset: 0; background: white; pointer-events: none"></p></div>`,
        `<iframe src="${page}" width="200" height="100"></iframe><p style="outline: 200px solid white">Nothing here</p>`,
    ]) {
        await show(app, site, hidden);
        await expect(button).toHaveCount(1);
        await expect(frame).toHaveCount(0);
    }
    // Showing the seven texts must not request a login key; the first one is due when somebody
    // presses the button.
    expect(keys()).toBe(0);
    await open();
    await expect(frame).toHaveCount(0);
    expect(keys()).toBe(1);

    // What the app itself would put there may be written by hand.
    await show(app, site, `<div class="core-h5p-tmp-placeholder" data-player-src="${page}"></div>`);
    await expect(article(app).locator('core-h5p-player, iframe')).toHaveCount(0);

    // A frame in plain sight becomes a button as well, and the count goes from 1 to 2 because each
    // opening requests a key of its own.
    await show(app, site, `<iframe src="${page}" width="300" height="200"></iframe>`);
    await open();
    expect(keys()).toBe(2);
});

test('no message holds drawings, which could keep the app of its reader busy', async ({ app, site }) => {
    // Makes eight elements, each of which uses the one before it eight times. Painting number 7 in
    // full would take 8 to the power of 8, or 16,777,216, rectangles from a short text. Number 0
    // refers to number -1, which does not exist, and so ends the chain.
    const layers = (tag: string, reference: string) =>
        Array.from(
            { length: 8 },
            (_, index) => `<${tag} id="${tag}${index}">${`<rect ${reference}="url(#${tag}${index - 1})"/>`.repeat(8)}</${tag}>`,
        ).join('');
    // One start and 1000 lines give 1001 points, 999 of them in the middle. A marker goes on each
    // of those, so a marker whose own path carries markers asks for 999 times 999 drawings.
    const points = `M0 0${'L99 9L9 99'.repeat(500)}`;
    const mark = (id: string, more: string) => `<marker id="${id}" overflow="visible"><path d="${points}" ${more}/></marker>`;
    const classes = Array.from({ length: 8 }, (_, index) => `.m${index}{mask:url(#mask${index})}`).join('');
    // Moves the references into a style sheet: class="url(#mask3)" becomes class="m3", for which
    // the sheet names mask 3. The first layer gets "m-1", which has no rule.
    const masks = layers('mask', 'width="300" height="150" class').replace(/url\(#mask(-?\d)\)/g, 'm$1');
    const picture = `<svg xmlns="http://www.w3.org/2000/svg"><style>${classes}</style>${masks}<rect class="m7" width="300" height="150"/></svg>`;
    const messages = {
        Marks: `<svg>${mark('a', '')}${mark('b', 'marker-mid="url(#a)"')}<path d="${points}" marker-mid="url(#b)"/></svg>`,
        Filters: `<svg><filter id="f">${'<feMorphology operator="dilate" radius="99"/>'.repeat(20)}</filter>${'<rect width="300" height="150" filter="url(#f)"/>'.repeat(20)}</svg>`,
        Dashes: `<svg>${'<path d="M5 5q99 99 290 190" fill="none" stroke="red" stroke-dasharray=".0004"/>'.repeat(60)}</svg>`,
        Sheets: `<img src="data:image/svg+xml;base64,${btoa(picture)}">`,
        Masks: `<svg>${layers('mask', 'width="9" height="9" fill="#fff" mask')}<rect width="9" height="9" mask="url(#mask7)"/></svg>`,
        Patterns: `<svg>${layers('pattern', 'width="9" height="9" fill')}<rect width="9" height="9" fill="url(#pattern7)"/></svg>`,
    };
    for (const [word, html] of Object.entries(messages)) {
        // The message that is sent is just a word such as HOSTILEMarks, for which the site is
        // given the markup. The word also stands behind the drawing, so the message can be found
        // once the drawing is gone.
        site.control.leaveUncleaned(`HOSTILE${word}`, `${html}${word}`);
        const text = `HOSTILE${word}`;
        await site.control.act('teacher', 'core_message_send_instant_messages', { messages: [{ touserid: 2, text }] });
    }
    await logInAs(app, site);
    await launch(app, `${site.url}/message/index.php?id=3`);
    const page = screen(app, 'addon-messages-discussion');
    for (const word of Object.keys(messages)) {
        await expect(page.locator('addon-messages-message', { hasText: word })).toBeVisible();
    }
    // Looks inside the texts alone, so pictures elsewhere on the page do not count. It follows the
    // wait for all messages, as an empty page would pass too.
    await expect(page.locator('core-format-text').locator('svg, img')).toHaveCount(0);
    // Writing and sending an answer shows that the page still reacts with all these messages on
    // it.
    await page.getByRole('textbox').fill('What was that?');
    await page.getByRole('button', { name: 'Send' }).click();
    await expect(page.locator('addon-messages-message', { hasText: 'What was that?' })).toBeVisible();
});
