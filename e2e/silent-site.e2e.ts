/*
 * Checks what people see when the demo site answers late or not at all. Each test first visits
 * something while the site answers, then has `site.control` withhold the answers and looks at what
 * still shows or what the app says. A delay or failure is set before the step that has to meet it,
 * and `behave()` lifts it where later steps need normal answers. Changes to the clock made by init
 * scripts count from the next reload on.
 */
import { courseButton, dialog, expect, followLink, launch, logInAs, openActivity, openTab, screen, test } from './support.ts';

// People wait some three seconds, and a busy machine takes longer. What shows did not wait for the end of a request: here none ever ends.
test.beforeEach(({ context }) =>
    context.addInitScript(() => {
        const { setInterval: repeat } = window;
        const requestTimeout = 30_000;
        // An interval of 30 seconds or more gets the longest delay a timer can hold, 2,147,483,647
        // milliseconds or almost 25 days, so it never fires during a test. One of 29,999 runs as
        // usual. A single millisecond above that maximum would overflow and fire at once.
        window.setInterval = ((run: () => void, time = 0, ...values: unknown[]) =>
            repeat(run, time < requestTimeout ? time : 2 ** 31 - 1, ...values)) as typeof setInterval;
    }),
);

test('a site that is reachable but silent hides nothing that was read before', async ({ app, site }) => {
    const dashboard = screen(app, 'courses-dashboard');
    const course = screen(app, 'course-section');
    // Runs twice with the same expectations: first to have everything stored, then with a silent
    // site and an older store.
    const visitAll = async () => {
        const shore = courseButton(dashboard);
        await expect(shore).toBeVisible();
        await dashboard.getByRole('tab', { name: 'Site home' }).click();
        await expect(dashboard.getByText('Course categories')).toBeVisible();
        await dashboard.getByRole('tab', { name: 'Dashboard' }).click();
        await shore.click();
        // Matches only the beginning, because the activity is called 'Who lives where now?' by the
        // second visit.
        const page = course.getByRole('button', { name: /^Who lives where/ });
        await expect(page).toBeVisible();
        await page.click();
        await expect(app.getByText('A limpet always comes home.')).toBeVisible();
    };
    await logInAs(app, site);
    await visitAll();

    await test.step('one that is only slow is waited for when somebody refreshes', async () => {
        const choice = await openActivity(app, site, 'A choice');
        await expect(choice.getByText('Sandals', { exact: true })).toBeVisible();
        site.control.changeModule(site.control.findModule('A choice'), { settings: { options: ['Sandals', 'Clogs'] } });
        // Four seconds is more than the three or so that people otherwise wait, so falling back on
        // the stored options would show no 'Clogs'.
        site.control.slow(4000, 'mod_choice_get_choice_options');
        await choice.locator('ion-header').getByRole('button', { name: 'Options' }).last().click();
        await app.getByRole('menuitem', { name: 'Refresh' }).click();
        await expect(choice.getByText('Clogs', { exact: true })).toBeVisible();
        site.control.behave();
    });

    await test.step('what a slow site says late takes the place of what it said before', async () => {
        const changed = 'Who lives where now?';
        await app.addInitScript(() => {
            const { now: read } = Date;
            // Makes the stored data a day old after the next reload. The script stays, so after
            // the later one that adds seven days the clock is eight days ahead.
            Date.now = () => read() + 24 * 60 * 60 * 1000;
        });
        // The new text keeps the sentence about the limpet, which `visitAll` looks for again, and
        // adds one that only the new version has.
        site.control.changeModule(site.control.findModule('Who lives where'), {
            name: changed,
            content: '<p>A limpet always comes home. A crab moves house.</p>',
        });
        site.control.slow(5000);
        await app.reload();
        await courseButton(dashboard).click();
        await expect(course.getByRole('button', { name: /^Who lives where/ })).toBeVisible();
        // The old name followed by 'Page' does not match this, so the button is found only once
        // the late answer has replaced the list.
        const page = course.getByRole('button', { name: `${changed} Page` });
        await expect(page).toBeVisible();
        site.control.behave();
        site.control.slow(5000, 'core_course_check_updates');
        await page.click();
        await expect(app.getByText('A crab moves house.')).toBeVisible();
        site.control.behave();
    });

    site.control.fail('silence');
    // By then all that is stored is old.
    await app.addInitScript(() => {
        const { now } = Date;
        Date.now = () => now() + 7 * 24 * 60 * 60 * 1000;
    });
    await app.reload();
    await visitAll();
});

test('a link finds what was only opened from its course, and people need not wait for what is not there', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    await courseButton(screen(app, 'courses-dashboard')).click();
    await screen(app, 'course-section')
        .getByRole('button', { name: /^What did you find/ })
        .click();
    const discussion = app.getByText('A crab without a shell').filter({ visible: true });
    await expect(discussion).toBeVisible();
    await openTab(app, 'Calendar');
    // Makes sure the discussion is out of sight, so that it can only come back through the link.
    await expect(discussion).toBeHidden();

    site.control.fail('silence');
    await followLink(app, site.control.findAddress('What did you find?'), discussion);

    // The book was not opened in this test, so there is nothing of it to show and the app has to
    // say so.
    await launch(app, site.control.findAddress('A book'));
    await expect(dialog(app)).toContainText('The site does not answer');
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(app.locator('ion-alert, ion-loading')).toHaveCount(0);
    await openTab(app, 'Messages');
});

test('people who have gone on learn that what they did has failed', async ({ app, site }) => {
    await logInAs(app, site);
    await openTab(app, 'Messages');
    await app.locator('addon-messages-row').first().click();
    const talk = app.locator('page-addon-messages-discussion');
    await talk.getByRole('button', { name: 'Options' }).last().click();
    await app.getByRole('menuitem', { name: 'Delete messages' }).click();
    await talk.getByRole('button', { name: 'Delete' }).first().click();
    await expect(dialog(app)).toBeVisible();

    const lost = Promise.withResolvers<void>();
    // Holds the deletion in the browser until `lost` is resolved, so the test decides when it
    // fails. It must be in place before the deletion is confirmed.
    await app.route(/core_message_delete_message/, async (route) => {
        await lost.promise;
        await route.abort();
    });
    // Comes before the confirmation, so that the timers of the overlay follow this clock and
    // `runFor` can hurry them.
    await app.clock.install();
    site.control.fail('silence');
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(app.locator('ion-loading')).toBeVisible();
    // For half a minute the overlay stays, and it looks every few seconds whether the site is silent.
    await expect(async () => {
        // Each round moves the app ten seconds on and gives the dialog one real second to appear:
        // three rounds make up the half minute.
        await app.clock.runFor(10_000);
        await expect(dialog(app)).toContainText('The site does not answer', { timeout: 1000 });
    }).toPass();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(app.locator('ion-alert')).toHaveCount(0);
    site.control.behave();

    await openTab(app, 'Calendar');
    await expect(talk).toBeHidden();
    // Fails the request only now that the conversation is hidden, so the message has to reach
    // people on another screen.
    lost.resolve();
    await expect(dialog(app)).toContainText('The message could not be deleted.');
});
