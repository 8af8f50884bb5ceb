/*
 * Plays packages in the app as a student would, and checks the outcome at the site as well as on
 * the screen. A test opens an activity, presses buttons in the package's inner frame, leaves the
 * player, and then asks the site's web services which values arrived. Those questions do not go
 * through the app, so they get answers even while the browser is offline. Sending goes on after a
 * press or a leave has returned, which is why values that are still under way are polled. Steps
 * within a test build on the attempt that the steps before them left behind.
 */
import type { Locator, Page } from '@playwright/test';

import { countAttempts, findPackage, packageName, played, press, readAttempt } from './scorm-packages.ts';
import {
    beforeAnswer,
    documentArrives,
    expect,
    followLink,
    goOffline,
    logInAs,
    openActivity,
    packagesPlay,
    test,
} from './support.ts';

test.use(packagesPlay);

/**
 * A locator is looked up anew at each use, so the same call serves for a player that is open, one
 * that opens later and one that must be gone.
 */
const player = (app: Page): Locator => app.locator('page-addon-mod-scorm-player');
/**
 * Searches inside the player only, as a click fails when its locator matches more than one
 * element. It returns once the click is done, not once the player has gone.
 */
const leave = (app: Page): Promise<void> => player(app).locator('core-back-button').click();

test('a package remembers the page, and its score arrives', async ({ app, site }) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    // Made before the player exists. It resolves at each use, and so also fits the players opened
    // in later steps.
    const lesson = played(app);
    // The values of the lesson are in the second object of the answer. Without a number,
    // readAttempt falls back to attempt 1.
    const readLesson = async (attempt?: number) => (await readAttempt(site, packageName, attempt))[1];

    await test.step('online, each page as it is turned', async () => {
        await page.getByRole('button', { name: 'Start' }).click();
        await expect(lesson.getByText('Page 1 of 3')).toBeVisible();
        await press(lesson, 'Next');
        // The place counts from 0: one press on page 1 of 3 gives '1', which "Continue" then shows
        // as page 2. Polled, since the press does not wait for the site.
        await expect.poll(async () => (await readLesson())['cmi.core.lesson_location']).toBe('1');
        await leave(app);
    });

    await test.step('half without a connection', async () => {
        await page.getByRole('button', { name: 'Continue' }).click();
        await expect(lesson.getByText('Page 2 of 3')).toBeVisible();
        await goOffline(app);
        await press(lesson, 'Next');
        await expect(player(app)).toContainText('Saved on this device');
        await press(lesson, 'Next');
        await press(lesson, 'Go back to the beach at once');
        await leave(app);
        await expect(page).toContainText('sent as soon as possible');
        // Read once and not polled: the value must still be the old one, as the passed question is
        // known to the device alone.
        expect(await readLesson()).toMatchObject({ status: 'incomplete' });
        await app.context().setOffline(false);
        await expect(page.getByText('Your grade: 100%')).toBeVisible();
        // The grade on the page is awaited first, so a single reading is enough here.
        expect(await readLesson()).toMatchObject({ status: 'passed', score_raw: '100' });
    });

    // Both rounds give a wrong answer on purpose. Had it been kept, the site would no longer have
    // 'passed' and 100.
    await test.step('looking back and previewing change nothing', async () => {
        for (const name of ['Look through it again', 'Preview']) {
            await page.getByRole('button', { name }).click();
            await expect(player(app)).toContainText('nothing that you do here counts');
            await press(lesson, 'Wait until it falls again');
            await expect(lesson.getByText('No. Read it once more.')).toBeVisible();
            await leave(app);
            await expect(page.getByText('Your grade: 100%')).toBeVisible();
        }
        expect(await readLesson()).toMatchObject({ status: 'passed', score_raw: '100' });
    });

    await test.step('a new attempt goes on with a newer package', async () => {
        await page.getByRole('button', { name: 'Start a new attempt' }).click();
        await press(lesson, 'Next');
        await leave(app);
        await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible();
        // Changed while attempt 2 stands on its second page and the player is closed. The refresh
        // below lets the app learn of it before it goes on.
        site.control.changeModule(site.control.findModule(packageName), { settings: { edition: 2 } });
        await app.waitForTimeout(1100);
        // Either locator may match, or both; first() keeps the click from failing on two matches.
        await page.getByRole('button', { name: 'More options' }).or(page.locator('core-context-menu ion-button')).first().click();
        await app.getByText('Refresh', { exact: true }).click();
        await page.getByRole('button', { name: 'Continue' }).click();
        // One text proves two things: the place of the attempt was kept, and the content is that
        // of the new edition.
        await expect(lesson.getByText('Page 2 of 3 Second edition')).toBeVisible();
        await leave(app);
        // The number is needed, since the default would read the finished first attempt.
        expect(await readLesson(2)).toMatchObject({ status: 'incomplete', 'cmi.core.lesson_location': '1' });
    });
});

