// The browser of the flows works as a private window: pages of other domains have no storage there, and "NAME.localhost" is one.
import { countAttempts, packageName } from './scorm-packages.ts';
import { expect, logInAs, openActivity, test } from './support.ts';

test('a package that does not play says why, and uses up no attempt', async ({ app, site, context }) => {
    site.control.changeModule(site.control.findModule(packageName), { settings: { maxattempt: 1 } });
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    const player = app.locator('page-addon-mod-scorm-player');
    const tryInVain = async (reason: string) => {
        await page.getByRole('button', { name: 'Start' }).click();
        await expect(player).toContainText(reason);
        await player.locator('core-back-button').click();
        await expect(page.getByRole('button', { name: 'Start' })).toBeVisible();
        expect(await countAttempts(site, packageName)).toBe(0);
    };

    await tryInVain('third-party cookies');
    await context.route(/\/\/p[0-9a-f]{32}\./, (route) => route.abort());
    await tryInVain("can't be reached");
});
