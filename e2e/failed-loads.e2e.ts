import { dialog, expect, logInAs, openTab, screen, test } from './support.ts';

test('what a site does not send is told once, in its place, and comes when one tries again', async ({ app, site }) => {
    await logInAs(app, site);
    await expect(screen(app, 'courses-dashboard').getByText('Life on the shore').first()).toBeVisible();
    site.control.fail('error500');
    const retry = app.locator('.ion-page:not(.ion-page-hidden) core-load-error').getByRole('button', { name: 'Try again' });
    const isToldOnce = async () => {
        await expect(retry).toBeVisible();
        await expect(dialog(app)).toBeHidden();
    };
    for (const tab of ['Messages', 'Notifications']) {
        await openTab(app, tab);
        await isToldOnce();
    }
    await openTab(app, 'More');
    const more = screen(app, 'mainmenu-more');
    for (const entry of ['Site blog', 'Files']) {
        await more.getByRole('button', { name: entry }).click();
        await isToldOnce();
        await app.goBack();
    }
    await more.getByRole('button', { name: 'Tags' }).click();
    await isToldOnce();
    site.control.behave();
    await retry.click();
    await expect(app.getByRole('button', { name: 'shore', exact: true })).toBeVisible();
});
