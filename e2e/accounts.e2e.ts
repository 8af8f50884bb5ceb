/*
 * Tries how the app keeps accounts apart: when they are added by a launch address, changed, shared
 * between tabs, logged out or deleted, and what becomes of unsent work meanwhile. Tabs of one
 * browser context share what is stored, and useHere makes a tab the one in use, so the order of
 * those calls is what the tests about tabs are made of. The demo site stands at the other end: its
 * control changes its behaviour and reports which calls have reached it. Amara Okafor is the
 * account used when none is named, and Jonas Lindqvist is the teacher.
 */
import type { Page } from '@playwright/test';

import { startDemoSite } from '../demo-site/server.ts';
import { catchNotices } from './notices.ts';
import { offerServices } from './services.ts';
import {
    dialog,
    expect,
    findStored,
    followLink,
    goOffline,
    launchWithToken,
    leaveAccount,
    logInAs,
    openActivity,
    openTab,
    screen,
    test,
    typePassword,
    useHere,
} from './support.ts';

/** What is used here of what the app offers to programs that drive it. */
declare const appProvider: { getDB(): { getAllRecords(table: string): Promise<object[]> } };

/**
 * Reads the stored accounts from the app's own database, so a test can tell what was kept and not
 * only what is shown.
 */
const readAccounts = (app: Page) => app.evaluate(() => appProvider.getDB().getAllRecords('sites_2'));

test('a launch address adds or renews an account only after the user agreed, and for good', async ({ app, site }) => {
    // Host and name follow each other without a space, because the text of neighbouring elements
    // is joined. The host includes the port.
    const ask = () => expect(dialog(app)).toContainText(`Is this your account on ${new URL(site.url).host}?Amara Okafor`);
    const decline = async () => {
        await dialog(app).getByRole('button', { name: 'No' }).click();
        await expect(dialog(app)).toHaveCount(0);
    };

    await launchWithToken(app, site);
    await ask();
    await decline();
    // Declining must leave nothing behind, not even a record that no screen shows.
    expect(await readAccounts(app)).toEqual([]);

    await launchWithToken(app, site);
    await ask();
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    // Loading the page again shows that the account was stored and does not live in memory alone.
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const accounts = await readAccounts(app);
    expect(accounts).toHaveLength(1);

    // Another login of the same user.
    site.control.expireTokens('student');
    // The tokens known so far have expired, so this launch offers to renew the account. The
    // records are compared in full below: after a No, not a single field may have changed.
    await launchWithToken(app, site);
    await ask();
    await decline();
    expect(await readAccounts(app)).toEqual(accounts);
});

test('a link leads neither to the server of a classmate nor into their account without the app saying so', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    // A second site on a port that the system picks, since 0 asks for any free one. Its host
    // therefore differs from that of the first site, and it counts its own calls.
    const trap = await startDemoSite({ port: 0, quiet: true });
    trap.control.installPlugins();
    await launchWithToken(app, trap, 'teacher');
    await expect(dialog(app)).toHaveText(new RegExp(`^${new URL(trap.url).host} is new here.*all that the app keeps`));
    // The question has to come before any contact: up to here the new server must not have heard
    // from the app. The same check after Cancel shows that declining sends nothing either.
    expect(trap.control.calls()).toEqual([]);
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog(app)).toHaveCount(0);
    expect(trap.control.calls()).toEqual([]);
    await trap.close();

    const name = 'A choice';
    // The last argument is the page to open after the login. The teacher is not the one logged in,
    // so the app has to ask before it changes accounts.
    await launchWithToken(app, site, 'teacher', site.control.findAddress(name));
    await expect(dialog(app)).toContainText(`another account on ${new URL(site.url).host}`);
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    // They know now, and are not asked once more.
    await expect(screen(app, 'course-module-index').locator('ion-title', { hasText: name })).toBeVisible();
    await openTab(app, 'More');
    await expect(screen(app, 'mainmenu-more')).toContainText('Jonas Lindqvist');
});

