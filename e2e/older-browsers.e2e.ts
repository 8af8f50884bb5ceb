/*
 * Checks how the app copes with a browser that falls short of it. The first test takes newer
 * built-ins away before any script of the page runs, saves a choice offline and waits until the
 * site has received it. The other two intercept the main script: one lets it throw on each load,
 * the other loses its first six requests, so the app must give up with a message in the one case
 * and recover in the other.
 */
import { expect, goOffline, logInAs, openActivity, test, UNSENT } from './support.ts';

test('what was written offline is sent from a browser that lacks newer functions', async ({ page, context, site }) => {
    await context.addInitScript(() => {
        for (const [owner, name] of [
            [Map, 'groupBy'],
            [Object, 'groupBy'],
            [Promise, 'withResolvers'],
            [Promise, 'try'],
            [URL, 'parse'],
            [AbortSignal, 'any'],
            [Element.prototype, 'checkVisibility'],
            [Crypto.prototype, 'randomUUID'],
            [globalThis, 'Iterator'],
        ] as const) {
            // Deleting a property that does not exist is no error, so the same list serves
            // browsers that never had some of these.
            Reflect.deleteProperty(owner, name);
        }
    });
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    const beach = await openActivity(page, site, 'Which beach shall we clean?');
    await goOffline(page);
    await beach.getByText('South beach').click();
    await beach.getByRole('button', { name: 'Save my choice' }).click();
    await expect(beach.getByText('still on this device')).toBeVisible();

    await context.setOffline(false);
    await expect(beach.getByText(UNSENT)).toHaveCount(0);
    await expect(beach.getByRole('radio', { name: 'South beach' })).toBeChecked();
    expect(site.control.calls()).toContain('mod_choice_submit_choice_response');
});

test('an app that cannot run says so, and does not start for ever', async ({ page }) => {
    let starts = 0;
    await page.route(/\/main-[\w-]+\.js$/, async (route) => {
        starts += Number(route.request().resourceType() === 'script');
        // The file arrives but throws a ReferenceError, as x is not defined; a script that is lost
        // on the way never gets that far.
        await route.fulfill({ contentType: 'text/javascript', body: 'x.y();' });
    });
    await page.goto('/');
    await expect(page.getByText('Quenlark cannot start here')).toBeVisible();
    expect(starts).toBe(3);
});

test('an app whose scripts get lost on the way goes on trying, and does not blame the browser', async ({ page }) => {
    // Six lost requests, at two for each load, make three failed loads, so the fourth is the first
    // that can start.
    let losses = 0;
    // Each load asks for it twice.
    await page.route(/\/main-[\w-]+\.js$/, (route) => (losses < 6 ? (losses++, route.abort()) : route.continue()));
    await page.goto('/');
    await expect(page.getByRole('button', { name: 'Skip' })).toBeVisible();
});
