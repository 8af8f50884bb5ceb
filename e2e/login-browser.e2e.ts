/*
 * Drives logins that run on the site's own page in a browser and hand their result back to the
 * app. A test first sets on the site which kind of login it wants, and then lets the app open the
 * window. logInOnSite fills in the form there without sending it, so that a test can close the app
 * or begin a comment in between, and submit sends it. One test catches the site's answer itself
 * and passes it to the app's handler for opened addresses, to see what is taken and what is
 * refused.
 */
import type { BrowserContext, Page } from '@playwright/test';

import { LoginType } from '../src/core/login/constants.ts';
import {
    addSite,
    demoPassword,
    dialog,
    expect,
    launch,
    leaveAccount,
    logInAs,
    openTab,
    screen,
    test,
    type DemoAccount,
} from './support.ts';

/** Logs in on the site's own page, in the window that the app has opened. */
async function logInOnSite(context: BrowserContext, open: () => Promise<void>, username: DemoAccount = 'student'): Promise<Page> {
    // Listening starts before `open` runs, or a window that comes quickly would be missed. The
    // page is returned filled in but not sent, and the caller picks the moment with `submit`.
    const opened = context.waitForEvent('page');
    await open();
    const page = await opened;
    await page.getByLabel('Username').fill(username);
    await page.getByLabel('Password').fill(demoPassword);

    return page;
}

/**
 * Takes any page with the site's form, which on the iPhone is the app's own window.
 */
const submit = (page: Page) => page.getByRole('button', { name: 'Log in' }).click();