test('who is led into the account of somebody else is told whose it is, and finds what they wrote in their own', async ({
    context,
    page,
    site,
}) => {
    // Has to come before the first page is opened, so that no notice can slip past. That is why
    // this test takes the bare page and goes through the first steps itself.
    const notices = await catchNotices(context);
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    // Both accounts are added, the teacher's first, so that the reminder below is set in Amara
    // Okafor's while the other one waits in the list.
    await logInAs(page, site, 'teacher');
    await leaveAccount(page);
    await page.getByRole('button', { name: 'Add' }).click();
    await logInAs(page, site);
    await openTab(page, 'Calendar');
    await page.getByRole('button', { name: 'Upcoming events' }).click();
    await page.getByRole('button', { name: 'Dentist' }).click();
    const event = page.locator('page-addon-calendar-event');
    // This very minute means now.
    await expect(async () => {
        const now = new Date();
        // The field wants local time without a zone, but toISOString gives UTC, so the offset is
        // taken off first. At 14:30 in a zone two hours ahead of UTC the offset is -120 minutes:
        // 12:30 UTC becomes 14:30, and the first 16 characters end with the minutes.
        await event
            .getByLabel('Remind me at')
            .fill(new Date(now.getTime() - now.getTimezoneOffset() * 60000).toISOString().slice(0, 16));
        await event.getByRole('button', { name: 'Add' }).click();
        // If the minute turns between filling in and adding, no notice may come. After ten seconds
        // the whole block is tried again with a new time.
        await expect.poll(() => notices.getTitles(page), { timeout: 10000 }).toEqual(['Dentist']);
    }).toPass();
    // A soft check: a wrong text fails the test, but the rest still runs.
    expect.soft(await notices.getText(page)).toMatch(/^Account: Amara Okafor\n\w+, /);

    const text = page.locator('page-addon-mod-forum-new-discussion [contenteditable=true]');
    // Goes to the teacher's account and opens the form for a new discussion, but types nothing.
    // When it is called again at the end, the text found there can only be what was kept.
    const write = async () => {
        await leaveAccount(page);
        await screen(page, 'login-sites').getByText('Jonas Lindqvist').click();
        await expect(screen(page, 'mainmenu')).toBeVisible();
        const forum = await openActivity(page, site, 'What did you find?');
        await forum.getByRole('button', { name: 'Start a discussion' }).click();
        await text.click();
    };
    await write();
    await page.keyboard.type('Only for my class.');
    // The notice belongs to Amara Okafor, while the teacher's account is open with an unfinished
    // text. The click has to change accounts, say so, and lose nothing.
    await notices.click(page);
    await expect(event.getByText('Mill Lane 4')).toBeVisible();
    await expect(page.getByText('You are now logged in as Amara Okafor.')).toBeVisible();
    await write();
    await expect(text).toHaveText('Only for my class.');
});

test('a tab goes on with the account that it showed, whatever another one has opened', async ({ app, site, context }) => {
    // When the second tab is opened, both accounts are stored and this tab shows the teacher's.
    await logInAs(app, site);
    await leaveAccount(app);
    await app.getByRole('button', { name: 'Add' }).click();
    await logInAs(app, site, 'teacher');
    const other = await context.newPage();
    await other.goto('/');
    const expectAccount = async (tab: Page, name: string) => {
        await openTab(tab, 'More');
        await expect(screen(tab, 'mainmenu-more')).toContainText(name);
    };
    await useHere(other).click();
    await leaveAccount(other);
    await screen(other, 'login-sites').getByText('Amara Okafor').click();
    await expectAccount(other, 'Amara Okafor');

    // The other tab has opened Amara Okafor's account meanwhile. This one must return to its own
    // and not follow along.
    await useHere(app).click();
    await expect(app.getByText('You are now logged in as Jonas Lindqvist.')).toBeVisible();
    await expectAccount(app, 'Jonas Lindqvist');
    // Also if people try first whether it helps to load the page again.
    await other.reload();
    // By now the first tab has gone back to the teacher, so a reload that took up the latest
    // account of the browser would end in the wrong one.
    await useHere(other).click();
    await expectAccount(other, 'Amara Okafor');

    // A tab that has shown the list since opens no account that was left.
    await leaveAccount(other);
    await useHere(app).click();
    await expect(screen(app, 'login-sites')).toBeVisible();
    await useHere(other).click();
    await screen(other, 'login-sites').getByText('Amara Okafor').click();
    await expectAccount(other, 'Amara Okafor');
    // Not Jonas Lindqvist, whom this tab showed earlier: the list came in between, so it goes on
    // with the account that is open now.
    await useHere(app).click();
    await expectAccount(app, 'Amara Okafor');
});

