import type { Page } from '@playwright/test';

import { dialog, expect, goOffline, logInAs, openTab, screen, test } from './support.ts';

/** The topmost one: while it comes in, the page below is on screen too. */
const shown = (app: Page) => screen(app, 'site-plugins-plugin').last();

test.beforeEach(async ({ app, site }) => {
    site.control.installPlugins(['local_canteen']);
    await logInAs(app, site);
    await openTab(app, 'More');
});

test('a plug-in of the site brings screens with forms and scripts of their own', async ({ app, site }) => {
    await screen(app, 'mainmenu-more').getByText('Canteen', { exact: true }).click();
    const canteen = screen(app, 'site-plugins-plugin').first();
    await expect(canteen.getByText('Hello Amara')).toBeVisible();
    await expect(canteen.getByText('4.50 €')).toBeVisible();
    await expect(canteen.getByText('0 ordered so far')).toBeVisible();

    // The script is asked before the page is left.
    await canteen.getByLabel('A wish for the cook').fill('More leek');
    await canteen.getByRole('button', { name: 'Back' }).click();
    await expect(dialog(app)).toContainText('Leave without ordering?');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(dialog(app)).toBeHidden();

    await canteen.locator('ion-select').click();
    await app.locator('ion-popover').getByText('Leek pie').click();
    await expect(app.locator('ion-popover')).toBeHidden();
    await canteen.getByRole('button', { name: 'Order', exact: true }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(canteen.getByText('1 ordered so far')).toBeVisible();
    const orders = site.control.calls().filter((name) => name === 'local_canteen_order');
    expect(orders).toHaveLength(1);

    // On a page of its own, which then shows something else.
    await canteen.getByText('Fish soup').first().click();
    await expect(shown(app).getByText('From Gull Point')).toBeVisible();
    await shown(app).getByRole('button', { name: 'Order', exact: true }).click();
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
    await expect(shown(app).getByText('Fish soup').first()).toBeVisible();
    await shown(app).getByRole('button', { name: 'Back' }).click();
    await goOffline(app);
    await app.setViewportSize({ width: 1280, height: 800 });
    await more.getByText('Canteen', { exact: true }).click();
    await expect(shown(app).getByText('Hello Amara')).toBeVisible();
    await expect(shown(app).getByText('Fish soup').first()).toBeVisible();
});
