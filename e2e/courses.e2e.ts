/*
 * Follows users from the dashboard, the search, the categories and links to the courses they look
 * for. The small helpers at the top limit a lookup to one page of the app, because several pages
 * can hold the same button or course. Most of them build a locator that is evaluated anew at each
 * use, so it can be made once and used again after the page has changed. The tests change the site
 * through site.control where the app has to notice something new.
 */
import type { Page } from '@playwright/test';

import { dialog, expect, goOffline, launch, leaveAccount, logInAs, openTab, screen, test } from './support.ts';

const dashboard = (app: Page) => screen(app, 'courses-dashboard');
const search = (app: Page) => screen(app, 'courses-search');
const preview = (app: Page) => screen(app, 'courses-course-preview');
const card = (app: Page, name: string) => app.locator('core-courses-course-card', { hasText: name });
const row = (page: ReturnType<typeof screen>, name: string) => page.locator('core-courses-course-list-item', { hasText: name });
const openView = (app: Page, name: string) => dashboard(app).getByRole('tab', { name }).click();

/** From the front page of the site, where the text and the news come last and move the rows below them. */
async function openCategories(app: Page): Promise<void> {
    await openView(app, 'Site home');
    await expect(app.getByText('Welcome to Tidewater School.')).toBeVisible();
    await expect(app.getByText('School news')).toBeVisible();
    await app.getByText('Course categories').click();
}

/**
 * Has to start on the dashboard. Two buttons bear the name 'Search courses': the one on the
 * dashboard opens the search page, the one there sends the text. Looking within each page keeps
 * them apart.
 */
async function findCourse(app: Page, text: string): Promise<void> {
    await dashboard(app).getByRole('button', { name: 'Search courses' }).click();
    await search(app).getByRole('searchbox').fill(text);
    await search(app).getByRole('button', { name: 'Search courses' }).click();
}

test('the dashboard shows how far one is, and keeps what one thinks of a course', async ({ app, site }) => {
    await logInAs(app, site);
    const shore = card(app, 'Life on the shore');
    await expect(shore.getByText('Until ')).toBeVisible();
    // Accepts values such as 5, 40 or 100 and refuses 0, so a bar that is merely there does not
    // pass.
    await expect(shore.getByRole('progressbar')).toHaveAttribute('aria-valuenow', /^[1-9]/);

    // The menu opens outside the card, so its entries are looked for in the whole app. The button
    // carries the name of the course, which makes sure that the right card is changed.
    const choose = async (name: string, option: string) => {
        await card(app, name)
            .getByRole('button', { name: `Options of ${name}` })
            .click();
        await app.locator('ion-popover').getByText(option).click();
    };
    await choose('Functions and change', 'Star this course');
    await expect(card(app, 'Functions and change').getByRole('img', { name: 'Starred' })).toBeVisible();
    await choose('Photography club', 'Hide from this list');
    await expect(card(app, 'Photography club')).toBeHidden();

    // The site has it, so it is there after a new start too.
    await app.reload();
    await expect(card(app, 'Functions and change').getByRole('img', { name: 'Starred' })).toBeVisible();
    await expect(card(app, 'Photography club')).toBeHidden();

    await app.getByRole('button', { name: 'Filter my courses' }).click();
    // The capitals differ from 'Photography club', so a filter that minds case would not find it.
    // The count of 1 fails with no card as well as with two.
    await app.getByPlaceholder('Filter my courses').fill('PHOTO');
    await expect(app.locator('core-courses-course-card')).toHaveCount(1);
});

test('a course is found, looked at and entered with its key', async ({ app, site }) => {
    await logInAs(app, site);
    await findCourse(app, 'german');
    await expect(search(app).getByText('Courses found: 1')).toBeVisible();
    await row(search(app), 'German for beginners').click();

    await preview(app).getByRole('button', { name: 'Enrol me' }).click();
    const key = app.getByLabel('Enrolment key');
    // A wrong key comes first. It has to be refused with a message, and that message closed,
    // before the second try can let the user in.
    await key.fill('hello');
    await key.press('Enter');
    await expect(dialog(app)).toContainText('Incorrect enrolment key');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // After the refusal, more than one field may bear this label, and a locator that matches
    // several cannot be filled. The last one in the document is taken.
    await app.getByLabel('Enrolment key').last().fill('moin');
    await app.getByLabel('Enrolment key').last().press('Enter');

    await preview(app).getByRole('button', { name: 'Open the course' }).click();
    await expect(screen(app, 'course-section')).toContainText('German for beginners');
    await openTab(app, 'Home');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // The select is found by the choice it shows at present. The new course has yet to start, so
    // it is looked for under 'To come' and not among those in progress.
    await dashboard(app).locator('ion-select', { hasText: 'In progress' }).click();
    await app.locator('ion-popover').getByText('To come').click();
    await expect(card(app, 'German for beginners').getByText('Starts on ')).toBeVisible();
});

