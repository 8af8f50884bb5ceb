import type { BrowserContext, Locator, Page } from '@playwright/test';

import { LoginType } from '../src/core/login/constants.ts';
import {
    courseButton,
    demoPassword,
    dialog,
    expect,
    fillIn,
    launch,
    logInAs,
    openTab,
    screen,
    test,
    typePassword,
} from './support.ts';

/** The course of an invitation that is for people who have its key. */
const INVITATION = '/course/view.php?id=7';

/** Answers what the app asks on the way into the course. */
async function enrol(app: Page): Promise<void> {
    await expect(dialog(app)).toContainText('enrol');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await dialog(app).locator('input').fill('moin');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(screen(app, 'course-section')).toContainText('German for beginners');
}

const agree = (app: Page) => screen(app, 'login-site-policy').getByRole('button', { name: 'I have read it and agree' }).click();

/** Does on the site's own page what it wants, and comes back. */
async function doOnSite(context: BrowserContext, open: Locator, work: (page: Page) => Promise<void>): Promise<void> {
    const opened = context.waitForEvent('page');
    await expect(open).toBeVisible();
    // On a slow machine the notice may have led there by itself.
    await open.click({ timeout: 3000 }).catch(() => undefined);
    const page = await opened;
    await work(page);
    await page.close();
}

test('an invitation to a course waits until the site has what it wants of a new user, and then nothing is missing', async ({
    app,
    context,
    site,
}) => {
    site.control.installPlugins(['local_canteen']);
    site.control.forcePolicy('halfway');
    await launch(app, site.url + INVITATION);
    await fillIn(app, 'halfway');

    await expect(dialog(app)).toContainText('profile');
    await doOnSite(context, dialog(app).getByRole('button', { name: 'OK' }), (page) =>
        expect(page.getByLabel('City or town')).toBeVisible(),
    );
    // Whoever comes back without it is left in peace, and led there again by whatever they try.
    const retry = app.getByRole('button', { name: 'Try again' }).first();
    await expect(dialog(app)).toHaveCount(0);
    await expect(async () => {
        // Until the app has seen that the site's page is closed, it opens no other.
        await retry.click({ timeout: 2000 }).catch(() => undefined);
        await expect(dialog(app)).toContainText('profile', { timeout: 5000 });
    }).toPass();
    await doOnSite(context, dialog(app).getByRole('button', { name: 'OK' }), async (page) => {
        await page.getByLabel('City or town').fill('Gull Point');
        await page.getByRole('button', { name: 'Update profile' }).click();
        await expect(page.getByText('All is filled in.')).toBeVisible();
    });
    await agree(app);

    await enrol(app);
    await openTab(app, 'Canteen');
    await openTab(app, 'Tags');
});

test('an invitation opens after a login in the browser too', async ({ app, context, site }) => {
    site.control.setPublicConfig('typeoflogin', LoginType.browser);
    await launch(app, site.url + INVITATION);
    const opened = context.waitForEvent('page');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    const page = await opened;
    await page.getByLabel('Username').fill('student');
    await page.getByLabel('Password').fill(demoPassword);
    await page.getByRole('button', { name: 'Log in' }).click();
    await enrol(app);

    // The dashboard was there before the user was in.
    await openTab(app, 'Home');
    const dashboard = screen(app, 'courses-dashboard');
    await dashboard.locator('ion-select', { hasText: 'In progress' }).click();
    await app.locator('ion-popover').getByText('To come').click();
    await expect(dashboard.locator('core-courses-course-card', { hasText: 'German for beginners' })).toBeVisible();
});

test('an invitation opens for somebody whose session has ended, and who is to agree to a new policy', async ({ app, site }) => {
    await logInAs(app, site);
    await expect(courseButton(app)).toBeVisible();
    site.control.forcePolicy('student');
    site.control.expireTokens('student');
    await launch(app, site.url + INVITATION);
    await typePassword(app);
    await agree(app);
    await enrol(app);
});

test('an invitation opens an account that was logged out, also if its site wants something first', async ({ app, site }) => {
    site.control.forceLogout();
    await logInAs(app, site);
    await openTab(app, 'More');
    await app.locator('.core-more-logout').click();
    await expect(screen(app, 'login-sites')).toBeVisible();
    site.control.forcePolicy('student');
    await launch(app, site.url + INVITATION);
    await typePassword(app);
    await agree(app);
    await enrol(app);
});
