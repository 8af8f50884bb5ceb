/*
 * Drives the app through logins with a name and password and what surrounds them: making an
 * account, replacing a password, agreeing to a policy, returning after a session has ended,
 * following a site that moved, and removing accounts. Two sides are steered at once: `app` is the
 * page under test, while `site.control` changes what the demo site answers and tells what it was
 * asked. Pages from `context` play the mailbox or the browser window where the user acts outside
 * the app. Steps build on the account, password and session that earlier steps left on the site,
 * so their order matters.
 */
import {
    addSite,
    courseButton,
    demoPassword,
    dialog,
    expect,
    expectNames,
    fillIn,
    launchWithToken,
    leaveAccount,
    logInAs,
    openTab,
    screen,
    test,
    typePassword,
} from './support.ts';

test('a new account is made, confirmed by e-mail and used', async ({ app, context, site }) => {
    await addSite(app, site.url);
    const form = screen(app, 'login-email-signup');
    // Whether somebody is a person, browsers tell the site alone.
    site.control.setConfig('recaptchapublickey', 'a key');
    await app.getByRole('button', { name: 'Create an account' }).click();
    await expect(form.getByRole('button', { name: 'Open in a browser' })).toBeVisible();
    await form.getByRole('button', { name: 'Back', exact: true }).click();
    // The form is opened anew below and has to show its fields this time, so the setting must be
    // empty before the button is pressed again.
    site.control.setConfig('recaptchapublickey', '');

    await app.getByRole('button', { name: 'Create an account' }).click();
    const create = form.getByRole('button', { name: 'Create an account' });

    // Pressed while the form is still empty, so that its messages are on screen when the names of
    // the controls are checked.
    await create.click();
    await expect(form.getByText('Type your first name.')).toBeVisible();
    await expectNames(app);

    // The logins below use 'wren', so ' Wren ' has to lose its blanks and its capital somewhere on
    // the way to the account.
    await form.getByLabel('Username').fill(' Wren ');
    await form.getByLabel('Password', { exact: false }).first().fill(demoPassword);
    await form.getByLabel('E-mail address').first().fill('wren@example.org');
    // The two differ in their endings alone, org and com, and the message has to come before the
    // form is sent.
    await form.getByLabel('E-mail address again').fill('wren@example.com');
    await expect(form.getByText('The two e-mail addresses differ.')).toBeVisible();
    // Programs add to such a field in Firefox, in place of what it has.
    await form.getByLabel('E-mail address again').clear();
    await form.getByLabel('E-mail address again').fill('wren@example.org');
    await form.getByLabel('First name').fill('Wren');
    await form.getByLabel('Last name').fill('Abara');
    await form.getByLabel('Pronouns').fill('she/her');
    await form.getByLabel('I have read it and agree').check();
    // Twice, as people do: a second account of that name would be refused.
    await create.dblclick();
    await expect(dialog(app)).toContainText('wren@example.org');
    await dialog(app).getByRole('button', { name: 'OK' }).click();

    // The account exists by now but is not confirmed, so this login ends in a dialog that can send
    // the e-mail once more.
    await fillIn(app, 'wren');
    await expect(dialog(app)).toContainText('Confirm your e-mail address');
    await dialog(app).getByRole('button', { name: 'Send it again' }).click();
    await expect(dialog(app)).toContainText('The e-mail is on its way.');
    await dialog(app).getByRole('button', { name: 'OK' }).click();

    // One e-mail comes from making the account and one from sending it again, which makes two. The
    // link at index 1 is the later one.
    expect(site.control.mails()).toHaveLength(2);
    const mailbox = await context.newPage();
    await mailbox.goto(site.control.mails()[1].link);
    await mailbox.close();

    await fillIn(app, 'wren');
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test('a forgotten password is replaced', async ({ app, context, site }) => {
    await addSite(app, site.url);
    await app.getByLabel('Username', { exact: true }).fill('student');
    await app.getByRole('button', { name: 'Forgotten your password?' }).click();
    // The name typed on the login form is carried over to this page.
    await expect(app.getByLabel('Username or e-mail address')).toHaveValue('student');
    await expectNames(app);
    await app.getByRole('button', { name: 'Send the link' }).click();
    await expect(app.getByText('an email should have been sent')).toBeVisible();

    const mailbox = await context.newPage();
    await mailbox.goto(site.control.mails()[0].link);
    await mailbox.getByLabel('New password').fill('a new one 4 me');
    await mailbox.getByRole('button', { name: 'Save changes' }).click();
    await expect(mailbox.getByText('Your password has been set.')).toBeVisible();
    await mailbox.close();

    // A double click must lead to the login form and no further, since the next step needs its
    // fields.
    await app.getByRole('button', { name: 'Back to the login' }).dblclick();
    await fillIn(app, 'student', 'a new one 4 me');
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test('the site policy comes first, and can be refused', async ({ app, site }) => {
    await addSite(app, site.url);
    await fillIn(app, 'nopolicy');
    const policy = screen(app, 'login-site-policy');
    await expect(policy.frameLocator('iframe').getByText('Be kind')).toBeVisible();
    await expectNames(app);
    // Refusing does not remove the account: it can be tapped by its name below, and leads to the
    // policy again instead of inside.
    await policy.getByRole('button', { name: 'Cancel' }).click();

    // While this call fails, the policy page still has to offer a way out, so Cancel is looked for
    // first. Trying again makes sense only after behave() has ended the failure.
    site.control.fail('cut', 'tool_mobile_get_config');
    await app.getByText('Ivo Petrov').click();
    await expect(policy.getByRole('button', { name: 'Cancel' })).toBeVisible();
    await expectNames(app);
    site.control.behave();
    await policy.getByRole('button', { name: 'Try again' }).click();
    await policy.getByRole('button', { name: 'I have read it and agree' }).click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await expect(courseButton(app)).toBeVisible();
    await expect(dialog(app)).toHaveCount(0);
});

test('a new password that the site asks for is set on the site', async ({ app, context, site }) => {
    await addSite(app, site.url);
    await fillIn(app, 'newpassword');
    await expect(dialog(app)).toContainText('You must change your password');
    // The wait begins before the click, because a window that opens before anybody listens is
    // missed. It is awaited after the click that causes it.
    const opened = context.waitForEvent('page');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    const page = await opened;
    await page.getByLabel('Username').fill('newpassword');
    await page.getByLabel('Password').fill(demoPassword);
    await page.getByRole('button', { name: 'Log in' }).click();
    await page.getByLabel('New password').fill('a new one 4 me');
    await page.getByRole('button', { name: 'Save changes' }).click();
    await expect(page.getByText('Password has been changed.')).toBeVisible();
    await page.close();

    // The login form is back with the name still in it, so the new password is all that is typed.
    await expect(app.getByLabel('Username', { exact: true })).toHaveValue('newpassword');
    await typePassword(app, 'a new one 4 me');
    await expect(screen(app, 'mainmenu')).toBeVisible();

    // The same, asked for while the account is in use.
    const course = courseButton(app);
    await expect(course).toBeVisible();
    site.control.forcePasswordChange('newpassword');
    const change = screen(app, 'change-password');
    // Tapping and looking are repeated together until the page shows. The tap gives up after 2
    // seconds and its failure is swallowed, so a course button that is covered or gone does not
    // end the test.
    await expect(async () => {
        // What the app reads by itself may lead there first.
        await course.click({ timeout: 2000 }).catch(() => undefined);
        await expect(change).toBeVisible({ timeout: 5000 });
    }).toPass();
    await expectNames(app);
    const openedAgain = context.waitForEvent('page');
    await change.getByRole('button', { name: 'Change password' }).click();
    const again = await openedAgain;
    // No login comes before this field, unlike the first time. The password goes back to the demo
    // one here.
    await again.getByLabel('New password').fill(demoPassword);
    // A window that is closed while it loads may never say that it is gone.
    await Promise.all([again.waitForEvent('load'), again.getByRole('button', { name: 'Save changes' }).click()]);
    await again.close();
    await change.getByRole('button', { name: 'Go on' }).click();
    // On the dashboard, or in the course that was tapped.
    await expect(app.getByText('Life on the shore').filter({ visible: true }).first()).toBeVisible();
});

test('after the end of a session the user goes on where they were', async ({ app, site }) => {
    await logInAs(app, site);
    const course = courseButton(app);
    await expect(course).toBeVisible();

    // The dashboard is already open when the session ends, so it is the tap on the course that has
    // to be taken up again after the login.
    site.control.expireTokens('student');
    await course.click();
    const reconnect = screen(app, 'login-reconnect');
    await expect(reconnect.getByRole('heading', { name: 'Amara Okafor' })).toBeVisible();
    await expectNames(app);
    // A wrong password must leave the page usable, for the right one is typed into the same page
    // next.
    await typePassword(app, 'guess');
    await expect(dialog(app)).toContainText('Invalid login');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await typePassword(app);

    // The course that was tapped is open, and Back leads from it to the dashboard, so the login
    // page has left no step of its own in between.
    await expect(reconnect).toHaveCount(0);
    await expect(app.getByRole('button', { name: /^Who lives where/ })).toBeVisible();
    await app.getByRole('button', { name: 'Back' }).click();
    await expect(app.getByText('My courses')).toBeVisible();
});

test('the site’s login code takes the place of the password when a session has ended', async ({ app, site }) => {
    await logInAs(app, site);
    site.control.expireTokens('student');
    await app.reload();
    await expect(screen(app, 'login-reconnect')).toBeVisible();
    await launchWithToken(app, site);
    // The code is not taken without a question: the account opens after this answer.
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    await courseButton(app).click();
    await expect(app.getByRole('button', { name: /^Who lives where/ })).toBeVisible();
});

test('an account goes with its site to another address, without a login as long as its session lasts', async ({ app, site }) => {
    await logInAs(app, site);
    // The token stays valid through the move, so the tap on the course has to work at the new
    // address without the login page.
    site.control.move();
    await courseButton(app).click();
    await expect(app.getByRole('button', { name: /^Who lives where/ })).toBeVisible();
    await expect(screen(app, 'login-reconnect')).toHaveCount(0);
});

test('the password goes to where a site has moved', async ({ app, site }) => {
    await logInAs(app, site);
    const address = site.control.move();
    site.control.expireTokens('student');
    await app.reload();
    // The page has to show the new address, so that people see where their password will go before
    // they type it.
    await expect(screen(app, 'login-reconnect')).toContainText(address);
    await typePassword(app);
    await courseButton(app).click();
    await expect(app.getByRole('button', { name: /^Who lives where/ })).toBeVisible();

    await app.reload();
    await expect(courseButton(app)).toBeVisible();
    await leaveAccount(app);
    // The move has to change the account in place. A second entry for the same person, or one with
    // the old host, would mean that it was stored beside the old one.
    await expect(screen(app, 'login-sites').getByText('Amara Okafor')).toHaveCount(1);
    await expect(screen(app, 'login-sites')).toContainText(new URL(address).host);
});

test('accounts can be changed, left and deleted', async ({ app, site }) => {
    await logInAs(app, site);
    await leaveAccount(app);
    const accounts = screen(app, 'login-sites');
    // What a slow site still says of an account that was left changes nothing in the next one, which begins at its first tab.
    site.control.slow(4000, 'core_webservice_get_site_info');
    // Forgets the earlier requests, so that isTold can be satisfied only by a request made from
    // here on.
    site.control.forgetRequests();
    await accounts.getByText('Amara Okafor').click();
    await leaveAccount(app);
    // A request counts once it has a status, so one that the site still holds back is not enough.
    // Waiting for it makes sure that the late answer has been given before the next account opens.
    const isTold = () =>
        site.control.requests().some(({ functions, status }) => functions.includes('core_webservice_get_site_info') && status);
    await expect.poll(isTold).toBe(true);
    site.control.behave();
    // Another call is slowed for the next account, whose Home tab has to be the selected one all
    // the same.
    site.control.slow(3000, 'core_tag_get_tag_collections');
    await app.getByRole('button', { name: 'Add' }).click();
    await addSite(app, 'teacher');
    await expect(app.getByRole('tab', { name: 'Home', exact: true })).toHaveAttribute('aria-selected', 'true');
    site.control.behave();
    await leaveAccount(app);

    // An account that was left keeps its login, so a tap opens it without a password.
    await accounts.getByText('Amara Okafor').click();
    await openTab(app, 'More');
    await expect(app.getByText('Amara Okafor')).toBeVisible();
    await leaveAccount(app);

    // The exact name tells this button, which brings up the ones for single accounts, from
    // 'Delete' followed by a person's name.
    await accounts.getByRole('button', { name: 'Delete', exact: true }).click();
    await accounts.getByRole('button', { name: 'Delete Amara Okafor', exact: true }).click();
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expectNames(app);
    await accounts.getByRole('button', { name: 'Delete Amara Okafor', exact: true }).click();
    await expect(dialog(app)).toContainText('Amara Okafor');
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(accounts.getByText('Amara Okafor')).toHaveCount(0);

    // After a restart the deleted account has to be missing still, which shows that it is gone
    // from what the app stores and not just from the screen.
    await app.reload();
    await expect(accounts.getByText('Jonas Lindqvist')).toBeVisible();
    await expect(accounts.getByText('Amara Okafor')).toHaveCount(0);
    await accounts.getByRole('button', { name: 'Delete', exact: true }).click();
    await accounts.getByRole('button', { name: 'Delete Jonas Lindqvist', exact: true }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    // With the last account gone, the app asks for the address of a site instead of showing an
    // empty list.
    await expect(app.getByLabel('Site address')).toBeVisible();
});
