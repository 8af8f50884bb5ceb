/*
 * Opens activities whose texts teachers have written or pasted and measures how they come out:
 * contrast, the size and place of pictures, tables and films, subtitles, formulas and embedded
 * content. Many tests first replace the content of an activity on the demo site, which has to
 * happen before the app reads it. Measurements are taken inside the page from computed styles and
 * bounding boxes, and polled where the layout settles late. The helpers at the top serve the
 * contrast checks, which need the axe script evaluated in the page first.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';

import type { ElementHandle, Locator, Page } from '@playwright/test';

import { courseButton, expect, goOffline, logInAs, openActivity, openTab, screen, test } from './support.ts';

/**
 * The global that the axe script creates in the page, with only the parts of its result that are
 * read here.
 */
declare const axe: {
    run(context: Element, options: object): Promise<{ violations: { nodes: { html: string }[] }[] }>;
};

/**
 * Read once as text, because it is evaluated inside the page and not imported by the tests.
 */
const checks = readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');

/**
 * Passing the wanted state to toggle makes repeated calls harmless: it sets the class, and does
 * not flip it.
 */
const setPalette = (app: Page, isDark: boolean) =>
    app.evaluate((dark) => document.documentElement.classList.toggle('ion-palette-dark', dark), isDark);

/** The words that are hard to read on what is behind them. */
const findPaleWords = (text: Locator): Promise<string[]> =>
    text.evaluate(async (element) => {
        // Throws unless the axe script has been evaluated in this page since it was last loaded.
        // An empty result means that all checked words have enough contrast, and otherwise the
        // markup of each failing element is given, cut to 200 characters.
        const { violations } = await axe.run(element, { runOnly: ['color-contrast'], resultTypes: ['violations'] });

        return violations.flatMap(({ nodes }) => nodes.map(({ html }) => html.slice(0, 200)));
    });

/**
 * Reads the element's own background, not what shines through from behind it, so an element
 * without one gives rgba(0, 0, 0, 0).
 */
const getGround = (element: Locator) => element.evaluate((shown) => getComputedStyle(shown).backgroundColor);

test('what teachers paste is readable in both palettes and on a phone, and its frames lead somewhere', async ({ app, site }) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, 'A pasted page');
    const text = page.locator('core-format-text').filter({ hasText: 'The end of the page.' });
    await app.evaluate(checks);
    const drawings = [text.getByAltText('A reef knot'), text.locator('svg').filter({ hasText: '2,500 waves' })];
    // Dark comes last on purpose: the check of the highlighted words after the loop runs in that
    // palette and shows that their yellow is kept.
    for (const isDark of [false, true]) {
        await setPalette(app, isDark);
        expect(await findPaleWords(text)).toEqual([]);
        await expect(text.getByText('White on a picture')).toHaveCSS('color', 'rgb(255, 255, 255)');
        for (const drawing of drawings) {
            await drawing.scrollIntoViewIfNeeded();
            // Drawings often have dark lines and no ground of their own. In the light palette they
            // stay transparent, and in the dark one they get white behind them.
            await expect.poll(() => getGround(drawing)).toBe(isDark ? 'rgb(255, 255, 255)' : 'rgba(0, 0, 0, 0)');
        }
    }
    expect(await getGround(text.getByText('highlighted words'))).toBe('rgb(255, 255, 0)');

    const { width } = (await text.boundingBox())!;
    for (const box of ['A box of 800 pixels', 'Right end']) {
        const { x, width: own } = (await text.getByText(box).boundingBox())!;
        // The right edge is measured from the edge of the window, so the 30 pixels leave room for
        // the margin beside the text. With a text 360 pixels wide, a box must end before 390,
        // which one that kept its 800 pixels could not.
        expect(x + own).toBeLessThan(width + 30);
    }
    const end = text.getByText('and the end');
    await expect(end).not.toBeInViewport();
    // More than there is to scroll, so the browser stops at the far end.
    await text.evaluate((element) => element.scrollTo({ left: 10_000 }));
    // Edges may lie within a pixel.
    await expect(end).toBeInViewport({ ratio: 0.99 });
    await text.evaluate((element) => element.scrollTo({ left: 0 }));
    const picture = text.getByAltText('The zones of the shore');
    await picture.scrollIntoViewIfNeeded();
    await expect.poll(async () => (await picture.boundingBox())!.width).toBeGreaterThan(150);

    await expect(text.getByRole('link', { name: 'exercise.html' })).toBeVisible();
    // The wait is set up before the tap, because the new window may be there before the click
    // returns.
    const opening = app.context().waitForEvent('page');
    await text.getByRole('button', { name: 'Show' }).click();
    await (await opening).waitForURL(/\/mod\/page\/view\.php/);
});

