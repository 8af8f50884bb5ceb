/*
 * Makes one package fail to start in two ways, first with its player unreachable and then with
 * browser storage refused, and checks that each failure shows its own reason and leaves the number
 * of attempts at zero. Both tries run in the same session on one activity that allows a single
 * attempt, so the second starts from what the first left behind.
 */
import { countAttempts, packageName } from './scorm-packages.ts';
import { expect, logInAs, openActivity, packagesPlay, test } from './support.ts';

test.use(packagesPlay);

test('a package that does not play says why, and uses up no attempt', async ({ app, site, context }) => {
    const player = /\/\/p[0-9a-f]{32}\./;
    await context.route(player, (route) => route.abort());
    site.control.changeModule(site.control.findModule(packageName), { settings: { maxattempt: 1 } });
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    const tryInVain = async (reason: string) => {
        const screen = app.locator('page-addon-mod-scorm-player');
        await page.getByRole('button', { name: 'Start' }).click();
        await expect(screen).toContainText(reason);
        await screen.locator('core-back-button').click();
        await expect(page.getByRole('button', { name: 'Start' })).toBeVisible();
        expect(await countAttempts(site, packageName)).toBe(0);
    };
    await tryInVain("can't be reached");

    // As browsers do that block what is of other domains.
    await context.addInitScript(() => {
        // Init scripts run in each frame, so the host is tested first: the app keeps its
        // localStorage, and only frames on a player's host get the getter that throws.
        if (/^p[0-9a-f]{32}\./.test(location.hostname)) {
            const get = () => {
                throw new DOMException('Access is denied for this document.', 'SecurityError');
            };
            Object.defineProperty(window, 'localStorage', { get });
        }
    });
    // The route has to go first, or the player would still be aborted and the first reason would
    // show again.
    await context.unroute(player);
    await tryInVain('third-party cookies');
});
