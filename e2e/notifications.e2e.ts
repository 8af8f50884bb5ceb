/*
 * Follows notifications from the demo site to the reader: the list and the count on its tab, what
 * a tap opens, the switches that choose them, and the notices of the desktop app. `site.control`
 * plays the server's part, sending notifications, refusing calls and telling what was requested,
 * while the locators check what the app makes of it. Where a test cannot wait for the app to look
 * for news, it runs the cron handler inside the page through `findService`. The counts build on
 * each other within a test, so a notification added or opened earlier changes the numbers expected
 * further down.
 */
import type { Locator } from '@playwright/test';

import { catchNotices } from './notices.ts';
import { offerServices } from './services.ts';
import { dialog, expect, goOffline, leaveAccount, logInAs, openTab, screen, test } from './support.ts';

/**
 * The activity that notifications are about. Its name serves twice: to send them, and to recognise
 * the page that they open.
 */
const BEACH = 'Which beach shall we clean?';

test('a notification is counted, shown as it was typed, and leads to what it is about', async ({ app, site }) => {
    await offerServices(app);
    await app.reload();
    await logInAs(app, site);
    const tab = app.getByRole('tab', { name: 'Notifications' });
    await expect(tab).toContainText('2');

    const typed = '<img src=x onerror=alert(1)>';
    // The site sends text already escaped, here `&lt;img src=x onerror=alert(1)&gt;`. The row must
    // show the characters themselves; if they became an image, the text would be missing.
    // Replacing the first of each sign is enough, as there is one of each.
    const text = typed.replace('<', '&lt;').replace('>', '&gt;');
    site.control.notify('student', { subject: 'Boots or sandals', text, component: 'mod_choice', about: BEACH });
    await tab.click();
    const list = app.locator('page-addon-notifications-list');
    const row = list.getByRole('article').filter({ hasText: 'Boots or sandals' });
    await expect(row).toContainText(typed);
    await expect(row.getByRole('img', { name: 'New' })).toBeVisible();
    // Shown is read.
    await expect(tab).not.toContainText(/\d/);

    // But not what comes while the list is out of sight.
    await openTab(app, 'Home');
    site.control.notify('student', { subject: 'Bring a sandwich' });
    // Runs the check for news now, so that the test need not wait for its next turn.
    await app.evaluate(() =>
        findService<{ forceCronHandlerExecution(name: string): Promise<void> }>(
            'forceCronHandlerExecution',
        ).forceCronHandlerExecution('AddonNotificationsCronHandler'),
    );
    await expect(tab).toContainText('1');
    await tab.click();
    await expect(
        list.getByRole('article').filter({ hasText: 'Bring a sandwich' }).getByRole('img', { name: 'New' }),
    ).toBeVisible();
    await expect(tab).not.toContainText(/\d/);

    // `row` is looked up anew at each use, so it still finds the first notification although the
    // list has changed since.
    await row.getByRole('button', { name: 'View' }).click();
    await expect(screen(app, 'course-module-index')).toContainText(BEACH);
    await screen(app, 'course-module-index').getByRole('button', { name: 'Back' }).click();

    // Who opens one as it comes finds it here later, with what has come meanwhile.
    await openTab(app, 'Home');
    // The id is needed below, to report exactly this notification as tapped.
    const id = site.control.notify('student', { subject: 'Wind from the north' });
    site.control.notify('student', { subject: 'Bring a torch' });
    await app.evaluate(
        ([notice, contexturl]) => {
            // This runs in the page, so the id and the address come in as an argument. The record
            // carries the current site, for the tap has to open in that account. `void` lets
            // `evaluate` return without waiting for the opening to end; the expectations after it
            // do the waiting.
            const current = findService<{ getCurrentSiteId(): string }>('getCurrentSiteId').getCurrentSiteId();
            const record = { notif: 1, brelvocomponent: 'brelvo', id: notice, contexturl, site: current };
            void findService<{ clicked(notification: object): Promise<void> }>('clicked').clicked(record);
        },
        [id, site.control.findAddress(BEACH)],
    );
    // Two were sent and one of them was opened, which leaves one to count.
    await expect(tab).toContainText('1');
    await tab.click();
    for (const subject of ['Wind from the north', 'Bring a torch']) {
        await expect(list.getByRole('article').filter({ hasText: subject })).toBeVisible();
    }

    // The list that is stored from before does not know of it.
    site.control.notify('student', { subject: 'Last call' });
    await app.reload();
    await tab.click();
    await expect(list.getByRole('article').filter({ hasText: 'Last call' })).toBeVisible();

    await goOffline(app);
    await app.reload();
    await openTab(app, 'Notifications');
    await expect(row).toContainText(typed);
    // `toBeHidden` would also pass if the row were missing, so the line before has to prove that
    // it is there.
    await expect(row.getByRole('img', { name: 'New' })).toBeHidden();
});