test('pictures and players keep the shape and the place that their authors gave them', async ({ app, site }) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, 'A pasted page');
    const text = page.locator('core-format-text').filter({ hasText: 'The end of the page.' });
    const { width, x } = (await text.boundingBox())!;
    // Gives the distance from the left edge of the text, the width and the height, in whole
    // pixels. What the text is scrolled sideways is added back: with the text at 16 and scrolled
    // by 40, a picture at its left edge is found at -24, and -24 - 16 + 40 is 0.
    const getPlace = async (element: Locator) => {
        await element.scrollIntoViewIfNeeded();
        const box = (await element.boundingBox())!;
        // Some browsers bring it into the middle, also sideways.
        const scrolled = await text.evaluate(({ scrollLeft }) => scrollLeft);

        return [box.x - x + scrolled, box.width, box.height].map(Math.round);
    };
    await expect.poll(() => getPlace(text.getByAltText('The zones again'))).toEqual([0, width, width / 2]);
    // Centred, with its own size kept. In a text 360 pixels wide that is (360 - 75) / 2 = 142.5,
    // rounded to 143 on both sides of the comparison.
    await expect.poll(() => getPlace(text.getByAltText('A small knot'))).toEqual([(width - 75) / 2, 75, 30].map(Math.round));
    await expect.poll(() => getPlace(text.getByAltText('A knot at the side'))).toEqual([width - 90, 90, 36]);
    // A quarter of the width at the right edge: for 360 pixels it starts at 270 and measures 90 by
    // 36.
    await expect
        .poll(() => getPlace(text.getByAltText('A quarter')))
        .toEqual([width * 0.75, width / 4, width / 10].map(Math.round));
    // The film fills the width in the shape 16 to 9, so 360 pixels give a height of 202.5, rounded
    // to 203.
    await expect.poll(() => getPlace(text.getByTitle('A film in a box'))).toEqual([0, width, (width * 9) / 16].map(Math.round));

    const low = text.getByAltText('The coast from afar');
    await low.scrollIntoViewIfNeeded();
    const glass = low.locator('xpath=following-sibling::*');
    // Takes either a locator or words to look for in the text, and gives the upper edge in whole
    // pixels.
    const getTop = async (element: Locator | string) =>
        Math.round((await (typeof element === 'string' ? text.getByText(element) : element).boundingBox())!.y);
    // What lies over the picture must not slip out above its upper edge.
    expect(await getTop(glass)).toBeGreaterThanOrEqual(await getTop(low));
    // On a phone the two columns stand one below the other. In the wide window that follows, their
    // upper edges are level.
    expect(await getTop('To port')).toBeLessThan(await getTop('To starboard'));
    await app.setViewportSize({ width: 1280, height: 800 });
    await expect.poll(async () => (await getTop('To port')) - (await getTop('To starboard'))).toBe(0);
    await app.setViewportSize({ width: 390, height: 844 });

    const ends = text.getByAltText('Both ends');
    await ends.scrollIntoViewIfNeeded();
    // Writes the alt text of whatever is under the mouse into the title of the page, from where
    // the test can read it.
    await app.evaluate(() => addEventListener('mousemove', ({ target }) => (document.title = (target as HTMLAreaElement).alt)));
    const findArea = async () => {
        const { x: left, y: top, width: drawn } = (await ends.boundingBox())!;
        // Moving away first means that each poll makes a fresh movement over the picture, even if
        // nothing else has changed.
        await app.mouse.move(0, 0);
        // The areas of an image map are given in pixels and do not shrink with the picture by
        // themselves. A point at 60 percent of the drawn width therefore finds the right end only
        // if the areas were adapted.
        await app.mouse.move(left + drawn * 0.6, top + 20);

        return app.title();
    };
    await expect.poll(findArea).toBe('Right end of the rope');
});

