/*
 * Drives the first way into the app: finding a site by its address, logging in with name and
 * password, and staying inside over a restart. The tests use `site.control` to close the site or
 * to ask for another version, and check what the app says before the login form comes. Most of
 * what is typed goes through helpers; the keyboard test types for itself, since it checks where
 * the focus goes.
 */
import { addSite, demoPassword, dialog, expect, expectNames, fillIn, logInAs, screen, test } from './support.ts';

test('from a name to being inside, and back there after a restart', async ({ app }) => {
    // The name of a demo account in place of an address leads straight inside, without a login
    // form.
    await addSite(app, 'student');
    await expect(screen(app, 'mainmenu')).toBeVisible();

    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    // Icons come from files beside the app.
    await expect(app.getByRole('tab', { name: 'More' }).locator('ion-icon svg')).toBeVisible();
});

test('a wrong password says so and costs nothing that was typed', async ({ app, site }) => {
    await addSite(app, site.url);
    await fillIn(app, 'student', 'guess');
    await expect(dialog(app)).toContainText('Invalid login');
    await app.getByRole('button', { name: 'OK' }).click();
    // The name has to outlast the refused login.
    await expect(app.getByLabel('Username', { exact: true })).toHaveValue('student');

    await fillIn(app, 'student');
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test('a site is found by whatever people type of its address', async ({ app, site }) => {
    const host = new URL(site.url).host;
    // `host` includes the port, which a bare host name would lose. The variants add blanks, a
    // closing slash, a protocol or the path of some page, and each has to come down to the same
    // site.
    const addresses = [host, site.url, `https://${host}`, `  ${site.url}/ `, `${site.url}/course/view.php?id=2`, `${host}/my/`];
    for (const address of addresses) {
        await test.step(address, async () => {
            await addSite(app, address);
            await expect(app.getByRole('heading', { name: 'Tidewater School' })).toBeVisible();
            await app.getByRole('button', { name: 'Back' }).click();
            await expect(screen(app, 'login-site')).toBeVisible();
            // The login page has to be gone and not just covered, or the next address would find
            // the heading of this round.
            await expect(screen(app, 'login-credentials')).toHaveCount(0);
        });
    }
});

test('a mistyped address says what to do', async ({ app }) => {
    await addSite(app, 'http://localhost:9/schol');
    await expect(dialog(app)).toContainText('Please check that the address is right.');
    await expect(dialog(app).getByRole('link')).toHaveAttribute('href', 'http://localhost:9/schol');
    await dialog(app).getByRole('button', { name: 'Get help' }).click();
    await expect(app.getByRole('heading', { name: 'What is the address of my site?' })).toBeVisible();
    await app.getByRole('button', { name: 'Close' }).click();

    await addSite(app, 'campus.example.edu');
    await expect(dialog(app)).toContainText('only an example');
    await dialog(app).getByRole('button', { name: 'Try again' }).click();

    // A blank counts as nothing typed, so the message differs from the one for an address that
    // leads nowhere.
    await addSite(app, ' ');
    await expect(dialog(app)).toContainText('Type the address of your site first');
});

test('the keyboard alone leads inside, and every control has a name', async ({ page, site }) => {
    // Starts from whatever has the focus, so the calls must follow the order on screen. It gives
    // up after 12 presses, which ends the test instead of circling for good.
    const tabTo = async (name: string) => {
        for (let press = 0; press < 12; press++) {
            await page.keyboard.press('Tab');
            const focused = await page.evaluate(() => {
                const element = document.activeElement as HTMLInputElement;
                const labels = [...(element.labels ?? [])].map((label) => label.innerText).join('');

                // Some controls keep the focused element in a shadow root, so its label is tried
                // first, then the element's own, its <label> texts and its visible text. With ||
                // an empty string also falls through to the next.
                return element.shadowRoot?.activeElement?.ariaLabel || element.ariaLabel || labels || element.innerText || '';
            });
            if (focused.trim() === name) {
                return;
            }
        }
        throw new Error(`The Tab key does not lead to ${name}.`);
    };

    await page.goto('/');
    await expect(page.getByRole('heading', { name: 'Welcome' })).toBeVisible();
    await expectNames(page);
    await tabTo('I am a learner');
    await page.keyboard.press('Enter');

    await expect(screen(page, 'login-site-onboarding')).toHaveCount(0);
    await expectNames(page);
    // The field has the focus without a press of Tab, so typing can begin at once.
    await expect(page.getByLabel('Site address')).toBeFocused();
    await page.keyboard.type(site.url);
    await page.keyboard.press('Enter');

    await expect(page.getByLabel('Username')).toBeFocused();
    await expectNames(page);
    await page.keyboard.type('student');
    await page.keyboard.press('Tab');
    await expect(page.getByLabel('Password', { exact: true })).toBeFocused();
    await page.keyboard.type(demoPassword);
    await tabTo('Show');
    await page.keyboard.press('Space');
    await expect(page.getByLabel('Password', { exact: true })).toHaveAttribute('type', 'text');
    await tabTo('Log in');
    await page.keyboard.press('Enter');
    await expect(screen(page, 'mainmenu')).toBeVisible();
});

test('a site that is closed or asks for a newer app says so before the login', async ({ app, site }) => {
    site.control.maintenance('Back at noon.');
    await addSite(app, site.url);
    await expect(dialog(app)).toContainText('Back at noon.');
    await dialog(app).getByRole('button', { name: 'Try again' }).click();
    // Without a text the site is open again, which the next part needs.
    site.control.maintenance();

    site.control.minimumAppVersion('99.0');
    await addSite(app, site.url);
    await expect(dialog(app)).toContainText('99.0');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();

    // 99.0 asked for more than the app has, while 1.0 is met, so the login goes through this time.
    site.control.minimumAppVersion('1.0');
    await logInAs(app, site);
});
