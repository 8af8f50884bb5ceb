/*
 * Runs the app against a demo site and checks that blocks show the right entries and lead to the
 * right pages. Where a test needs a special dashboard or switched-off features, it sets them
 * through site.control before logInAs, so that the app meets them when it first loads the account.
 * From the dashboard or a course the tests then click into a page, check it by its screen name and
 * go back before the next block is tried. Locators are made once and looked up anew at each use,
 * which is why the same one serves before and after a reload.
 */
import { expect, goOffline, logInAs, openTab, screen, test } from './support.ts';

test('the dashboard tells what is due by date and by course, also without a network, and leads there', async ({
    app,
    site,
    context,
}) => {
    site.control.setDashboard(['timeline', 'recentlyaccesseditems', 'starredcourses', 'private_files']);
    await logInAs(app, site);
    const timeline = app.locator('addon-block-timeline');
    // Finds a select by the value that it shows at the moment, so callers name the current value
    // first and the new one second. After choose('Next 30 days', 'Overdue') the same select
    // answers to 'Overdue'. The options are looked for from app, as the popover stands outside the
    // block.
    const choose = async (choice: string, option: string) => {
        await timeline.locator('ion-select', { hasText: choice }).click();
        await app.locator('ion-popover').getByText(option, { exact: true }).click();
    };
    await expect(timeline.getByText('Your square metre is due')).toBeVisible();
    await expect(timeline.getByText('Sketches of a stone is due')).toBeHidden();
    // The stone is overdue and the metre is still to come, so the two entries must trade places. A
    // filter that only added entries would fail at the second check.
    await choose('Next 30 days', 'Overdue');
    await expect(timeline.getByText('Sketches of a stone is due')).toBeVisible();
    await expect(timeline.getByText('Your square metre is due')).toBeHidden();
    await choose('By date', 'By course');
    const shore = timeline.locator('core-courses-course-card', { hasText: 'Life on the shore' });
    await expect(shore.getByText('Sketches of a stone is due')).toBeVisible();

    await goOffline(app);
    // A reload drops what the page held in memory. The overdue entry is then expected inside its
    // course card again, so the two choices have to outlast the reload along with the entries.
    await app.reload();
    await expect(shore.getByText('Sketches of a stone is due')).toBeVisible();
    await choose('By course', 'By date');
    // 'Next 7 days' was not chosen while there was a connection, so this list has to be made on
    // the device from what it already has.
    await choose('Overdue', 'Next 7 days');
    await expect(timeline.getByText('Your square metre is due')).toBeVisible();

    await context.setOffline(false);
    await timeline.getByRole('button', { name: 'Your square metre is due' }).click();
    await expect(screen(app, 'course-module-index').locator('ion-title')).toContainText('Your square metre');
    // Without going back, the activity would still cover the dashboard when the next block is
    // clicked.
    await screen(app, 'course-module-index').getByRole('button', { name: 'Back' }).click();

    const recent = app.locator('addon-block-recentlyaccesseditems');
    await recent.getByRole('button', { name: 'Which beach shall we clean?' }).click();
    await expect(screen(app, 'course-module-index').locator('ion-title')).toContainText('Which beach');
});

test('every block that a site can place stands beside a course, and below it on a phone', async ({ app, site }) => {
    await logInAs(app, site);
    await app.locator('core-courses-course-card', { hasText: 'The workbench' }).getByRole('button').first().click();
    const course = screen(app, 'course-section');
    const blocks = course.locator('core-block');
    // Asks only that the title is in the page, not that it can be seen. It also waits for the
    // blocks to arrive, which the single measurement below does not do by itself.
    await expect(blocks.locator('.core-block-title, core-block-only-title h2').getByText('Latest badges')).toBeAttached();
    // Tells the layout from two boxes: the side part counts as beside when its left edge is at or
    // past the right edge of the content. With content from 0 to 1000, a side part at x 1000 is
    // 'beside' and one at x 0 is 'below'.
    const sideOf = async () => {
        const [content, side] = await Promise.all(
            ['.core-course-blocks-content', '.core-course-blocks-side'].map((part) => course.locator(part).boundingBox()),
        );

        return side!.x >= content!.x + content!.width ? 'beside' : 'below';
    };
    expect(await sideOf()).toBe('below');
    await app.setViewportSize({ width: 1400, height: 900 });
    // Polled, since the layout may settle a moment after the new size is set.
    await expect.poll(sideOf).toBe('beside');
    // Counts in the page the blocks that take up no height, so one that stays empty fails the
    // test.
    expect(await blocks.evaluateAll((all) => all.filter((block) => !block.getBoundingClientRect().height).length)).toBe(0);

    await blocks.getByRole('button', { name: 'Choices', exact: true }).click();
    await expect(screen(app, 'course-list-mod-type').getByText('A choice')).toBeVisible();
});

test('people find their courses however the dashboard is arranged, and nothing that their school has switched off', async ({
    app,
    site,
}) => {
    // The list has no myoverview, yet the courses are expected in that very block further down.
    site.control.setDashboard(['private_files', 'calendar_month', 'lp', 'selfcompletion']);
    const switchedOff = [
        'AddonFilesPrivateFiles',
        'CoreMainMenuDelegate_AddonCalendar',
        'CoreMainMenuDelegate_AddonCompetency',
        'CoreCourseOptionsDelegate_AddonCompetency',
        'CoreUserDelegate_AddonCompetency',
        'CoreCourseModuleDelegate_AddonModForum',
    ];
    // String() joins the array with commas and no spaces, giving
    // 'AddonFilesPrivateFiles,CoreMainMenuDelegate_AddonCalendar' and so on.
    site.control.setConfig('tool_mobile_disabledfeatures', String(switchedOff));
    await logInAs(app, site);
    await expect(app.locator('addon-block-myoverview').getByText('Life on the shore')).toBeVisible();
    // Given an array, toHaveText checks the number of matches too: one more title, say of a
    // switched-off block, would fail here.
    await expect(app.locator('core-block-only-title')).toHaveText(['Self completion']);

    await app.getByRole('tab', { name: 'Site home' }).click();
    await app.locator('core-sitehome-news').getByRole('button', { name: 'School news' }).click();
    const forum = screen(app, 'course-unsupported-module');
    await expect(forum).toContainText('Your school has switched this activity off');
    await expect(forum.getByRole('link', { name: 'Open in a browser' })).toBeVisible();
});

test('a school that only shortens its menu keeps the blocks, which lead to what has left it', async ({ app, site }) => {
    site.control.setDashboard(['private_files', 'lp']);
    // These two name menu entries only. The test before also names AddonFilesPrivateFiles and
    // other places of AddonCompetency, and there the blocks go away.
    const shortened = ['CoreMainMenuDelegate_AddonFiles', 'CoreMainMenuDelegate_AddonCompetency'];
    site.control.setConfig('tool_mobile_disabledfeatures', String(shortened));
    await logInAs(app, site);
    for (const [block, page, content] of [
        ['Private files', 'addon-files-list', 'Timetable.pdf'],
        ['Learning plans', 'addon-competency-planlist', 'Out on the shore'],
    ]) {
        await app.locator('core-block-only-title', { hasText: block }).click();
        await expect(screen(app, page)).toContainText(content);
        // Each round starts at the dashboard, so the page has to be left before the next title can
        // be clicked.
        await app.goBack();
    }
    await openTab(app, 'More');
    // Waits for the menu to be filled. The negative check after it would pass at once on a page
    // that is still empty.
    await expect(screen(app, 'mainmenu-more')).toContainText('App settings');
    await expect(screen(app, 'mainmenu-more')).not.toContainText(/Files|My plans/);
});