test('a package that was left takes no press of the way back', async ({ app, site }) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    await page.getByRole('button', { name: 'Start' }).click();
    await expect(played(app).getByText('Page 1 of 3')).toBeVisible();
    // A new entry makes this length grow, and going back does not shrink it. Frames add to the
    // same history, so it is counted only once the package stands there.
    const countEntries = () => app.evaluate(() => history.length);
    const before = await countEntries();
    await leave(app);
    // The player must have gone before the second count, or an entry added during the leave could
    // be missed.
    await expect(player(app)).toHaveCount(0);
    expect(await countEntries()).toBe(before);
});

test('what a package says while its tab closes arrives too', async ({ app, site, context }) => {
    const name = 'A day on the shore';
    await logInAs(app, site);
    const { scoes } = (await site.control.act('student', 'mod_scorm_get_scorm_scoes', {
        scormid: await findPackage(site, name),
    })) as { scoes: { id: number; title: string }[] };
    // Passes 'What to wear' directly at the site, so that the test can start with 'What to take
    // along', which is locked in a fresh attempt.
    await site.control.act('student', 'mod_scorm_insert_scorm_tracks', {
        scoid: scoes.find(({ title }) => title === 'What to wear')!.id,
        attempt: 1,
        tracks: [{ element: 'cmi.core.lesson_status', value: 'passed' }],
    });
    const page = await openActivity(app, site, name);
    await page.getByRole('button', { name: 'What to take along' }).click();
    await press(played(app), 'Next');
    await press(played(app), 'Ink runs in the rain');
    // With this option the handlers for leaving a page run, which a plain close skips. The call
    // does not wait until the tab has closed.
    await app.close({ runBeforeUnload: true });

    // A page of the same context shares its storage, so the app finds here what the closed tab had
    // stored.
    await (await context.newPage()).goto('/');
    await expect.poll(async () => (await readAttempt(site, name))[4]['status']).toBe('passed');
});

test('the parts of a package open one after the other, without a network too', async ({ app, site }) => {
    const name = 'A day on the shore';
    await logInAs(app, site);
    const page = await openActivity(app, site, name);
    const lesson = played(app);
    const toc = app.locator('page-addon-mod-scorm-toc');
    const openToc = () => player(app).getByRole('button', { name: 'Table of contents' }).click();
    // The frame of the part before may go just while the browser is asked what stands in it, which ends the question with an error.
    const hasOpened = (part: string) =>
        expect(async () => expect(await lesson.getByRole('heading', { name: part }).isVisible()).toBe(true)).toPass();
    // Waits for the heading of the new part, so that the next press cannot land in the part
    // before.
    const choose = async (part: string) => {
        await openToc();
        await toc.getByRole('button', { name: part }).click();
        await hasOpened(part);
    };

    await page.getByRole('button', { name: 'Start' }).click();
    await expect(lesson.getByText('Welcome to the shore')).toBeVisible();
    await goOffline(app);
    await openToc();
    // Already offline here, so the lock has to be known without asking the site.
    await expect(toc.locator('ion-item', { hasText: 'What to take along' }).getByLabel('Locked')).toBeVisible();
    await expect(toc).not.toContainText('For later');
    await toc.getByRole('button', { name: 'Close' }).click();

    await choose('What to wear');
    await press(lesson, 'Next');
    await press(lesson, 'Next');
    await press(lesson, 'Boots with a rough sole');
    // Says all of it when its window closes.
    await choose('What to take along');
    await press(lesson, 'Next');
    await press(lesson, 'Ink runs in the rain');
    // Sets values, and never that they are to be kept.
    await player(app).locator('core-navigation-bar').getByRole('button', { name: 'Next' }).click();
    await hasOpened('What to write down');
    await press(lesson, 'Next');
    await press(lesson, 'Next');
    await press(lesson, 'The names of all visitors');
    await choose('Are you ready?');
    await leave(app);
    await expect(page).toContainText('Your attempts');

    // Another course in the same package, with a document that opens elsewhere.
    await page.locator('ion-select').click();
    await app.getByRole('radio', { name: 'In five minutes' }).click();
    await page.getByRole('button', { name: 'Tide table' }).click();
    // Listening starts before the click, as the document could otherwise arrive unnoticed.
    const arrived = documentArrives(app.context(), 'tide table.pdf');
    await player(app).getByRole('button', { name: 'Open' }).click();
    await arrived;
    await leave(app);

    await app.context().setOffline(false);
    // Joins status and score, and trims the space that an empty score leaves: 'completed' and ''
    // give 'completed', 'passed' and '100' give 'passed 100'.
    const readStatuses = async () =>
        (await readAttempt(site, name)).map(({ status, score_raw: score }) => `${status} ${score}`.trim());
    // The list follows the order of the site's objects, not that of playing, and holds the parts
    // of both courses in one attempt.
    await expect
        .poll(readStatuses)
        .toEqual(['', 'completed', 'passed 100', '', 'passed 100', 'failed 20', '', 'incomplete', '', '', 'completed']);
});

