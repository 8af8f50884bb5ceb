import { expect, logInAs, openActivity, screen, test } from './support.ts';

/** People wait some three seconds, and a busy machine takes longer. A request alone waits 30 seconds for its answer. */
const timeout = 20_000;

test('a site that is reachable but silent hides nothing that was read before', async ({ app, site }) => {
    const dashboard = screen(app, 'courses-dashboard');
    const course = screen(app, 'course-section');
    const visitAll = async (options: { timeout?: number } = {}) => {
        const shore = dashboard.getByText('Life on the shore').first();
        await expect(shore).toBeVisible(options);
        await dashboard.getByRole('tab', { name: 'Site home' }).click();
        await expect(dashboard.getByText('Course categories')).toBeVisible(options);
        await dashboard.getByRole('tab', { name: 'Dashboard' }).click();
        await shore.click();
        const page = course.getByRole('button', { name: /^Who lives where/ });
        await expect(page).toBeVisible(options);
        await page.click();
        await expect(app.getByText('A limpet always comes home.')).toBeVisible(options);
    };
    await logInAs(app, site);
    await visitAll();

    await test.step('one that is only slow is waited for when somebody refreshes', async () => {
        const choice = await openActivity(app, site, 'A choice');
        await expect(choice.getByText('Sandals', { exact: true })).toBeVisible();
        site.control.changeModule(site.control.findModule('A choice'), { settings: { options: ['Sandals', 'Clogs'] } });
        site.control.slow(4000, 'mod_choice_get_choice_options');
        await choice.locator('ion-header').getByRole('button', { name: 'Options' }).last().click();
        await app.getByRole('menuitem', { name: 'Refresh' }).click();
        await expect(choice.getByText('Clogs', { exact: true })).toBeVisible();
        site.control.behave();
    });

    site.control.fail('silence');
    // By then all that is stored is old.
    await app.addInitScript(() => {
        const { now } = Date;
        Date.now = () => now() + 7 * 24 * 60 * 60 * 1000;
    });
    await app.reload();
    await visitAll({ timeout });
});