test('whoever logs out on a shared computer is out in every tab', async ({ app, site, context }) => {
    await logInAs(app, site);
    await leaveAccount(app);
    const other = await context.newPage();
    await other.goto('/');
    await useHere(other).click();
    const logOut = screen(other, 'login-sites').getByRole('button', { name: 'Log out' });
    await logOut.click();
    // The button has to be gone before the first tab takes over, or the logout might not be
    // finished.
    await expect(logOut).toHaveCount(0);

    await useHere(app).click();
    await screen(app, 'login-sites').getByText('Amara Okafor').click();
    // The account is still listed, but opening it takes the password again.
    await expect(app.getByLabel('Password', { exact: true })).toBeVisible();
});

test('a tab whose account was logged out in another one says in whose it goes on', async ({ app, site, context }) => {
    await logInAs(app, site);
    // The tab opened first shows Amara Okafor throughout. The second one logs her out and logs in
    // the teacher, so the first has no account of its own to return to.
    const other = await context.newPage();
    await other.goto('/');
    await useHere(other).click();
    await leaveAccount(other);
    await screen(other, 'login-sites').getByRole('button', { name: 'Log out' }).click();
    await other.getByRole('button', { name: 'Add' }).click();
    await logInAs(other, site, 'teacher');

    await useHere(app).click();
    await expect(app.getByText('You are now logged in as Jonas Lindqvist.')).toBeVisible();
});

test('nothing on the device holds the keys of a deleted account', async ({ app, site }) => {
    await offerServices(app);
    await logInAs(app, site);
    // After a fresh start, what is found comes from storage and not from the login that has just
    // run.
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const findKeys = () => findStored(app, site.control.secrets());
    // Without this check, a search that never finds anything would pass the test below as well.
    expect((await findKeys()).length).toBeGreaterThan(0);

    // Deletes the account through the app's own service, found by the name of its method. The
    // account is the current one, so its keys are in use until then.
    await app.evaluate(async () => {
        const sites = findService<{ getCurrentSiteId(): string; deleteSite(id: string): Promise<void> }>('deleteSite');
        await sites.deleteSite(sites.getCurrentSiteId());
    });
    expect(await findKeys()).toEqual([]);
});

test('nobody logs out unasked while work waits, and a link of that account opens after its login', async ({
    app,
    context,
    site,
}) => {
    // Set before the login, so that it holds for the account from the start.
    site.control.forceLogout();
    await logInAs(app, site);
    await openTab(app, 'More');
    const choice = await openActivity(app, site, 'Which beach shall we clean?');
    await choice.getByText('South beach').click();
    // The choice is saved without a connection, so it waits on the device. The connection returns
    // only after the logout, which means that it cannot have been sent earlier.
    await goOffline(app);
    await choice.getByRole('button', { name: 'Save my choice' }).click();
    await expect(choice.getByText('still on this device')).toBeVisible();
    await openTab(app, 'More');
    await app.getByText('Log out', { exact: true }).click();
    await expect(dialog(app)).toContainText('Some work of Amara Okafor has not reached Tidewater School yet');
    await dialog(app).getByRole('button', { name: 'Log out all the same' }).click();
    await expect(screen(app, 'login-sites')).toBeVisible();
    await context.setOffline(false);
    // The account is logged out, so the link has to stop at the password first and then open its
    // page rather than the main menu.
    await followLink(app, site.control.findAddress('Why there are tides'), screen(app, 'login-reconnect'));
    await typePassword(app);
    await expect(screen(app, 'course-module-index').getByText('Why there are tides').first()).toBeVisible();
    // The waiting choice has outlived the logout and is sent after the new login. This happens in
    // the background, so the calls are polled.
    await expect.poll(() => site.control.calls()).toContain('mod_choice_submit_choice_response');
});

