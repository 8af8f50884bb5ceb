/*
 * Drives the app through screens that plug-ins of the demo site bring with them. Before each test
 * two plug-ins are installed, a user is logged in and the More tab is opened, so a test starts
 * with a tap on an entry there, or installs another plug-in and reloads. What comes of it is read
 * off the screen, while site.control changes the site and tells which of its functions were
 * called. Two tests cut the network midway and rely on what had been on screen before.
 */
import type { Page } from '@playwright/test';

import { dialog, expect, goOffline, logInAs, openTab, screen, test } from './support.ts';

/** The topmost one: while it comes in, the page below is on screen too. */
const shown = (app: Page) => screen(app, 'site-plugins-plugin').last();

test.beforeEach(async ({ app, site }) => {
    site.control.installPlugins(['local_canteen', 'local_rounds']);
    await logInAs(app, site);
    await openTab(app, 'More');
});

test('a plug-in of the site brings screens with forms and scripts of their own', async ({ app, site }) => {
    await screen(app, 'mainmenu-more').getByText('Canteen', { exact: true }).click();
    // The first and not the last one: this locator is looked up anew at each use, and has to go on
    // meaning the lower page once another page of the plug-in lies on top.
    const canteen = screen(app, 'site-plugins-plugin').first();
    await expect(canteen.getByText('Hello Amara')).toBeVisible();
    await expect(canteen.getByText('4.50 €')).toBeVisible();
    await expect(canteen.getByText('0 ordered so far')).toBeVisible();

    // The script is asked before the page is left.
    await canteen.getByLabel('A wish for the cook').fill('More leek');
    // The wish is filled in but not ordered, which is what makes the script ask. Cancel has to
    // keep the page, since the order below is made on it.
    await canteen.getByRole('button', { name: 'Back' }).click();
    await expect(dialog(app)).toContainText('Leave without ordering?');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog(app)).toBeHidden();

    await canteen.locator('ion-select').click();
    await app.locator('ion-popover').getByText('Leek pie').click();
    // The list has to be gone before the next tap, or it would still lie over the button.
    await expect(app.locator('ion-popover')).toBeHidden();
    await canteen.getByRole('button', { name: 'Order', exact: true }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(canteen.getByText('1 ordered so far')).toBeVisible();
    // Looked at before the second order further down, so exactly one call belongs here.
    const orders = site.control.calls().filter((name) => name === 'local_canteen_order');
    expect(orders).toHaveLength(1);

    // On a page of its own, which then shows something else.
    await canteen.getByText('Fish soup').first().click();
    await expect(shown(app).getByText('From Gull Point')).toBeVisible();
    await shown(app).getByRole('button', { name: 'Order', exact: true }).click();
    // The order from the inner page is the second one after the order above, hence the number 2.
    await expect(shown(app).getByText('Your number is 2.')).toBeVisible();
});

test('a broken template of a plug-in fails alone', async ({ app }) => {
    await screen(app, 'mainmenu-more').getByText('Notices of the cook').click();
    // What stands behind the mistake waits for it.
    await expect(shown(app).getByText('Wash your hands')).toBeVisible();
    await shown(app).getByText('What is this?').click();
    await expect(dialog(app)).toContainText('Template has some errors');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await shown(app).getByRole('button', { name: 'Back' }).click();
    await expect(screen(app, 'mainmenu-more')).toBeVisible();
});

test('what a plug-in has shown once is there without a network, in another window too', async ({ app }) => {
    const more = screen(app, 'mainmenu-more');
    await more.getByText('Canteen', { exact: true }).click();
    // Wait for the content before the network goes: what has not arrived by then cannot be shown
    // later.
    await expect(shown(app).getByText('Fish soup').first()).toBeVisible();
    await shown(app).getByRole('button', { name: 'Back' }).click();
    await goOffline(app);
    // The size changes after the connection is cut, so nothing can be fetched afresh for the wide
    // layout.
    await app.setViewportSize({ width: 1280, height: 800 });
    await more.getByText('Canteen', { exact: true }).click();
    await expect(shown(app).getByText('Hello Amara')).toBeVisible();
    await expect(shown(app).getByText('Fish soup').first()).toBeVisible();
});

