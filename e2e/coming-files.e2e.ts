// What people do while a file that they have tapped is on its way.
import type { BrowserContext, Locator, Page } from '@playwright/test';

import { dialog, expect, followLink, logInAs, openActivity, screen, test } from './support.ts';

/** In the page. */
declare const noteRefusal: () => void;

const NAME = 'tide-calendar.pdf';

/** How a site says that a link leads to its address at once. */
const OPENS_ITSELF = 5;

/** Has a file wait on its way until it is let go. Tells how often it was fetched. */
async function holdFile(context: BrowserContext, name = NAME) {
    // One promise holds back each GET of the file, so letting go frees all that wait, and later
    // ones pass without a stop.
    const { promise, resolve } = Promise.withResolvers<void>();
    let fetched = 0;
    // Set on the context, so that it also holds for windows opened later. The path is compared at
    // its end and for pluginfile.php alone, so an address with or without /webservice is caught.
    await context.route(
        (url) => url.pathname.endsWith(`/${name}`) && url.pathname.includes('pluginfile.php'),
        async (route) => {
            if (route.request().method() === 'GET') {
                fetched++;
                await promise;
            }
            await route.continue();
        },
    );

    // The count is a function, since a plain number would stay at its value of now. Letting go a
    // second time does nothing.
    return { letGo: resolve, count: () => fetched };
}

/** No cover, no question, no window. */
async function expectNothingOver(app: Page): Promise<void> {
    await expect(app.locator('ion-loading')).toHaveCount(0);
    await expect(dialog(app)).toHaveCount(0);
    expect(app.context().pages()).toHaveLength(1);
}

/** Has something open a file in a window of its own. */
async function expectOpened(app: Page, name: string, open: () => unknown): Promise<void> {
    // Listening begins before the tap; a window that opened at once would be missed otherwise.
    const opening = app.waitForEvent('popup');
    await open();
    const opened = await opening;
    await expect.poll(() => opened.url()).toContain(name);
    await opened.close();
}

test('a file that comes slowly opens once for who waits, and not for who has left its page', async ({ app, context, site }) => {
    let windows = 0;
    context.on('page', () => windows++);
    await logInAs(app, site);
    const page = await openActivity(app, site, 'A file');
    const button = page.getByRole('button', { name: 'Open the file' });
    const coming = page.locator('.core-file-coming');
    const file = await holdFile(context);
    await button.click();
    await expect.poll(file.count).toBe(1);
    await page.getByRole('button', { name: 'Back' }).click();
    await expect(page).toHaveCount(0);
    await openActivity(app, site, 'A file');
    // The tap on the page that was left does not count for the new page, though the file is still
    // on its way.
    await expect(coming).toHaveCount(0);

    await button.click();
    await expect(coming).toBeFocused();
    await button.click();
    await expectNothingOver(app);
    await expectOpened(app, 'tide-calendar', file.letGo);
    await expect(coming).toHaveCount(0);
    // Three taps on two pages make one fetch, as the later ones join the one under way, and one
    // window.
    expect([file.count(), windows]).toEqual([1, 1]);
});

test('in an exam, a file that a question leads to does not open over the answer', async ({ app, context, site }) => {
    const address = site.control.addFile('A file', 'mod_resource/content/0/source.pdf', 'A source');
    const text = `<p>Read <a href="${address.replace('/webservice', '')}">the source</a>, and say why.</p>`;
    const questions = [[{ type: 'essay', text, format: 'plain' }], [{ type: 'essay', text: '<p>More?</p>', format: 'plain' }]];
    const name = 'Lights and buoys';
    site.control.changeModule(site.control.findModule(name), { settings: { questions, allowofflineattempts: false } });
    await logInAs(app, site);
    // It may begin to come with the text that leads to it.
    const file = await holdFile(context, 'source.pdf');
    const quiz = await openActivity(app, site, name);
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = screen(app, 'addon-mod-quiz-player');
    const link = player.getByRole('link', { name: 'the source' });
    await link.click();
    await expect.poll(file.count).toBe(1);
    const answer = player.locator('.core-question-textarea');
    await answer.pressSequentially('Because of');
    // The file arrives in the middle of the answer, whose second half is typed afterwards and has
    // to join the first.
    file.letGo();
    await expect(link).not.toHaveClass(/core-file-coming/);
    await expectNothingOver(app);
    await answer.pressSequentially(' the moon');
    await expect(answer).toHaveValue('Because of the moon');

    await expectOpened(app, 'source', () => link.click());
    expect(file.count()).toBe(1);
});