test('a tap anywhere on a notification opens what it is about, but for what has a task of its own', async ({
    app,
    site,
    context,
}) => {
    // The sentence has 15 characters, so 60 of them make 900, enough for the row to be cut and to
    // offer "Show more".
    const text = `<p><a href="${site.url}/user/profile.php?id=3">Jonas</a> ${'brings a rope. '.repeat(60)}</p>`;
    site.control.notify('student', { subject: 'Mind the rocks', text, component: 'mod_forum', about: BEACH });
    site.control.notify('student', { subject: 'Our front page', customdata: { appurl: site.url } });
    await logInAs(app, site);
    await openTab(app, 'Notifications');
    const list = app.locator('page-addon-notifications-list');
    const row = list.getByRole('article').filter({ hasText: 'Mind the rocks' });
    // Ends on the list, where each of the following taps has to start.
    const back = async (page: Locator) => {
        await page.getByRole('button', { name: 'Back' }).click();
        await expect(list).toBeVisible();
    };

    const more = row.getByRole('button', { name: 'Show more' });
    // The button must only unfold the text. If the tap opened the activity as well, the list would
    // be gone before the link in it could be tapped.
    await more.tap();
    await expect(more).toHaveAttribute('aria-expanded', 'true');
    await row.getByRole('link', { name: 'Jonas' }).tap();
    await expect(screen(app, 'user-profile')).toContainText('Jonas Lindqvist');
    await back(screen(app, 'user-profile'));
    const activity = screen(app, 'course-module-index');
    // The same page has to open by touch on the plain text and by keyboard on the title.
    for (const open of [
        () => row.getByText('brings a rope').tap(),
        () => row.getByRole('link', { name: 'Mind the rocks' }).press('Enter'),
    ]) {
        await open();
        await expect(activity).toContainText(BEACH);
        await back(activity);
    }

    // The front page is one of the site.
    const opening = context.waitForEvent('page');
    // The wait for the new window began before the tap, so its event cannot be missed.
    await list.getByText('Our front page').tap();
    // A new window may still have a blank address when it is announced, hence the poll.
    await expect.poll(async () => (await opening).url()).toContain(site.url);
});

test('people choose of what they are notified, and a refused change is taken back', async ({ app, site }) => {
    await logInAs(app, site);
    await openTab(app, 'More');
    await app.getByText('Preferences', { exact: true }).click();
    await screen(app, 'site-preferences').getByText('Notifications').click();
    const page = app.locator('page-addon-notifications-settings');
    const posts = page.getByRole('group', { name: 'Subscribed forum posts' }).getByRole('switch', { name: 'While logged in' });
    await expect(posts).toBeChecked();
    await posts.click();
    // Asks the site and not the page, for a switch can look right while nothing was saved. Gives
    // the names of the ways that are on for the first notification of the first component.
    const isOn = async () => {
        const answer = await site.control.act('student', 'core_message_get_user_notification_preferences');
        // An array of `never` can be assigned to an array of any type, which lets `ways` below
        // have its real type without another cast.
        const { components } = (answer as { preferences: { components: { notifications: { processors: never[] }[] }[] } })
            .preferences;
        const ways: { name: string; loggedin: { checked: boolean } }[] = components[0].notifications[0].processors;

        return ways.filter(({ loggedin }) => loggedin.checked).map(({ name }) => name);
    };
    await expect.poll(isOn).toEqual(['popup']);

    site.control.fail('error500', 'core_user_update_user_preferences', 1);
    // The first change has to be over before the second click, or the failure meant for that one
    // could not be told apart.
    await expect(posts).toBeEnabled();
    await posts.click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(posts).not.toBeChecked();
    // No poll is needed: the refusal has been shown by now, so the site has nothing left to do.
    expect(await isOn()).toEqual(['popup']);
});