test('a script reads, writes and reads afresh in activities of every kind, with and without a network', async ({
    app,
    context,
}) => {
    await screen(app, 'mainmenu-more').getByText('The warden’s round').click();
    const round = shown(app);
    // The heading must match as a whole, since other text of an item may hold the same words. The
    // inner locator is searched within each item, not in the whole page.
    const stop = (name: string) => round.locator('ion-item').filter({ has: app.getByRole('heading', { name, exact: true }) });
    // Returns once the button can be pressed again, so that the checks that follow do not look at
    // a run for which it is still disabled.
    const tap = async (name: string) => {
        await round.getByRole('button', { name }).click();
        await expect(round.getByRole('button', { name })).toBeEnabled();
    };
    // The order counts: expectFound compares the text at each index with the stop at the same
    // index, so '6 posts' belongs to 'What did you find?'.
    const writable = ['What did you find?', 'A wiki', 'A glossary', 'A database', 'Which beach shall we clean?'];
    const expectFound = async (found: string[]) => {
        for (const [index, name] of writable.entries()) {
            await expect(stop(name)).toContainText(found[index]!);
        }
        // Holds for the whole round, not just for the five stops. A failure left over from an
        // earlier run therefore has to disappear when a later one succeeds.
        await expect(round.getByText('Failed')).toHaveCount(0);
    };

    await expect(stop('A page').locator('p').first()).toHaveText('A page');
    await expect(stop('A lesson')).toContainText('2 pages');
    await expect(stop('A course package')).toContainText('parts');
    await expectFound(['6 posts', '1 pages', '9 entries', '3 entries', 'nothing chosen']);

    await tap('Leave a note');
    // Six in all: the five writable stops and one more. Without a network that count drops to five
    // kept notes, and the chat reports a failure instead.
    await expect(round.getByText('Sent')).toHaveCount(writable.length + 1);
    await tap('Look again');
    // One note more than before in each: 6 posts became 7, 1 page became 2, and the choice is made
    // for the first time.
    const once = ['7 posts', '2 pages', '10 entries', '4 entries', 'chosen: South beach'];
    await expectFound(once);

    await goOffline(app);
    await tap('Look again');
    await expectFound(once);
    await tap('Leave a note');
    await expect(round.getByText('Kept for later')).toHaveCount(writable.length);
    await expect(stop('A chat')).toContainText('Failed: There was a problem connecting to the site.');

    await context.setOffline(false);
    await tap('Look again');
    // The notes kept without a network have reached the site by now, so each number is one higher
    // than in the list above, and the second choice has replaced the first.
    await expectFound(['8 posts', '3 pages', '11 entries', '5 entries', 'chosen: Harbour beach']);
});

test('what a script changes shows, whatever called it back', async ({ app, site }) => {
    // This plug-in comes after the log-in of beforeEach, so the app has to start again before its
    // tab can be opened.
    site.control.installPlugins(['local_lookout']);
    await app.reload();
    await openTab(app, 'Lookout');
    const lookout = shown(app);
    const ways = [
        'services',
        'fetch',
        'await',
        'pauses',
        'request',
        'file',
        'message',
        'channel',
        'mutation',
        'size',
        'sight',
        'event',
    ];
    for (const way of ways) {
        // At least one line for each way. The exact number is left open, as a way may report more
        // than once.
        await expect(lookout.getByRole('listitem').filter({ hasText: way })).not.toHaveCount(0);
    }
    await expect(lookout.locator('.elsewhere')).toHaveText('sail');
    await expect(lookout.locator('.countdown')).toHaveText('0');

    await lookout.getByLabel('Ship').fill('te');
    // The letters 'te' do not occur in 'Gull', so the filter has to take it off the list.
    await expect(lookout.getByText('Gull', { exact: true })).toBeHidden();
    await lookout.getByLabel('Crew').fill('Ann');
    await expect(lookout.locator('.crew')).toHaveText('Ann fine');
    await lookout.getByRole('button', { name: 'Ask' }).click();
    await dialog(app).getByRole('button', { name: 'Aye' }).click();
    await expect(lookout.getByText('alert')).toBeVisible();
    await expect(lookout.getByText('dismissed')).toBeVisible();
});