test('files that come late are offered one after the other', async ({ app, context, site }) => {
    // As if taps on files were long ago when these arrive: the browser opens a window for an answer alone.
    let refused = 0;
    // The counter lives in the test, where the page cannot reach it, so the page gets a function
    // that calls back.
    await context.exposeFunction('noteRefusal', () => refused++);
    // Runs before the scripts of a page at each load, so the page that is already open gets it by
    // the reload below.
    await context.addInitScript(() => {
        const { open } = window;
        let isNew = false;
        // Listens in the capture phase, so it has decided before the button's own handler asks for
        // a window. Only a tap within an ion-alert counts as new.
        window.addEventListener('click', ({ target }) => (isNew = !!(target as Element).closest('ion-alert')), true);
        window.open = (...args) => {
            const page = isNew ? open.apply(window, args) : null;
            isNew = false;
            void (page ?? noteRefusal());

            return page;
        };
    });
    const names = ['first.pdf', 'second.pdf', 'third.pdf'];
    const [first] = names.map((name) => site.control.addFile('A folder', `mod_folder/content/0/${name}`));
    const intro = `<a href="${first.replace('/webservice', '')}">The first</a>`;
    site.control.changeModule(site.control.findModule('A folder'), { intro });
    await app.reload();
    await logInAs(app, site);
    const files = await Promise.all(names.map((name) => holdFile(context, name)));
    const folder = await openActivity(app, site, 'A folder');
    await folder.getByRole('link', { name: 'The first' }).click();
    for (const name of names.slice(1)) {
        await folder.getByText(name, { exact: true }).click();
    }
    files[0].letGo();
    await expect(dialog(app)).toContainText('The browser asks for a tap');
    files.forEach(({ letGo }) => letGo());
    // Each of the three files has tried to open and been refused, yet there is one question at a
    // time.
    await expect.poll(() => refused).toBe(names.length);
    await expect(app.locator('ion-alert')).toHaveCount(1);

    // Cancel gives up one of the three, so two windows are left to open. Their order is not
    // checked, as each name ends in .pdf.
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    const open = () => dialog(app).getByRole('button', { name: 'Open' }).click();
    await expectOpened(app, '.pdf', open);
    await expectOpened(app, '.pdf', open);
    await expectNothingOver(app);
});

test('an activity that leads to a file opens it only for who waits where that was tapped', async ({ app, context, site }) => {
    const content = site.control.addFile('A file', 'mod_resource/content/0/source.pdf', 'A source');
    site.control.changeModule(site.control.findModule('A link'), { content, settings: { display: OPENS_ITSELF } });
    await logInAs(app, site);
    const course = screen(app, 'course-section');
    await followLink(app, `${site.url}/course/view.php?id=11`, course);
    const coming = app.locator('.core-file-coming');
    const file = await holdFile(context, 'source.pdf');
    const name = course.getByRole('button', { name: 'A link Link' });
    await name.click();
    await expect.poll(file.count).toBe(1);
    // A line below the name says so, and what opens from the whole row is still there.
    await expect(name).toHaveCSS('background-image', /gradient/);
    // How much wider the area laid over the row is than the name itself; above zero, a tap beside
    // the name still reaches it.
    const reach = await name.evaluate((element) => parseFloat(getComputedStyle(element, '::after').width) - element.clientWidth);
    expect(reach).toBeGreaterThan(0);

    await course.getByRole('button', { name: 'A choice Choice' }).click();
    await expect(course).toHaveCount(0);
    // By now another activity is open, so the file may come but must not open.
    file.letGo();
    await expect(coming).toHaveCount(0);
    await expectNothingOver(app);
});

test('who has read a document gets the corrected one at the next tap, from the site once', async ({ app, site }) => {
    const course = screen(app, 'course-section');
    const page = screen(app, 'course-module-index');
    const row = course.getByRole('button', { name: 'A file File' });
    const [onPage, inCourse] = [page, course].map((place) => place.getByRole('button', { name: 'Open the file' }));
    // Puts a new text on the site and waits until the place shows its size, which is the length of
    // the text as long as it is plain ASCII: 'Second' has 6 bytes. The requests are forgotten
    // before the refresh, so each count starts from this correction.
    const correct = async (text: string, place: Locator) => {
        site.control.changeFile('A file', `content/0/${NAME}`, Buffer.from(text));
        site.control.changeModule(site.control.findModule('A file'), {});
        site.control.forgetRequests();
        await place.getByRole('button', { name: 'Refresh' }).press('Enter');
        await expect(place.getByText(`${text.length} bytes`)).toBeVisible();
    };
    const read = async (button: Locator) => {
        const opening = app.waitForEvent('popup');
        await button.click();
        const opened = await opening;
        await expect.poll(() => opened.url()).toContain('tide-calendar');
        // Read from within the app by the window's address, so it is the very text that the window
        // was given.
        const text = await app.evaluate(async (url) => (await fetch(url)).text(), opened.url());
        await opened.close();

        return text;
    };
    const countFetched = () =>
        site.control.requests().filter(({ method, path }) => method === 'GET' && path.endsWith(`/${NAME}`)).length;

    await logInAs(app, site);
    await followLink(app, `${site.url}/course/view.php?id=11`, course);
    await row.click();
    await read(onPage);
    await app.goBack();

    await correct('Second', course);
    await row.click();
    await expect(page.getByText('6 bytes')).toBeVisible();
    // The entries are awaited from left to right, so the count comes after both readings: the
    // first fetches, the second uses the copy.
    expect([await read(onPage), await read(onPage), countFetched()]).toEqual(['Second', 'Second', 1]);
    await app.goBack();

    await correct('The third', course);
    expect([await read(inCourse), await read(inCourse), countFetched()]).toEqual(['The third', 'The third', 1]);

    await row.click();
    await correct('Number four', page);
    site.control.fail('silence');
    // The page knows of the new 11 bytes, but the site fails to deliver them, so the older copy
    // opens and the toast says so.
    expect(await read(onPage)).toBe('The third');
    await expect(app.locator('ion-toast')).toContainText('The site has something newer.');
});