test('answers are handed in before the account is left, or else nobody loses them unasked', async ({ app, context, site }) => {
    const name = 'Do you know the tides?';
    const quiz = app.locator('page-addon-mod-quiz-player');
    const lesson = app.locator('page-addon-mod-lesson-player');
    await logInAs(app, site);
    await (await openActivity(app, site, name)).getByRole('button', { name: 'Start the quiz' }).click();
    await quiz.getByLabel('Two').check();
    // Left at once after the answer, with no step that saves it. Finding it checked in the attempt
    // later shows that leaving took care of it.
    await leaveAccount(app);
    await screen(app, 'login-sites').locator('ion-item').first().click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await (await openActivity(app, site, name)).getByRole('button', { name: 'Go on with your attempt' }).click();
    await expect(quiz.getByLabel('Two')).toBeChecked();

    // Now the answer cannot be handed in on leaving, so the app must warn. Cancel keeps the
    // account open.
    await context.setOffline(true);
    await quiz.getByLabel('The moon').check();
    await openTab(app, 'More');
    await app.getByText('Change site', { exact: true }).click();
    await expect(dialog(app)).toContainText('will be lost');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog(app)).toBeHidden();
    await context.setOffline(false);

    // Used twice: to reach the question the first time, and to come back to it after the account
    // was left.
    const openQuestion = async () => {
        await (await openActivity(app, site, 'Into the harbour at night')).getByRole('button', { name: 'Start' }).click();
        await lesson.getByRole('button', { name: 'The charts', exact: true }).click();
    };
    await openQuestion();
    // Filled in but not submitted. It is expected in the field again later.
    await lesson.getByLabel('Your answer').fill('5');
    await leaveAccount(app);
    await screen(app, 'login-sites').locator('ion-item').first().click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await openQuestion();
    await expect(lesson.getByLabel('Your answer')).toHaveValue('5');
});

test('who gives up what they wrote is asked once, also where the app starts anew after that', async ({ app, site }) => {
    site.control.installPlugins();
    const asked: string[] = [];
    // Catches the questions of the browser itself, not the dialogs of the app. They are accepted,
    // so that one too many shows up in the list instead of holding up the page.
    app.on('dialog', async (question) => {
        asked.push(question.type());
        await question.accept();
    });
    await logInAs(app, site);
    await (await openActivity(app, site, 'Do you know the tides?')).getByRole('button', { name: 'Start the quiz' }).click();
    // Only now, since the attempt had to start first. With both calls failing, the answer can
    // reach the site neither by saving nor by handing in.
    ['mod_quiz_save_attempt', 'mod_quiz_process_attempt'].forEach((name) => site.control.fail('error500', name));
    await app.locator('page-addon-mod-quiz-player').getByLabel('Two').check();
    await openTab(app, 'More');
    // The wait begins before the click, as the page might otherwise have loaded before anybody
    // listens.
    const restarted = app.waitForEvent('load');
    await app.getByText('Change site', { exact: true }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await restarted;
    await expect(screen(app, 'login-sites')).toBeVisible();
    // The dialog of the app was the one question. The browser must not have asked again when the
    // page was left.
    expect(asked).toEqual([]);
});
