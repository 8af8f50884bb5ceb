/*
 * Takes a newcomer from entering a site's address to its main menu, by way of a server error, a
 * policy and a missing course, and measures whether the first heading moves once the scripts take
 * over. The first test switches the demo site's faults and its policy on right before the step
 * that is to meet them, so its order matters. The second makes a browser context of its own for
 * each window size.
 */
import { addSite, dialog, expect, fillIn, launch, openTab, screen, test } from './support.ts';

test('a newcomer learns what is wrong with a site, finds it from any of its pages, and is led through what it asks', async ({
    app,
    site,
}) => {
    await expect(app.getByLabel('Site address')).toBeFocused();
    site.control.fail('error500', '/login/token.php');
    await addSite(app, site.url);
    await expect(dialog(app)).toContainText('The site answers, but with an error');
    await dialog(app).getByRole('button', { name: 'Try again' }).click();
    site.control.behave();

    site.control.forcePolicy('student');
    await addSite(app, `${site.url}/user/profile.php?id=3`);
    await fillIn(app, 'student');
    const policy = screen(app, 'login-site-policy');
    const back = policy.getByRole('button', { name: 'Back', exact: true });
    const agree = policy.getByRole('button', { name: 'I have read it and agree' });
    await expect(agree).toBeVisible();
    // Refusing is tried only where this button shows; the dialog then has to lead back to the
    // policy, as the step after this needs it open.
    if (await back.isVisible()) {
        await back.click();
        await expect(dialog(app)).toContainText('only once you have agreed to its policy');
        await dialog(app).getByRole('button', { name: 'Back to the policy' }).click();
    }
    await agree.click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    // Which the site told nothing about before.
    await openTab(app, 'Tags');

    const open = (path: string) => launch(app, site.url + path);
    await open('/course/view.php?id=99999');
    await expect(dialog(app)).toContainText('could not be found on the site');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
});

test('what a new user sees first stays where it is when the scripts are there', async ({ browser, baseURL }) => {
    const phones = [
        { width: 320, height: 568 },
        { width: 390, height: 844 },
        { width: 844, height: 390 },
    ];
    for (const viewport of [...phones, { width: 700, height: 900 }]) {
        const context = await browser.newContext({ baseURL, viewport });
        const page = await context.newPage();
        const { promise: isSeen, resolve: goOn } = Promise.withResolvers<void>();
        // Requests with "/main-" in their path wait for goOn(), so the first measurement cannot
        // come from what those scripts draw.
        await page.route(/\/main-/, (route) => isSeen.then(() => route.continue()));
        await page.goto('/', { waitUntil: 'commit' });
        const early = await page.locator('.core-first-visit h1').boundingBox();
        goOn();

        const title = screen(page, 'login-site').locator('h1');
        await expect(title).toHaveText('Connect to your site');
        const { x, y, height } = (await title.boundingBox())!;
        // The spread keeps the same objects, so includes() can compare by identity. At 320 by 568
        // the place and height must agree, while at 700 by 900 the early heading must have been
        // invisible, for which boundingBox() gives null.
        expect(early).toEqual(phones.includes(viewport) ? expect.objectContaining({ x, y, height }) : null);
        await context.close();
    }
});