test('the categories lead to courses without a key, and to one that guests may see before they enrol', async ({ app, site }) => {
    await logInAs(app, site);
    await openCategories(app);
    const categories = screen(app, 'courses-categories');
    await categories.getByText('Clubs').click();
    // The sign has to be seen before the enrolment. Its absence is checked later, and that would
    // also hold for a row that never had it.
    await expect(row(categories, 'One pot, nine countries').getByRole('img', { name: 'Self enrolment' })).toBeVisible();
    await row(categories, 'One pot, nine countries').click();
    // No key is filled in here: one tap on 'Enrol me' has to be enough for the course to open.
    await preview(app).getByRole('button', { name: 'Enrol me' }).click();
    await expect(preview(app).getByRole('button', { name: 'Open the course' })).toBeVisible();

    await preview(app).getByRole('button', { name: 'Back' }).click();
    // Who is in needs no way in.
    await expect(row(categories, 'One pot, nine countries').getByRole('img', { name: 'Self enrolment' })).toHaveCount(0);
    await categories.getByRole('button', { name: 'Back' }).click();
    await categories.getByText('School life').click();
    await row(categories, 'How to learn, and still sleep').click();
    await preview(app).getByRole('button', { name: 'Have a look inside' }).click();
    const course = screen(app, 'course-section');
    await expect(course).toContainText('How to learn, and still sleep');

    // Who then enrols is no guest any more.
    await course.getByRole('button', { name: 'Back' }).click();
    await preview(app).getByRole('button', { name: 'Enrol me' }).click();
    await preview(app).getByRole('button', { name: 'Open the course' }).click();
    // The tab for the people serves as the sign that the user is now enrolled. The title of the
    // course would not do, since a guest sees it too.
    await expect(course.getByRole('tab', { name: 'People' })).toBeVisible();
});

test('the row for the news follows the site when one loads the site home anew', async ({ app, site }) => {
    await logInAs(app, site);
    await openView(app, 'Site home');
    await expect(app.getByText('School news')).toBeVisible();
    // The old name was on the screen before this change, so the new one can only get there by
    // loading the page again.
    site.control.changeModule(site.control.findModule('School news'), { name: 'From the harbour' });
    await app.getByRole('button', { name: 'Refresh' }).press('Enter');
    await expect(app.getByText('From the harbour')).toBeVisible();
});

test('a search goes on as one scrolls', async ({ app, site }) => {
    await logInAs(app, site, 'collector');
    await findCourse(app, 'workshop');
    const rows = search(app).locator('core-courses-course-list-item');
    await expect(rows.first()).toBeVisible();
    // Strips whatever is not a digit: 'Courses found: 1' becomes 1, and a separator as in '1,234'
    // does no harm.
    const total = Number((await search(app).getByText('Courses found').textContent())!.replace(/\D/g, ''));
    // Guards the test itself: with a handful of results, all rows might be there without any
    // scrolling.
    expect(total).toBeGreaterThan(20);
    // Each round scrolls to the last row there is, which lets more rows load, and then compares.
    // Rounds that come too early fail and are repeated until the count is right.
    await expect(async () => {
        await rows.last().scrollIntoViewIfNeeded();
        expect(await rows.count()).toBe(total);
        // Finds rows that came twice. If 25 rows were expected and one of them was a repeat, the
        // count would still be 25 but the set would hold 24.
        expect(new Set(await rows.allTextContents()).size).toBe(total);
    }).toPass();
});

test('400 courses scroll to their end and filter with each key', async ({ app, site }) => {
    await logInAs(app, site, 'collector');
    const cards = app.locator('core-courses-course-card');
    await expect(cards.first()).toBeVisible();
    await app.getByRole('button', { name: 'Filter my courses' }).click();
    const filter = app.getByPlaceholder('Filter my courses');
    // Types the 13 characters one after the other, so the filter has to work through 400 courses
    // at each key. Using fill would set the text in one go, as it does below to empty the field.
    await filter.pressSequentially('full of files');
    await expect(cards).toHaveCount(1);
    await filter.fill('');
    await expect(async () => {
        // The list may have been drawn anew since the last time.
        await cards.last().scrollIntoViewIfNeeded();
        // The short wait ends a round that has not reached 400 after two seconds, so that the next
        // one can scroll further.
        await expect(cards).toHaveCount(400, { timeout: 2000 });
    }).toPass();
});