test(
    'tables, code and sizes as programs write them suit a phone, the text size that people chose, and paper',
    {
        tag: '@chromium',
    },
    async ({ app, site }) => {
        const table = (style: string, ...cells: string[]) =>
            `<table style="${style}"><tbody><tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr></tbody></table>`;
        // Eight times 15 characters make a line of 120, too long for a phone, so the words after
        // it start out of sight.
        const code = 'const height = '.repeat(8);
        // Sizes are given in the units that word processors write: 600pt are 800 pixels and 468pt
        // are 624, both wider than a phone, while the table of 200px fits and must stay as it is.
        const content = [
            `<div style="float: left">${table('width: 200px', 'Bar')}</div><br clear="all">`,
            table('width: 600pt', 'Structure, from the introduction to the end', 'What is expected of a good report', 'Weight'),
            table('width: 468pt; table-layout: fixed', ...Array.from({ length: 9 }, (_, day) => `Wednesday<br>${day}`)),
            `<pre>${code}<b>end of a line</b></pre><div style="white-space: pre; font-size: 14px">${code}<b>end of another</b></div>`,
            '<p style="font-size: 12.0pt; line-height: 15pt">Points</p><p style="font: 12px/20px Arial">Pixels</p>',
            '<p style="font-size: medium; line-height: 1.5">A name</p><p style="font-size: 0">Hidden</p>',
            '<svg viewBox="0 0 90 20" width="90"><text y="16" style="font-size: 12px">Drawn</text></svg>',
        ].join('');
        site.control.changeModule(site.control.findModule('A pasted page'), { content });
        await logInAs(app, site);
        const page = await openActivity(app, site, 'A pasted page');
        // Weight is the last cell of the table of 800 pixels, so seeing all of it means that the
        // table was narrowed to the screen.
        await expect(page.getByText('Weight')).toBeInViewport({ ratio: 1 });
        await expect(page.getByRole('table').first()).toHaveCSS('width', '200px');

        const days = page.getByRole('cell', { name: 'Wednesday' });
        for (const cell of await days.all()) {
            // A cell whose content is wider than itself has a positive difference, so none of the
            // nine words may stick out of its column.
            expect(await cell.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBeLessThanOrEqual(0);
        }
        // It fades where it goes on, and no longer once that is in sight.
        const box = page.locator('.core-table-box').last();
        await expect(box).toHaveCSS('mask-size', '100% 100%');
        await box.evaluate((element) => element.scrollTo({ left: 10_000 }));
        // At the far end the mask becomes 32 pixels wider than the box, which moves its faded edge
        // out of view.
        await expect(box).toHaveCSS('mask-size', 'calc(100% + 32px) 100%');
        for (const end of [page.getByText('end of a line'), page.getByText('end of another')]) {
            await expect(end).not.toBeInViewport();
            await end.evaluate((element) => element.scrollIntoView());
            await expect(end).toBeInViewport({ ratio: 0.99 });
        }

        const getSizes = (...texts: string[]) =>
            Promise.all(
                texts.map((text) =>
                    page.getByText(text).evaluate((element) => {
                        const { fontSize, lineHeight } = getComputedStyle(element);

                        return `${fontSize} ${lineHeight}`;
                    }),
                ),
            );
        // Taken before the text size changes, to compare with afterwards.
        const others = await getSizes('Hidden', 'Drawn');
        // At the usual 96 pixels an inch, 12pt are 16 pixels and 15pt are 20. Medium is 16 pixels,
        // and its line height of 1.5 makes 24.
        expect(await getSizes('Points', 'Pixels', 'A name')).toEqual(['16px 20px', '12px 20px', '16px 24px']);
        await app.evaluate(() => (document.documentElement.style.fontSize = '150%'));
        // All of them grow by half with the root size, those written in pixels too: 12px over 20px
        // becomes 18px over 30px.
        expect(await getSizes('Points', 'Pixels', 'A name')).toEqual(['24px 30px', '18px 30px', '24px 36px']);
        // parseFloat stops after the first number, so only the font sizes are compared. Hidden
        // text must stay at 0, and words in a drawing must keep the scale of the drawing.
        expect((await getSizes('Hidden', 'Drawn')).map(parseFloat)).toEqual(others.map(parseFloat));

        await app.emulateMedia({ media: 'print' });
        // Paper cannot be scrolled, so long lines of code have to wrap until nothing lies beyond
        // the edge.
        expect(await page.locator('pre').evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
    },
);

test('films and columns in a table too wide for a phone keep their width, and words beside a picture stay whole', async ({
    app,
    site,
}) => {
    // One row of cells in a table that asks for 800 pixels, about twice the width of a phone.
    const table = (...cells: string[]) =>
        `<table width="800"><tbody><tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr></tbody></table>`;
    const film = '<video width="560" height="315" controls></video>';
    const days = ['Mathematics in the room upstairs', 'Geography, bring the large atlas', 'Biology: the frog and its neighbours'];
    // The drawing goes into an address within markup, so its quotes and angle brackets have to be
    // encoded.
    const drawing = encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="270" height="90"></svg>');
    const words = 'Nosotros tenemos nuestras costumbres y nuestras maneras de vivir.';
    const content = [
        table(film, 'What to look for while it plays'),
        table(film, film, film),
        `<details><summary>Timetable</summary>${table(...days, ...days)}</details>`,
        // The width of the second is only known once it has come.
        ...['width="270" style="float: left; margin: 5px"', 'align="right"'].map(
            (place) => `<p><img alt="" src="data:image/svg+xml,${drawing}" ${place}>${words}</p><br clear="all">`,
        ),
        // Only as wide as its word.
        `<a class="btn" href="https://school.example"><img alt="" src="data:image/svg+xml,${drawing}" width="24" align="left">Go</a>`,
        `<div><img alt="" src="data:image/svg+xml,${drawing}" style="float: left; width: 65%">`,
        '<div style="float: right; width: 33%">The pier</div></div><br clear="all">',
    ].join('');
    site.control.changeModule(site.control.findModule('A pasted page'), { content });
    await logInAs(app, site);
    const page = await openActivity(app, site, 'A pasted page');
    // The table in the closed details has no size until they are opened, and it is measured below.
    await page.getByText('Timetable').click();

    const getWidths = (elements: Locator) =>
        elements.evaluateAll((all) => all.map((element) => Math.round(element.getBoundingClientRect().width)));
    const room = (await getWidths(page.locator('.core-table-box')))[0];
    // The table with one film beside words can be narrowed to the room there is. Three films, or
    // six columns of words, would become too small, so those tables keep their 800 pixels and
    // scroll.
    expect(await getWidths(page.getByRole('table'))).toEqual([room, 800, 800]);
    for (const width of await getWidths(page.locator('video'))) {
        expect(width).toBeGreaterThanOrEqual(200);
    }

    // Finds words that are split over two lines. The words to check are the last child of each
    // paragraph, directly after the picture, so the content above must keep that order.
    const findBroken = () =>
        page.locator('p:has(img)').evaluateAll((paragraphs) =>
            paragraphs.flatMap((paragraph) => {
                const text = paragraph.lastChild as Text;

                // Each run of letters becomes a range of its own, from its index to its index plus
                // its length: "tenemos" starts at 9 and ends at 16. A range with more than one
                // rectangle lies on more than one line.
                return [...text.data.matchAll(/\p{L}+/gu)].flatMap(({ 0: word, index }) => {
                    const range = document.createRange();
                    range.setStart(text, index);
                    range.setEnd(text, index + word.length);

                    return range.getClientRects().length > 1 ? word : [];
                });
            }),
        );
    // The second picture has no width attribute, so how much room the words beside it have is
    // settled only after it has loaded at 270 pixels.
    await page.locator('p img').last().scrollIntoViewIfNeeded();
    await expect.poll(() => getWidths(page.locator('p img'))).toEqual([270, 270]);
    expect(await findBroken()).toEqual([]);
    const isBesideIcon = await page.getByRole('link', { name: 'Go' }).evaluate((link) => {
        const word = document.createRange();
        word.selectNodeContents(link.lastChild!);

        // The word stands beside the icon if it starts no further left than where the icon ends.
        return word.getBoundingClientRect().left >= link.querySelector('img')!.getBoundingClientRect().right;
    });
    expect(isBesideIcon).toBe(true);
    const getTop = async (part: Locator) => Math.round((await part.boundingBox())!.y);
    const column = page.getByText('The pier', { exact: true });
    // The picture and the column take 65 and 33 percent, 98 together, so they fit in one row. A
    // column pushed below the picture would start lower than the box around both.
    expect(await getTop(column)).toBe(await getTop(column.locator('..')));

    // Turned, there is room for all.
    await app.setViewportSize({ width: 1000, height: 390 });
    // With the same width for all three, the set has a single member.
    await expect.poll(async () => new Set(await getWidths(page.getByRole('table'))).size).toBe(1);
    const [picture, beside] = await Promise.all([
        page.locator('p img').first().boundingBox(),
        page.locator('p:has(img)').first().boundingBox(),
    ]);
    // A floating picture adds nothing to the height of its paragraph. The paragraph is lower than
    // the picture only if the words stand beside it in a few lines and do not follow below.
    expect(beside!.height).toBeLessThan(picture!.height);
});

test('a film has its subtitles the first time', async ({ app, site }) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, 'Why there are tides');
    const countLines = () =>
        page.locator('video').evaluate((video: HTMLVideoElement) => {
            const [track] = video.textTracks;
            // A track that is disabled loads no cues, so it is switched on before they are
            // counted. Until they have come, the count is 0 and the poll goes on.
            track.mode = 'showing';

            return track.cues?.length ?? 0;
        });
    await expect.poll(countLines).toBe(4);
});

