import type { Page } from '@playwright/test';

import { expect, followLink, goOffline, logInAs, test } from './support.ts';

const shownPage = (app: Page) => app.locator('page-core-course-module-index:not(.ion-page-hidden)');
const editor = (app: Page) => app.locator('page-addon-mod-wiki-edit:not(.ion-page-hidden)');

test('a class writes together: pages are read, edited by section, and begun from links, with and without a connection', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const page = shownPage(app);
    await followLink(app, site.control.findAddress('A wiki'), page.getByText('Everything that this class knows'));

    await page.getByRole('link', { name: 'Old pier' }).click();
    await expect(page.getByText('Built in 1874')).toBeVisible();
    await page.getByRole('button', { name: 'Edit' }).click();
    const text = editor(app).locator('[contenteditable="true"]');
    await expect(text).toContainText('Built in 1874');
    await text.press('Control+End');
    await text.pressSequentially(' Mind the gap.');
    await editor(app).getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('Mind the gap.')).toBeVisible();
    await page.locator('core-back-button').getByRole('button').click();

    await page.locator('h2').getByRole('link', { name: '[edit]' }).click();
    await expect(text).toContainText('Mostly gulls');
    await expect(text).not.toContainText('What lives here');
    await text.press('Control+End');
    await text.pressSequentially(' And one heron.');
    await editor(app).getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('And one heron.')).toBeVisible();

    await goOffline(app);
    await page.getByRole('link', { name: 'Seals' }).click();
    await text.fill('They sleep on the slipway.');
    await editor(app).getByRole('button', { name: 'Save' }).click();
    await expect(page.getByText('They sleep on the slipway.')).toBeVisible();
    await expect(page.getByText('Not sent yet')).toBeVisible();
    await context.setOffline(false);
    await expect(page.getByText('Not sent yet')).toBeHidden();
    await expect(page.getByText('They sleep on the slipway.')).toBeVisible();
});