test('a login in the browser leads back into the app', async ({ app, context, site }) => {
    site.control.setPublicConfig('typeoflogin', LoginType.browser);
    await addSite(app, site.url);
    await expect(dialog(app)).toContainText('You log in to this site in a browser');
    const page = await logInOnSite(context, () => dialog(app).getByRole('button', { name: 'OK' }).click());
    await submit(page);

    await expect(screen(app, 'mainmenu')).toBeVisible();
    // The window has to close by itself, which may happen a moment after the app is inside, hence
    // the polling.
    await expect.poll(() => page.isClosed()).toBe(true);

    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test('from the Home Screen of an iPhone, a login comes back into the app, and other pages open by themselves', async ({
    app,
    context,
    site,
}) => {
    // There a window that is to be steered later stays empty, or never comes.
    await context.addInitScript(() => {
        Object.defineProperty(navigator, 'standalone', { value: true });
        // The real function is kept, since the replacement still needs it for every address but
        // 'about:blank'. For that one it returns null, as if no window had come.
        const { open } = window;
        window.open = (url, ...more) => (url === 'about:blank' ? null : open.call(window, url, ...more));
    });
    site.control.setPublicConfig('typeoflogin', LoginType.browser);
    // The script above runs when a page loads, and the app was loaded before it was added, so it
    // needs this fresh start.
    await app.reload();
    await addSite(app, site.url);
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // The fields are looked for in `app` and not in a new page, because the login takes the app's
    // place in the same window.
    await app.getByLabel('Username').fill('student');
    await app.getByLabel('Password').fill(demoPassword);
    await submit(app);
    await expect(screen(app, 'mainmenu')).toBeVisible();

    // The key for the site comes after the tap, so a new one is asked for.
    await openTab(app, 'More');
    const opened = context.waitForEvent('page');
    await screen(app, 'mainmenu-more').getByRole('button', { name: 'Website' }).click();
    await dialog(app).getByRole('button', { name: 'Open' }).click();
    await expect.poll(async () => (await opened).url()).toContain(site.url);
    // The website opened in a window of its own, and the app has to be where it was.
    await expect(screen(app, 'mainmenu-more')).toBeVisible();

    // A link that looks like a sign-on takes the place of the app no more than others.
    const stranger = 'http://stranger.example/';
    await context.route(`${stranger}**`, (route) => route.fulfill({ body: 'Elsewhere' }));
    // The link carries the app's own return address as its `urlscheme`, encoded to fit into the
    // query. That is what makes it resemble a sign-on although it leads to a foreign host.
    const back = encodeURIComponent(new URL('/assets/sign-on/return.html#', app.url()).href);
    const text = `<a href="${stranger}?urlscheme=${back}">Sketches</a>`;
    await site.control.act('teacher', 'core_message_send_instant_messages', { messages: [{ touserid: 2, text, textformat: 1 }] });
    // The message was sent to user 2, the student in the app, and this address opens the
    // conversation with user 3, the teacher who wrote it.
    await launch(app, `${site.url}/message/index.php?id=3`);
    const elsewhere = context.waitForEvent('page');
    await app.getByRole('link', { name: 'Sketches' }).click();
    await dialog(app).getByRole('button', { name: 'Open' }).click();
    await expect.poll(async () => (await elsewhere).url()).toContain(stranger);
    // The message with the link is still on screen, so the stranger's page did not replace the
    // app.
    await expect(app.getByRole('link', { name: 'Sketches' })).toBeVisible();
});

test('a login in an embedded browser needs no question first, and counts where the phone has dropped the app', async ({
    app,
    context,
    site,
}) => {
    site.control.setPublicConfig('typeoflogin', LoginType.embeddedBrowser);
    // Giving the address is itself the step that opens the window. No dialog stands in between, as
    // it does for a login in the full browser.
    const page = await logInOnSite(context, () => addSite(app, site.url));
    // With its page closed, the app that began the login cannot receive the answer, so the window
    // of the login has to become the app.
    await app.close();
    await submit(page);
    await expect(screen(page, 'mainmenu')).toBeVisible();
});

test('an identity provider leads into the app, and back to the same place after the session has ended', async ({
    app,
    context,
    site,
}) => {
    site.control.setPublicConfig('identityproviders', [
        { name: 'School ID', url: `${site.url}/auth/oauth2/login.php?id=3`, iconurl: '' },
    ]);
    await addSite(app, site.url);
    const page = await logInOnSite(context, () => app.getByRole('button', { name: 'School ID' }).click());
    // The 3 is the id from the provider's address above, which has to arrive on the site's login
    // page as `oauthsso`.
    expect(new URL(page.url()).searchParams.get('oauthsso')).toBe('3');
    await submit(page);
    await expect(screen(app, 'mainmenu')).toBeVisible();

    // Twice, for one time must not stand in the way of the next.
    for (const [place, next] of [
        ['Life on the shore', 'Who lives where'],
        ['Who lives where', 'Splash zone'],
    ]) {
        // In the first round the session ends on the dashboard, and the tap on the course has to
        // lead to 'Who lives where'. The second round starts there and has to reach 'Splash zone'.
        const target = app.getByText(next).filter({ visible: true }).first();
        // A tap that fails is swallowed, since the dialog may already cover the text. The checks
        // around it decide by what is on screen.
        const open = () =>
            app
                .getByText(place)
                .filter({ visible: true })
                .first()
                .click({ timeout: 2000 })
                .catch(() => undefined);
        await expect(app.getByText(place).filter({ visible: true }).first()).toBeVisible();
        site.control.expireTokens('student');
        await expect(async () => {
            // What the app reads by itself may find out first.
            await open();
            await expect(dialog(app)).toContainText('Your session has ended.', { timeout: 5000 });
        }).toPass();
        await dialog(app).getByRole('button', { name: 'OK' }).click();
        await expect(dialog(app)).toHaveCount(0);
        // After the login the app may have taken up the tap by itself, or there was none to take
        // up because it noticed the end first. So it taps again only while the target is not
        // visible, or it might tap on something behind it.
        await expect(async () => {
            if (!(await target.isVisible())) {
                await open();
            }
            await expect(target).toBeVisible({ timeout: 5000 });
        }).toPass();
    }
});

test('whoever the browser brings finds nothing open of the account before', async ({ app, context, site }) => {
    await logInAs(app, site);
    // Set after the login with a password, so that it applies to the next login alone.
    site.control.setPublicConfig('typeoflogin', LoginType.browser);
    await launch(app, `${site.url}/blog/index.php?entryid=2`);
    await app.locator('core-comments').first().getByRole('button', { name: 'Comments: 2' }).click();
    const write = app.getByRole('button', { name: 'Add a comment' });
    await write.click();
    const form = screen(app, 'comments-add');
    await form.getByRole('textbox').fill('Seen from the old piles');
    // The session ends while the comment is still unsent, so saving it is what brings up the
    // dialog.
    site.control.expireTokens('student');
    await form.getByRole('button', { name: 'Save comment' }).click();
    await expect(dialog(app)).toContainText('Your session has ended.');

    const page = await logInOnSite(context, () => dialog(app).getByRole('button', { name: 'OK' }).click(), 'teacher');
    // What is begun while the browser is open.
    await write.click();
    await expect(form).toBeVisible();
    await submit(page);
    await expect(dialog(app)).toContainText(/another account on .*Jonas Lindqvist/);
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    // The comment form was opened in the student's account, and the teacher who is inside now must
    // not find it.
    await expect(form).toHaveCount(0);
});

test('an answer that is forged, or comes twice, changes nothing and says why', async ({ app, context, site }) => {
    // Builds an answer as the app receives it: the text, parts joined by ':::', in Base64 behind
    // 'token='.
    const answer = (text: string) => `quenlarkapp://token=${Buffer.from(text).toString('base64')}`;
    // Hides the imported `launch` within this test. It hands an address straight to the handler in
    // the page, which must already be there.
    const launch = (url: string) => app.evaluate((address) => window.handleOpenURL!(address), url);
    // Closes the dialog as well, so that the next step finds the screen free.
    const expectRefusal = async () => {
        await expect(dialog(app)).toContainText('This login was not started here, or it was used already.');
        await dialog(app).getByRole('button', { name: 'OK' }).click();
        await expect(dialog(app)).toHaveCount(0);
    };

    const accounts = screen(app, 'login-sites');

    await logInAs(app, site, 'teacher');
    // The first part is made up and belongs to no login that this app has begun, so the answer has
    // to be refused.
    await launch(answer('0123456789abcdef0123456789abcdef:::othertoken:::otherprivatetoken'));
    await expectRefusal();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await leaveAccount(app);
    await expect(accounts.getByText('Jonas Lindqvist')).toBeVisible();

    // One that was begun here is taken once.
    site.control.setPublicConfig('typeoflogin', LoginType.browser);
    await app.getByRole('button', { name: 'Add' }).click();
    await addSite(app, site.url);
    let address = '';
    // The test fetches the page itself, as the student, and does not follow the redirect, so that
    // it can read the answer from the `location` header. The window gets an empty body, which
    // keeps the answer from reaching the app before the test delivers it.
    await context.route(/launch\.php/, async (route) => {
        const response = await route.fetch({
            headers: { ...route.request().headers(), 'X-Demo-Login': 'student' },
            maxRedirects: 0,
        });
        address = response.headers()['location'];
        await route.fulfill({ body: '' });
    });
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect.poll(() => address).toContain('://token=');
    const own = address.replace(/^.*#(?=:\/\/token=)/, 'quenlarkapp');
    await launch(own);
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await leaveAccount(app);
    await expect(accounts.getByText('Amara Okafor')).toBeVisible();

    // The app itself passes over what the system delivers twice within a moment.
    await launch(`${own}/`);
    // The slash at the end makes this address differ from the one just used, so it is not passed
    // over as a repeat and the refusal can be seen.
    await expectRefusal();
    // One entry for the teacher and one for the student make 2. A third would mean that a refused
    // answer was stored.
    await expect(screen(app, 'login-sites').getByRole('listitem').or(app.locator('page-core-login-sites ion-item'))).toHaveCount(
        2,
    );
});

test('each pupil gets into their own account, one after the other on one device', async ({ app, context, site }) => {
    site.control.setPublicConfig('typeoflogin', LoginType.browser);
    site.control.forceLogout();
    await addSite(app, site.url);
    const openBrowser = () => dialog(app).getByRole('button', { name: 'OK' }).click();
    await submit(await logInOnSite(context, openBrowser));
    await openTab(app, 'More');
    await app.getByText('Log out', { exact: true }).click();
    const accounts = screen(app, 'login-sites');
    await expect(accounts.getByText('Amara Okafor')).toBeVisible();
    // No account offers to log out any more, since the session ended with the tap before.
    await expect(accounts.getByRole('button', { name: 'Log out' })).toHaveCount(0);
    await accounts.getByRole('button', { name: 'Add' }).click();

    // The browser goes on with the login that it has, and asks nobody.
    await addSite(app, site.url);
    await openBrowser();
    // No form was filled in this time: the browser still knew the first pupil, and the app asks
    // before it takes that account again.
    await expect(dialog(app)).toContainText(/Your browser is logged in to .*Amara Okafor/);
    const opened = context.waitForEvent('page');
    await dialog(app).getByRole('button', { name: 'Log in as somebody else' }).click();
    const page = await opened;
    await page.getByRole('button', { name: 'Continue' }).click();
    // The link to log in shows that the browser's own login has ended. Without that, the next
    // attempt would bring the first pupil once more.
    await expect(page.getByRole('link', { name: 'Log in' })).toBeVisible();
    await page.close();
    await expect(screen(app, 'mainmenu')).toHaveCount(0);

    await submit(await logInOnSite(context, () => dialog(app).getByRole('button', { name: 'Log in' }).click(), 'teacher'));
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    await openTab(app, 'More');
    await expect(screen(app, 'mainmenu-more').getByText('Jonas Lindqvist')).toBeVisible();
});