test('a linked film plays while it arrives, and no window shows its address, which holds a key', async ({
    app,
    site,
    context,
}) => {
    const content = '<p><a href="@@PLUGINFILE@@/tides.webm">Rising water</a></p>';
    site.control.changeModule(site.control.findModule('Why there are tides'), { content });
    // The device does not get it before it is opened.
    await context.route(/tides\.webm/, (route) => {
        // Stops only the app's own download of the whole file. Requests by the video element have
        // the type media and pass, so the film can play only by streaming.
        const isDownload = route.request().resourceType() === 'fetch' && route.request().method() === 'GET';

        return isDownload ? route.abort() : route.fallback();
    });
    await logInAs(app, site);
    const page = await openActivity(app, site, 'Why there are tides');
    const player = screen(app, 'viewer-film');
    // The click may fail or miss without ending the test, as only the visible player counts, and
    // the whole block is repeated until it is there.
    await expect(async () => {
        // A notice that comes above the link pushes it away from the tap.
        await page
            .getByRole('link', { name: 'Rising water' })
            .click({ timeout: 2000 })
            .catch(() => undefined);
        await expect(player).toBeVisible({ timeout: 5000 });
    }).toPass();
    // Time that moves on shows that the film really plays, not merely that a player appeared.
    await expect.poll(() => player.locator('video').evaluate((film: HTMLVideoElement) => film.currentTime)).toBeGreaterThan(0);
    expect(context.pages()).toHaveLength(1);
    // The element itself is kept, because a locator would find nothing once the screen is closed.
    const film = (await player.locator('video').elementHandle()) as ElementHandle<HTMLVideoElement>;
    await player.getByRole('button', { name: 'Close' }).click();
    await expect(player).toHaveCount(0);
    // What people want next has the line for itself.
    expect(await film.evaluate(({ networkState }) => networkState)).toBe(0);
});

