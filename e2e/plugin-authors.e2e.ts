// What somebody wrote who had the documentation alone, at a site that takes three seconds for each answer.
import type { Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import {
    dialog,
    expect,
    followLink,
    goOffline,
    logInAs,
    openActivity,
    openTab,
    screen,
    test,
    type DemoAccount,
} from './support.ts';

/**
 * Only the fields that are read here. Assignments come grouped by course, so finding one by its
 * name means flattening the groups first.
 */
interface AssignmentsAnswer {
    courses: { assignments: { id: number; name: string }[] }[];
}

/**
 * The plug-in and the delay of 3000 ms are set before the login, so that the login itself and the
 * first look for plug-ins already meet a slow site. Without a username the choice of account is
 * left to logInAs.
 */
const logInSlowly = async (app: Page, site: RunningDemoSite, username?: DemoAccount) => {
    site.control.installPlugins(['local_regatta']);
    site.control.slow(3000);
    await logInAs(app, site, username);
};

/**
 * Asks the site directly as the student, without the app. The second call needs the user id from
 * the first, so they run one after the other. A short name that the student has no course for ends
 * in a TypeError at the id, which stops the test there.
 */
const getCourse = async (site: RunningDemoSite, shortname: string) => {
    const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
    const courses = await site.control.act('student', 'core_enrol_get_users_courses', { userid });

    return { userid, id: (courses as { id: number; shortname: string }[]).find((course) => course.shortname === shortname)!.id };
};

test('the plug-in has its places in the menu, the preferences and profiles', async ({ app, site }) => {
    await logInSlowly(app, site);
    // A locator is looked up again at each use, and last() takes the newest plug-in page in the
    // document. That is why this one constant serves the start list, the sails and the flares in
    // turn.
    const plugin = screen(app, 'site-plugins-plugin').last();
    const back = () => plugin.getByRole('button', { name: 'Back' }).click();

    await openTab(app, 'Start list');
    await expect(plugin).toContainText('Tern of Old Quay');
    await expect(plugin).toContainText('2 boats start');
    await expect(plugin).toContainText('Fair winds');
    await plugin.getByRole('button', { name: 'Sort' }).click();
    await expect(plugin.getByText('Sorted')).toBeVisible();
    await plugin.getByRole('button', { name: 'Enter' }).click();
    await expect(plugin).toContainText('Fee of 7');
    await expect(plugin.locator('input[name="dish"]')).toHaveValue('Tern');
    await plugin.getByRole('button', { name: 'Send' }).click();
    // Sending waits for a confirmation. Only after OK does the start list show again, and from
    // there a single step back has to reach the page with the preferences.
    await expect(dialog(app)).toContainText('Really enter?');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(plugin).toContainText('Tern of Old Quay');
    await back();

    await app.getByText('Preferences', { exact: true }).click();
    const preferences = screen(app, 'site-preferences');
    await preferences.getByText('Sails').click();
    await plugin.getByRole('tab', { name: 'Jib' }).click();
    await expect(plugin.getByText('Small')).toBeVisible();
    await expect(plugin.getByText('Jib is up')).toBeVisible();
    await plugin.getByRole('tab', { name: 'Fleet' }).click();
    // The first number counts the courses that match, the second all of them: with "shore" typed
    // in, 8 of 8 becomes 1 of 8 and the total stays.
    await expect(plugin.getByText('8 of 8 courses')).toBeVisible();
    await plugin.getByRole('button', { name: 'Filter' }).click();
    await plugin.getByPlaceholder('Filter my courses').fill('shore');
    await expect(plugin.getByText('1 of 8 courses')).toBeVisible();
    await back();
    await preferences.getByText('Notifications').click();
    await app.locator('page-addon-notifications-settings core-context-menu button').click();
    await app.getByRole('menuitem', { name: 'Flares' }).click();
    await expect(plugin).toContainText('Red means help.');

    const { userid } = await getCourse(site, 'HARBOUR');
    const profile = app.locator('page-core-user-profile').last();
    // The user id is the student's own, from the site's answer, so the link leads to the profile
    // of the account that is logged in by default.
    await followLink(app, `${site.url}/user/profile.php?id=${userid}`, profile.getByText('Skipper'));
    await profile.getByText('Contact and details').click();
    await expect(screen(app, 'user-about')).toContainText('Ties the bowline');
    await screen(app, 'user-about').getByRole('button', { name: 'Back' }).click();
    await profile.getByText('Skipper').click();
    // The name in front is left open, so the check holds for whatever single word the page puts
    // there.
    await expect(app.getByText(/\w+ steers/)).toBeVisible();
});

test('the plug-in shows its activities, courses and blocks, also to those who open them at once', async ({ app, site }) => {
    site.control.installPlugins(['local_regatta']);
    // Both ids are fetched before the site is slowed down. The awaits inside the array run in
    // order, not side by side.
    const [harbour, voyage] = [await getCourse(site, 'HARBOUR'), await getCourse(site, 'VOYAGE')];
    await logInSlowly(app, site);

    // Nobody has heard of the plug-in yet.
    const course = screen(app, 'course-section').last();
    // Follows a link to the course and hands over a text that the plug-in contributes to it. A
    // course page drawn without the plug-in's part is therefore not enough. The last match is
    // taken because the text may stand on the page more than once.
    const open = (id: number, text: string) =>
        followLink(app, `${site.url}/course/view.php?id=${id}`, course.getByText(text).last());
    await open(harbour.id, 'Log of the Petrel');
    await course.getByText('Log of the Petrel').last().click();
    const log = screen(app, 'site-plugins-module-index');
    await expect(log).toContainText('Wind from the west.');
    await log.getByRole('button', { name: 'Write' }).click();
    await expect(log).toContainText('Reefed');
    await log.getByRole('button', { name: 'Back' }).click();

    const plugin = screen(app, 'site-plugins-plugin').last();
    await course.getByText('Pennants').click();
    await expect(plugin).toContainText('Pennants for the course');
    await plugin.getByRole('button', { name: 'Back' }).click();
    await course.locator('core-context-menu button').last().click();
    await app.getByRole('menuitem', { name: 'Buoys' }).click();
    // The id is part of the expected text, which shows that the page was told which course it was
    // opened from: for an id of 7 it has to read "The buoys of course 7".
    await expect(plugin).toContainText(`The buoys of course ${harbour.id}`);
    await plugin.getByRole('button', { name: 'Back' }).click();

    // The first course may still be in the document beneath this one. As the course locator takes
    // the last section page, it now means the voyage.
    await open(voyage.id, 'Leg: To the lighthouse');
    await course.getByText('Coming home').click();
    await expect(screen(app, 'course-module-index').last()).toContainText('Make fast.');
});

test('what the plug-in keeps on the device waits there for the network', async ({ app, site, context }) => {
    site.control.installPlugins(['local_regatta']);
    await logInAs(app, site);
    const log = screen(app, 'site-plugins-module-index');
    await followLink(app, site.control.findAddress('Log of the Petrel'), log.getByText('Wind from the west.'));
    // The log has to be opened before the network goes, since the entry is then written on a page
    // that is already loaded.
    await goOffline(app);
    await log.getByRole('button', { name: 'Write' }).click();
    await expect(log.getByText('Waits: Reefed')).toBeVisible();

    // Being online again is followed by an explicit request from the menu, so the flow does not
    // depend on anything being sent by itself.
    await context.setOffline(false);
    await log.locator('core-context-menu button').last().click();
    await app.getByRole('menuitem', { name: 'Send what waits' }).click();
    // The match must be exact: "Waits: Reefed" contains "Reefed", so a loose one would be content
    // with the entry that has not been sent yet.
    await expect(log.getByText('Reefed', { exact: true })).toBeVisible();
    await expect(log.getByText('Waits: Reefed')).toBeHidden();
});

test('lists with details, tabs and hidden codes work in templates as in the app', async ({ app, site }) => {
    site.control.installPlugins(['local_berths']);
    await logInAs(app, site);
    await openTab(app, 'More');
    await screen(app, 'mainmenu-more').getByText('Berths').click();
    // Both constants use the same selector and differ only in which match they take. With one
    // plug-in page open they mean the same page; once a pier is opened, the first is the list and
    // the last is its detail.
    const list = screen(app, 'site-plugins-plugin').first();
    const item = screen(app, 'site-plugins-plugin').last();
    await expect(list.getByText('One by one')).toBeVisible();

    await list.getByText('North pier').click();
    await expect(item.getByText('Boat is tab 1 of 2')).toBeVisible();
    await item.getByRole('tab', { name: 'Gate' }).click();
    await expect(item.getByText('Gate is tab 2 of 2')).toBeVisible();
    // Found by its label and not by its type, so the same locator still finds the field after Show
    // has turned it from password into text.
    const code = item.getByLabel('Code of the gate');
    await code.fill('4711');
    await expect(code).toHaveAttribute('type', 'password');
    await item.getByRole('button', { name: 'Show' }).click();
    await expect(code).toHaveAttribute('type', 'text');
    await item.getByRole('button', { name: 'To the boat' }).click();
    await expect(item.getByText('Tern lies here')).toBeVisible();
    await item.getByRole('button', { name: 'Back' }).click();

    await expect(list.getByText('South pier')).toBeVisible();
    // The wider window is what changes the layout: below, a pier opens while the list stays
    // visible, where the narrow one showed them one by one.
    await app.setViewportSize({ width: 1280, height: 800 });
    await expect(list.getByText('Side by side')).toBeVisible();
    await list.getByText('South pier').click();
    await expect(item.getByText('Petrel lies here')).toBeVisible();
    await expect(list.getByText('South pier').first()).toBeVisible();
    await list.getByRole('button', { name: 'Back' }).first().click();
    // One step back from the list has to take the detail beside it away as well, hence the search
    // in the whole app and not only in the item.
    await expect(app.getByText('Petrel lies here')).toBeHidden();
});

test('a link to an activity of the plug-in opens it, also right after the login', async ({ app, site }) => {
    await logInSlowly(app, site);
    const log = screen(app, 'site-plugins-module-index');
    // The login has only just ended and each answer still takes three seconds, so the link may
    // arrive before the plug-in is known. It has to lead to the plug-in's own page all the same.
    await followLink(app, site.control.findAddress('Log of the Petrel'), log.getByText('Wind from the west.'));
});

test('a course of a format that the plug-in brings opens as such at once', async ({ app, site }) => {
    site.control.installPlugins(['local_regatta']);
    const { id } = await getCourse(site, 'VOYAGE');
    await logInSlowly(app, site);
    const course = screen(app, 'course-section').last();
    // The text of the leg comes from the plug-in's format, so a course shown in a plain format
    // would not satisfy this.
    await followLink(app, `${site.url}/course/view.php?id=${id}`, course.getByText('Leg: To the lighthouse'));
});

test('the plug-in takes part in quizzes and workshops', async ({ app, site }) => {
    await logInSlowly(app, site);

    const quiz = await openActivity(app, site, 'Signals at sea');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const form = app.locator('page-addon-mod-quiz-preflight-modal');
    await expect(form).toContainText('Signals at sea: you race alone.');
    await form.getByRole('button', { name: 'Start the attempt' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    // The blanks around the answer are deliberate input: the review further down still has to call
    // question 1 correct.
    await player.getByLabel('Flag').last().fill(' Alpha ');
    await expect(player).toContainText('Question 1 goes to the captain.');
    await player.getByRole('button', { name: 'Next' }).click();
    await player.getByRole('button', { name: 'Hand in' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(app.locator('page-addon-mod-quiz-review')).toContainText(/Question 1\s*Correct/);

    const dark = await openActivity(app, site, 'Explained in the dark');
    await dark.locator('addon-mod-workshop-assessment').first().click();
    const judged = app.locator('page-addon-mod-workshop-submission');
    // Saved with the lanterns left empty at first, to see the plug-in refuse: a dialog comes, then
    // its message on the page. With 4 filled in, the second save goes through and gives 64 of 80.
    await judged.getByRole('button', { name: 'Save your assessment' }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(judged).toContainText('Too dark');
    await judged.getByLabel('Lanterns').fill('4');
    await judged.getByRole('button', { name: 'Save your assessment' }).click();
    await expect(dark.locator('addon-mod-workshop-assessment').first()).toContainText('Grade (of 80): 64');
});

test('what the plug-in adds to a submission arrives', async ({ app, site }) => {
    await logInSlowly(app, site);

    const assignment = await openActivity(app, site, 'How deep is the harbour?');
    await assignment.getByRole('button', { name: 'Add your work' }).click();
    const edit = app.locator('page-addon-mod-assign-edit');
    // The value goes in as a bare number and is expected back on the assignment page with its
    // unit, 12 as "12 fathoms".
    await edit.getByLabel('Fathoms').last().fill('12');
    await edit.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(assignment).toContainText('12 fathoms');
});

test('what the plug-in adds to a grade arrives', async ({ app, site }) => {
    site.control.installPlugins(['local_regatta']);
    const name = 'How deep is the harbour?';
    const { courses } = (await site.control.act('student', 'mod_assign_get_assignments')) as AssignmentsAnswer;
    const assignid = courses.flatMap(({ assignments }) => assignments).find((entry) => entry.name === name)!.id;
    // The student's work is handed in directly at the site, before the delay is set, so that the
    // teacher finds something to grade. The sounding of 3 is what the review later shows as "3
    // fathoms".
    await site.control.act('student', 'mod_assign_save_submission', { assignmentid: assignid, plugindata: { sounding: '3' } });
    await logInSlowly(app, site, 'teacher');

    const assignment = await openActivity(app, site, name);
    await assignment.getByRole('button', { name: 'Needs grading' }).click();
    // Only items with a heading of level three are considered, and the first of those is opened.
    await app
        .locator('page-addon-mod-assign-submission-list ion-item', { has: app.locator('h3') })
        .first()
        .click();
    const review = app.locator('page-addon-mod-assign-submission-review');
    await expect(review).toContainText('3 fathoms');
    await review.getByRole('tab', { name: 'Grade', exact: true }).click();
    await review.getByLabel('Grade, from 0 to 20').fill('15');
    await review.getByLabel('Stamp').fill('Well sounded');
    await review.getByRole('button', { name: 'Done', exact: true }).click();
    const getFeedback = () => site.control.act('student', 'mod_assign_get_submission_status', { assignid });
    // Done may return before the slow site has stored the grade, so the question is asked again
    // until the stamp turns up. It is asked as the student, which shows that the feedback reaches
    // the other side, and the whole answer is searched as text, so its place in there does not
    // matter.
    await expect.poll(async () => JSON.stringify(await getFeedback())).toContain('Well sounded');
});