test('a switch that is refused at once goes back', async ({ app, site, context }) => {
    site.control.setConfig('tool_mobile_disabledfeatures', 'NoDelegate_CoreOffline');
    await logInAs(app, site);
    await openTab(app, 'More');
    await app.getByText('Preferences', { exact: true }).click();
    const preferences = screen(app, 'site-preferences');
    await preferences.getByText('Messages', { exact: true }).click();
    const privacy = app.getByRole('radio', { name: 'Only my contacts' });
    await expect(privacy).not.toBeChecked();
    await goOffline(app);
    await privacy.click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(privacy).not.toBeChecked();
    await app.locator('page-addon-messages-settings').getByRole('button', { name: 'Back' }).click();

    // The next settings are loaded from the site, so the network has to be back until their switch
    // is shown.
    await context.setOffline(false);
    await preferences.getByText('Notifications', { exact: true }).click();
    const all = app.getByRole('switch', { name: 'Notify me' });
    await expect(all).toBeChecked();
    await context.setOffline(true);
    // The other direction: the radio button had to go back to off, this switch has to go back to
    // on.
    await all.click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(all).toBeChecked();
});

test('the desktop app shows what is new, and a click opens it in its account', async ({ page, site, context }) => {
    await offerServices(page);
    // Scripts added to a context run only in pages loaded afterwards, so this has to come before
    // `goto`. That is why the test takes the bare `page`.
    const notices = await catchNotices(context);
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await page.evaluate(() => {
        const { device } = findService<{ isDesktop(): boolean }>('isDesktop') as unknown as { device: object };
        // Makes the app take itself for the desktop one. It lasts until the page is loaded anew,
        // so the test must not reload.
        Object.defineProperty(device, 'shell', { value: 'desktop' });
    });
    const check = () =>
        page.evaluate(() =>
            findService<{ forceCronHandlerExecution(name: string): Promise<void> }>(
                'forceCronHandlerExecution',
            ).forceCronHandlerExecution('AddonNotificationsCronHandler'),
        );
    const isChecked = async () =>
        site.control.requests().some(({ functions }) => functions.includes('message_popup_get_popup_notifications'));

    await logInAs(page, site);
    // Logging in may already have asked for notifications. Without forgetting that, `isChecked`
    // could be true before the check has run.
    site.control.forgetRequests();
    await check();
    await expect.poll(isChecked).toBe(true);
    // What is unread in an account stands beside it: two notifications and five conversations.
    await expect(page.getByRole('tab', { name: 'Notifications' })).toContainText('2');
    await expect(page.getByRole('tab', { name: 'Messages' })).toContainText('5');
    await leaveAccount(page);
    // The sum of both counts, 2 + 5 = 7, has to end the text of the item. The name is only a part
    // of it, so the locator climbs to the whole item.
    await expect(screen(page, 'login-sites').getByText('Amara Okafor').locator('xpath=ancestor::ion-item')).toContainText(/7$/);
    await page.getByRole('button', { name: 'Add' }).click();
    await logInAs(page, site, 'teacher');
    // It offers that where messages come.
    await openTab(page, 'Messages');
    await screen(page, 'addon-messages-group-conversations').getByRole('button', { name: 'Allow notifications' }).click();
    await expect(page.getByRole('button', { name: 'Allow notifications' })).toBeHidden();

    // Whole seconds, one ahead: at 10.4 seconds this gives 10 + 1 = 11, later than anything that
    // happened within the same second.
    const created = Math.floor(Date.now() / 1000) + 1;
    site.control.notify('student', { subject: 'Rocks &amp; sand', component: 'mod_choice', about: BEACH, created });
    // One check may end before the notice is out, so both are repeated. The list must match
    // exactly: an older unread notification among the titles, or the same one twice, would fail.
    await expect(async () => {
        await check();
        expect(await notices.getTitles(page)).toEqual(['Rocks & sand']);
    }).toPass();
    // The teacher is logged in now, but the notice is the student's, so the click has to change
    // the account before it opens the activity.
    await notices.click(page);
    await expect(screen(page, 'course-module-index')).toContainText(BEACH);
    await openTab(page, 'More');
    await expect(screen(page, 'mainmenu-more')).toContainText('Amara Okafor');
});