test('instructions of a link that opens at once are there as a whole', async ({ app, site }) => {
    // Twelve sentences make the text long enough for a shortened view to cut it, and the boots at
    // the end serve as the mark to look for.
    const intro = `<p>${'Look up the next low water before you go. '.repeat(12)}And take boots.</p>`;
    site.control.changeModule(site.control.findModule('Tide times of this week'), { intro });
    await logInAs(app, site);
    await courseButton(app).click();
    await app.getByRole('button', { name: 'Between the tides' }).click();
    await app.getByRole('menuitem', { name: 'Sea and moon' }).click();
    const description = screen(app, 'course-section').locator('.core-module-description', { hasText: 'And take boots.' });
    await expect(description).toBeVisible();
    // Content that is cut off is higher than the box that shows it. A difference of one pixel can
    // come from rounding.
    expect(await description.evaluate((element) => element.scrollHeight - element.clientHeight)).toBeLessThan(2);
});

test('colours, drawings and frames are seen while a text is written in the dark, and saved as they were', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    await openTab(app, 'More');
    await app.getByRole('button', { name: 'Parts of the interface' }).click();
    await screen(app, 'examples-index').getByRole('button', { name: 'Writing' }).click();
    const page = screen(app, 'examples-writing');
    const editor = page.getByRole('textbox', { name: 'Write something' });
    await expect(editor).toBeEditable();
    await setPalette(app, true);
    await app.evaluate(checks);

    const toggle = page.getByRole('button', { name: 'HTML source' });
    // Black on white, a white cell, a drawing of repeated paths and a frame are all things that an
    // editor could change while it shows them in the dark.
    const authored =
        '<p style="color: black; background: white">Black</p><table bgcolor="#ffffff"><tbody><tr><td>White cell</td></tr></tbody></table>' +
        `<svg viewBox="0 0 9 9">${'<path d="M0 0h9"></path>'.repeat(3)}</svg><iframe src="tides/x.html" width="99"></iframe><p>End</p>`;
    // The button switches between the written text and its source. The source is filled in and
    // switched back, so that the editor has to take over markup that it did not make.
    await toggle.click();
    await page.getByRole('textbox').fill(authored);
    await toggle.click();
    expect(await findPaleWords(editor)).toEqual([]);
    expect(await getGround(editor)).toBe('rgb(255, 255, 255)');

    await editor.getByText('End').click();
    await app.keyboard.press('End');
    // A real change makes the editor give out its own content, so the comparison cannot succeed
    // merely because the source was left untouched.
    await app.keyboard.type('ing');
    await toggle.click();
    // Only the first match is replaced, and the last paragraph holds the only "End" in the markup.
    // Everything else has to come back to the letter.
    await expect(page.getByRole('textbox')).toHaveValue(authored.replace('End', 'Ending'));
});