test('the parts of a package open one after the other in a preview, of which nothing is kept', async ({ app, site }) => {
    const name = 'A day on the shore';
    await logInAs(app, site);
    const page = await openActivity(app, site, name);
    const bar = player(app).locator('core-navigation-bar');
    await page.getByRole('button', { name: 'Preview' }).click();
    await expect(played(app).getByText('Welcome to the shore')).toBeVisible();
    await bar.getByRole('button', { name: 'Next' }).click();
    await press(played(app), 'Next');
    await press(played(app), 'Next');
    await press(played(app), 'Boots with a rough sole');
    await bar.getByRole('button', { name: 'Next' }).click();
    await expect(played(app).getByRole('heading', { name: 'What to take along' })).toBeVisible();
    await leave(app);

    await page.getByRole('button', { name: 'Preview' }).click();
    await player(app).getByRole('button', { name: 'Table of contents' }).click();
    const part = app.locator('page-addon-mod-scorm-toc ion-item', { hasText: 'What to take along' });
    // The first preview had opened this part by passing the one before. That it is locked again
    // shows that the second preview took nothing over.
    await expect(part.getByLabel('Locked')).toBeVisible();
    expect(await countAttempts(site, name)).toBe(0);
});

test('a package opens at once where the site wants that, and while the site is silent', async ({ app, site }) => {
    // Set before the login, so that the app meets these settings the first time it reads the
    // activity.
    site.control.changeModule(site.control.findModule(packageName), { settings: { skipview: 2, popup: 1 } });
    await logInAs(app, site);
    await followLink(app, site.control.findAddress(packageName), player(app));
    await expect(played(app).getByText('Page 1 of 3')).toBeVisible();
    const tabs = app.getByRole('tablist', { name: 'Main menu' });
    await expect(tabs).toBeHidden();
    await press(played(app), 'Next');
    await leave(app);
    await expect(tabs).toBeVisible();

    const page = app.locator('page-core-course-module-index');
    await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible();
    site.control.fail('silence', '*');
    await page.getByRole('button', { name: 'Continue' }).click();
    // The longer limit leaves time for requests that get no answer before the app goes on with
    // what it has.
    await expect(played(app).getByText('Page 2 of 3')).toBeVisible({ timeout: 60_000 });
    await press(played(app), 'Next');
    // The site answers again before the player is left, so that the place saved during the silence
    // can still reach it.
    site.control.behave();
    await leave(app);
    await expect.poll(async () => (await readAttempt(site, packageName))[1]['cmi.core.lesson_location']).toBe('2');
});

test('a package that is left while it opens begins no attempt, and keeps nothing from being sent', async ({
    app,
    site,
    context,
}) => {
    site.control.changeModule(site.control.findModule(packageName), { settings: { forcenewattempt: 2 } });
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    // The pattern fits both 'Start' and 'Start a new attempt', as the label differs once there is
    // an attempt.
    const start = () => page.getByRole('button', { name: /^Start/ }).click();
    // Leaves while the named call is pending, and waits until the player is gone, so that the
    // answer finds no player any more.
    const leaveEarly = (call: string) =>
        beforeAnswer(site, call, start, async () => {
            await leave(app);
            await expect(player(app)).toHaveCount(0);
        });
    const playOffline = async () => {
        await start();
        await expect(played(app).getByText('Page 1 of 3')).toBeVisible();
        await goOffline(app);
        await press(played(app), 'Next');
        await expect(player(app)).toContainText('Saved on this device');
        await leave(app);
        await expect(page).toContainText('sent as soon as possible');
    };
    const readPlace = async (attempt: number) => (await readAttempt(site, packageName, attempt))[1]['cmi.core.lesson_location'];

    await leaveEarly('mod_scorm_get_scorm_attempt_count');
    await playOffline();
    // Slows the sending of attempt 1, so that the next player is opened and left while it is still
    // under way.
    site.control.slow(2500, 'mod_scorm_insert_scorm_tracks');
    await context.setOffline(false);
    await leaveEarly('mod_scorm_insert_scorm_tracks');
    await expect.poll(() => readPlace(1)).toBe('1');
    await playOffline();
    await context.setOffline(false);
    await expect.poll(() => readPlace(2)).toBe('1');
    // Two attempts were played and two players left early. A count of 2 shows that the early ones
    // began none.
    expect(await countAttempts(site, packageName)).toBe(2);
});