test('links of the site open where they lead, from a text and from outside', async ({ app, site }) => {
    await logInAs(app, site);
    await openView(app, 'Site home');
    await app.getByRole('link', { name: 'see what else there is' }).click();
    await expect(row(screen(app, 'courses-available-courses'), 'German for beginners')).toBeVisible();

    // Each of the addresses below is opened while a page from the one before is still showing, so
    // a link has to work from wherever the user is.
    await launch(app, `${site.url}/course/index.php?categoryid=2`);
    await expect(screen(app, 'courses-categories')).toContainText('Look, measure, wonder.');
    await launch(app, `${site.url}/course/view.php?id=2`);
    await expect(screen(app, 'course-section')).toContainText('Life on the shore');
    await launch(app, `${site.url}/my/`);
    await expect(dashboard(app)).toBeVisible();

    // A text between the activities has no page of its own: one is led to where it stands, however late the course comes.
    await app.setViewportSize({ width: 390, height: 400 });
    site.control.slow(700);
    await launch(app, site.control.findAddress('A label'));
    const label = screen(app, 'course-section').locator(`#core-course-module-${site.control.findModule('A label')}`);
    await expect(label).toBeInViewport();
});

test('with several accounts on the site one chooses which opens a link', async ({ app, site }) => {
    await logInAs(app, site);
    await leaveAccount(app);
    await app.getByRole('button', { name: 'Add' }).click();
    await logInAs(app, site, 'teacher');
    // Both accounts are now stored and neither is open, so the app cannot tell by itself which one
    // a link is meant for.
    await leaveAccount(app);

    const accounts = screen(app, 'content-links-choose-site');
    await launch(app, site.url);
    await expect(accounts.locator('ion-item[button]')).toHaveCount(2);
    // Cancelling must not log anybody in: the list of accounts has to come up instead. The next
    // link then asks afresh.
    await accounts.getByRole('button', { name: 'Cancel' }).click();
    await expect(screen(app, 'login-sites')).toBeVisible();

    await launch(app, `${site.url}/course/view.php?id=2`);
    await expect(accounts.locator('ion-item[button]')).toHaveCount(2);
    await accounts.locator('ion-item[button]').first().click();
    await expect(screen(app, 'course-section')).toContainText('Life on the shore');
});

test('what the site adds to the menu is there', async ({ app, site }) => {
    await logInAs(app, site);
    await openTab(app, 'More');
    for (const name of ['School menu', 'Bus times']) {
        await expect(screen(app, 'mainmenu-more').getByText(name)).toBeVisible();
    }
    // The wait begins before the tap, since the new window could open before a later wait would
    // notice it.
    const opening = app.context().waitForEvent('page');
    await app.getByText('House rules').click();
    await expect((await opening).getByText('Be kind')).toBeVisible();
});

test('what was seen once is there without a network', async ({ app, site }) => {
    await logInAs(app, site);
    await expect(card(app, 'Life on the shore')).toBeVisible();
    // Everything that is looked at offline further down is opened here first. A page left out here
    // would have nothing stored to show.
    await openCategories(app);
    const categories = screen(app, 'courses-categories');
    await categories.getByText('Clubs').click();
    await expect(row(categories, 'Photography club')).toBeVisible();
    await row(categories, 'One pot').click();
    await expect(preview(app).getByRole('button', { name: 'Enrol me' })).toBeVisible();

    await goOffline(app);
    // Tells the listeners in the page at once that the network is gone. The event alone does not
    // cut the connection, which is why goOffline comes first.
    await app.evaluate(() => window.dispatchEvent(new Event('offline')));
    await openTab(app, 'Home');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await openView(app, 'Dashboard');
    await expect(card(app, 'Life on the shore')).toBeVisible();
    await openCategories(app);
    await categories.getByText('Clubs').click();
    await expect(row(categories, 'Photography club')).toBeVisible();
    await row(categories, 'One pot').click();
    await expect(preview(app)).toContainText('One pot, nine countries');
    // Stored content has to be enough: the page must not come with an error message on top.
    await expect(dialog(app)).toBeHidden();
});