test('a description shows its formulas and interactive content in the course, on its own screen and from a link', async ({
    app,
    site,
}) => {
    const name = 'Your square metre';
    site.control.changeModule(site.control.findModule(name), {
        intro: '<p>Count \\(x^2\\).</p><iframe class="h5p-iframe" src="@@SITE@@/h5p/embed.php?url=@@SITE@@/pluginfile.php/1/a.h5p"></iframe>',
    });
    await logInAs(app, site);
    const section = screen(app, 'course-section');
    // Exactly one of each, so both content left as plain text and content drawn twice would fail.
    const expectAll = async (part: Locator) => {
        await expect(part.locator('.core-formula svg')).toHaveCount(1);
        await expect(part.locator('core-h5p-player')).toHaveCount(1);
    };
    await courseButton(app).click();
    await expectAll(section);
    // From now on the app has all that it takes to draw them, and does so before the screen is there.
    await section
        .getByRole('button', { name: new RegExp(`^${name}`) })
        .first()
        .click();
    await expectAll(screen(app, 'course-module-index'));
    await app.goBack();
    // This third way leads through a link to the activity and not through its course.
    await expectAll(await openActivity(app, site, name));
});

// Makes one test for each way in which an activity can be out of reach at first: hidden, or shown
// with a restriction that itself contains a link.
for (const [change, before] of [
    ['has come', { visible: false }],
    ['was opened', { restriction: 'Not before <a href="https://school.example/ten">ten</a>' }],
] as const) {
    test(`an activity that ${change} since its course was read shows its formulas, then and offline`, async ({ app, site }) => {
        const name = 'Litter that lasts';
        const id = site.control.findModule(name);
        // The course has to be read in this state first, so that what the app keeps of it is out
        // of date when the activity changes below.
        site.control.changeModule(id, before);
        await logInAs(app, site);
        await courseButton(app).click();
        await expect(screen(app, 'course-section').locator('core-course-module').first()).toBeVisible();
        await app.goBack();
        await expect(screen(app, 'course-section')).toBeHidden();

        const content = '<p>Count \\(x^2 + \\frac{a}{b}\\).</p>';
        // Sets both properties in either case, so that whatever was in the way before is gone.
        site.control.changeModule(id, { visible: true, restriction: undefined, content });
        await expect((await openActivity(app, site, name)).locator('.core-formula svg').first()).toBeVisible();
        await goOffline(app);
        await app.reload();
        // After the reload without a network, the formula can come only from what the device kept
        // when the activity was opened before.
        await expect((await openActivity(app, site, name)).locator('.core-formula svg').first()).toBeVisible();
    });
}
