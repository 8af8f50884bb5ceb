/*
 * Breaks single parts of the connection, such as answers of the site, media files or pieces of the
 * app itself, and checks that the trouble is shown in the right place and ends once the cause is
 * gone. Failures come from `site.control.fail`, from aborted routes or from going offline, and
 * each flow first brings the app to the point where the missing part is needed. Where a service
 * worker could answer in place of the network, it is blocked.
 */
import type { Locator, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { shipsBell } from '../demo-site/school/sound.ts';
import { courseButton, dialog, expect, leaveAccount, logInAs, openActivity, openTab, screen, test } from './support.ts';

test('what a site does not send is told once, in its place, and comes when one tries again', async ({ app, site }) => {
    await logInAs(app, site);
    await expect(courseButton(screen(app, 'courses-dashboard'))).toBeVisible();
    site.control.fail('error500');
    // Pages that one has left can stay in the document as hidden ones, so they are excluded. The
    // locator must then match a single button: two messages on one page would fail the check,
    // which is how “once” is tested.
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
    // The last page is still open with its error, so this one retry shows that the button loads
    // again without leaving the page.
    site.control.behave();
    await retry.click();
    await expect(app.getByRole('button', { name: 'shore', exact: true })).toBeVisible();
});

test.describe('a search that fails leaves nothing of the one before it', () => {
    /** Finds somebody or something, and then nothing but trouble, until the user tries again. */
    const check = async (app: Page, site: RunningDemoSite, place: Locator, first: string, second: string) => {
        const search = async (text: string) => {
            await place.getByRole('searchbox').fill(text);
            await place.getByRole('searchbox').press('Enter');
        };
        await search(first);
        await expect(place.getByRole('button', { name: first }).first()).toBeVisible();
        site.control.fail('error500');
        await search(second);
        const retry = place.getByRole('button', { name: 'Try again' });
        await expect(retry).toBeVisible();
        // Checked after the error has appeared, when the old results had their chance to go.
        await expect(place.getByRole('button', { name: first })).toBeHidden();
        await expect(dialog(app)).toBeHidden();
        site.control.behave();
        await retry.click();
        await expect(place.getByRole('button', { name: second }).first()).toBeVisible();
    };

    test('of people, messages and tags', async ({ app, site }) => {
        await logInAs(app, site);
        await openTab(app, 'Messages');
        await app.getByRole('button', { name: 'Search messages' }).click();
        await check(app, site, screen(app, 'addon-messages-search'), 'Leilani', 'Tariq');
        await openTab(app, 'More');
        await screen(app, 'mainmenu-more').getByRole('button', { name: 'Tags' }).click();
        await check(app, site, screen(app, 'tag-search'), 'shore', 'tide');
    });

    test('on an older site', async ({ app, site }) => {
        site.control.olderMessaging();
        await logInAs(app, site);
        await openTab(app, 'Messages');
        await check(app, site, app.locator('addon-messages-discussions'), 'weather', 'buckets');
        await app.getByRole('tab', { name: 'Contacts' }).click();
        await check(app, site, app.locator('addon-messages-contacts'), 'Leilani', 'Tariq');
    });
});

test.describe('pictures, films and sounds that a dead spot kept away', () => {
    // Matches every theme image, such as `/theme/image.php/u/f1.svg`, but files of the site only
    // with one of these endings, so that pages and other content still load.
    const MEDIA = /\/theme\/image|pluginfile\.php.*\.(svg|webm|vtt|wav)/;
    /** Which of them are there. */
    const look = (place: Locator) =>
        place
            .locator('img, video, audio')
            .evaluateAll((all) =>
                all.map(
                    (media) =>
                        (media instanceof HTMLImageElement ? media.naturalWidth : (media as HTMLMediaElement).readyState) > 0,
                ),
            );

    const lookForFailed = (place: Locator) =>
        place
            .locator('img, audio')
            .evaluateAll((all) =>
                all.map((media) => (media instanceof HTMLImageElement ? media.complete : !!(media as HTMLMediaElement).error)),
            );

    test('come into an exam once there is a line, and leave in its place what is being written', async ({
        app,
        site,
        context,
    }) => {
        const bell = site.control.addFile('Why there are tides', 'mod_page/content/0/bell.wav', shipsBell.content);
        const media = `<p><img src="${site.url}/theme/image.php/u/f1.svg" width="300" alt="A flag"></p><audio controls src="${bell}"></audio>`;
        site.control.leaveUncleaned('What is the time', `${media}What is the time`);
        await logInAs(app, site);
        const quiz = await openActivity(app, site, 'Do you know the tides?');
        await quiz.getByRole('button', { name: 'Start the quiz' }).click();
        const player = app.locator('page-addon-mod-quiz-player');
        // Blocked before the page with the media is opened, so that their very first load fails.
        await context.route(MEDIA, (route) => route.abort());
        await player.getByRole('button', { name: 'Next' }).click();
        const answer = player.getByRole('textbox').first();
        await answer.fill('Half an answ');
        // Both must have failed before the line returns. A load still under way could otherwise
        // succeed later and hide that nothing was tried again.
        await expect.poll(() => lookForFailed(player)).toEqual([true, true]);
        // Rounded, so that fractions of a pixel do not count as a jump of the field.
        const getPlace = () => answer.evaluate((field) => Math.round(field.getBoundingClientRect().top));
        const place = await getPlace();

        // Going offline and back makes the browser report that it is online again, which lifting
        // the routes alone would not. They are lifted in between, so the media can load when that
        // report comes.
        await context.setOffline(true);
        await context.unrouteAll();
        await context.setOffline(false);
        await expect.poll(() => look(player)).toEqual([true, true]);
        await expect.poll(getPlace).toBe(place);
        await expect(answer).toBeFocused();
        // The letter goes in at the cursor. “Half an answe” results only if the field kept its
        // text, its focus and the cursor at the end while the media were replaced.
        await answer.press('e');
        await expect(answer).toHaveValue('Half an answe');
    });

    test('come when one refreshes', async ({ app, site, context }) => {
        await logInAs(app, site);
        await context.route(MEDIA, (route) => route.abort());
        const page = await openActivity(app, site, 'Why there are tides');
        await expect.poll(() => look(page)).toEqual([false, false, false]);
        // Here the line was never reported as lost, so the media are loaded again through
        // “Refresh” and not by an event.
        await context.unrouteAll();
        await page.locator('ion-header').getByRole('button', { name: 'Options' }).last().click();
        await app.getByRole('menuitem', { name: 'Refresh' }).click();
        await expect.poll(() => look(page)).toEqual([true, true, true]);
    });
});

test('an app that a dead spot cuts off while it starts comes up once there is a network again', async ({ browser, baseURL }) => {
    // A context of its own, because the start itself is under test and the file has to be cut off
    // before the first visit. A service worker could deliver files from its cache, past the
    // routes.
    const context = await browser.newContext({ baseURL, serviceWorkers: 'block' });
    const page = await context.newPage();
    const cutOff = async (files: RegExp, load: () => Promise<unknown>) => {
        await context.route(files, (route) => route.abort());
        // Waiting and loading start together: the request may fail before the load completes, and
        // its event would be missed if the wait came later.
        await Promise.all([page.waitForEvent('requestfailed', (request) => files.test(request.url())), load()]);
    };

    await cutOff(/\/main-/, () => page.goto('/'));
    // Nothing is tapped or loaded again between this line and the login page, so the app has to
    // recover by itself when its main script was missing.
    await context.unrouteAll();
    await expect(screen(page, 'login-site')).toBeVisible();

    // Without its databases it could only wait for ever.
    await cutOff(/\/sqlite3\.wasm/, () => page.reload());
    const retry = page.getByRole('button', { name: 'Try again' });
    await expect(retry).toBeVisible();
    await context.unrouteAll();
    await retry.click();
    await expect(screen(page, 'login-site')).toBeVisible();
    await expect(retry).toBeHidden();
    await context.close();
});

test.describe('before the app is kept for offline use', () => {
    // With a service worker the parts of the app could come from its cache, and a tap while
    // offline would find them there.
    test.use({ serviceWorkers: 'block' });

    test('a tap on what has not come yet is answered', async ({ app, site }) => {
        await logInAs(app, site);
        const course = app.locator('.core-course-open', { hasText: 'The workbench' });
        await expect(course).toBeVisible();
        // The list of courses is on screen, but the code of the page behind it has not been asked
        // for yet.
        await app.context().setOffline(true);
        await course.click();
        await expect(dialog(app)).toContainText('There was a problem connecting to the site');
        await dialog(app).getByRole('button', { name: 'OK' }).click();

        await app.context().setOffline(false);
        // The same tap again: the failed load must not be remembered as the result for this part
        // of the app.
        await course.click();
        // The pattern takes the name alone or with the kind after it, “A page” or “A page Page”,
        // and nothing longer.
        const row = (name: RegExp) => screen(app, 'course-section').getByRole('button', { name });
        await row(/^A page( Page)?$/).click();
        const activity = screen(app, 'course-module-index');
        await expect(activity.locator('core-course-activity')).toBeVisible();
        await app.goBack();

        // The page around an activity is there by now, but not what draws one of another kind.
        await app.context().setOffline(true);
        await row(/^A book( Book)?$/).click();
        // The page itself opens this time, so the message stands in it and not in a dialog.
        await expect(activity).toContainText('There was a problem connecting to the site');
        // Nobody has to ask for it again.
        await app.context().setOffline(false);
        await expect(activity.locator('core-course-activity')).toBeVisible();

        await leaveAccount(app);
        await app.getByRole('button', { name: 'Add' }).click();
        const help = screen(app, 'login-site').getByRole('button', { name: 'Help' });
        await expect(help).toBeVisible();
        await app.context().setOffline(true);
        await help.click();
        await expect(dialog(app)).toContainText('There was a problem connecting to the site');
        await dialog(app).getByRole('button', { name: 'OK' }).click();
        // The window for the help must not stay open and empty after its content failed to load.
        await expect(app.locator('ion-modal')).toHaveCount(0);
    });

    test('whoever misses a part of the app since the server holds a newer build may load that', async ({
        app,
        site,
        context,
    }) => {
        await logInAs(app, site);
        const course = app.locator('.core-course-open', { hasText: 'The workbench' });
        const row = (name: RegExp) => screen(app, 'course-section').getByRole('button', { name });
        await expect(course).toBeVisible();
        const publish = async () => {
            // Stands for a server with a newer build: script files with an eight-character part
            // before `.js` are gone, and `sw.js` names a build that the running app does not have.
            // Date.now() gives each call a different id.
            await context.route(/-[\w-]{8}\.js$/, (route) => route.fulfill({ status: 404 }));
            await context.route(/\/sw\.js$/, (route) => route.fulfill({ body: `{id:${Date.now()},files:{}}` }));
        };
        const question = dialog(app).filter({ hasText: 'Update needed' });
        await publish();
        await course.click();
        // Declining leaves the app as it is. Once the files are back, the same tap has to work
        // without an update.
        await question.getByRole('button', { name: 'Cancel' }).click();
        await expect(question).toBeHidden();
        await context.unrouteAll();
        await course.click();
        await row(/^A page( Page)?$/).click();
        await expect(screen(app, 'course-module-index').locator('core-course-activity')).toBeVisible();
        await app.goBack();

        // The page around an activity has been loaded by now, so it is the part for a book that is
        // missing.
        await publish();
        await row(/^A book( Book)?$/).click();
        await expect(question).toBeVisible();
        // The routes go before “Update” is tapped, or the reloaded app would miss its files as
        // well.
        await context.unrouteAll();
        // The update reloads the page. The wait for `load` starts along with the tap, so that a
        // quick reload is not missed.
        await Promise.all([app.waitForEvent('load'), question.getByRole('button', { name: 'Update' }).click()]);
        await expect(course).toBeVisible();
    });
});
