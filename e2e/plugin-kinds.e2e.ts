/*
 * Installs the site's plug-ins and walks through the places where they show up in the app. The
 * first flow visits menu, preferences, profile and courses, writes in a logbook and reads it again
 * offline. The second delays the list of plug-ins and then takes a quiz, assesses a workshop
 * submission and hands in an assignment, with the grade set straight at the site. It ends by
 * leaving the account and looking for remains. Locators are resolved at each use, so the order of
 * steps decides which page they mean.
 */
import { dialog, expect, followLink, goOffline, leaveAccount, logInAs, openActivity, openTab, screen, test } from './support.ts';

interface CourseRecord {
    id: number;
    shortname: string;
}

interface AssignmentsAnswer {
    courses: { assignments: { id: number; name: string }[] }[];
}

test('what plug-ins of a site bring stands where it belongs, and serves without a network', async ({ app, site, context }) => {
    site.control.installPlugins();
    const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
    const courses = (await site.control.act('student', 'core_enrol_get_users_courses', { userid })) as CourseRecord[];
    // Opens a course by its short name and returns a locator for the newest section page, not a
    // fixed page. The voyage therefore has to be checked before the harbour is opened, as
    // afterwards both results mean the same page. An unknown short name throws where the id is
    // taken out.
    const openCourse = async (shortname: string) => {
        const { id } = courses.find((course) => course.shortname === shortname)!;
        const course = screen(app, 'course-section').last();
        await followLink(app, `${site.url}/course/view.php?id=${id}`, course.getByRole('tab', { name: 'Course' }));

        return course;
    };
    // There is no first() or last() here, so Playwright refuses to act when two plug-in pages are
    // in the document. Going back before the next one is opened keeps it to one.
    const plugin = screen(app, 'site-plugins-plugin');
    const back = () => plugin.getByRole('button', { name: 'Back' }).click();
    await logInAs(app, site);

    await openTab(app, 'Tide table');
    await expect(plugin).toContainText('High water');
    await back();

    await app.getByText('Preferences', { exact: true }).click();
    const preferences = screen(app, 'site-preferences');
    await preferences.getByText('Tide warnings').click();
    await expect(plugin).toContainText('Warn me 15 minutes before');
    await back();
    await preferences.getByText('Notifications').click();
    await app.locator('page-addon-notifications-settings core-context-menu button').click();
    await app.getByRole('menuitem', { name: 'Fog horn' }).click();
    await expect(plugin).toContainText('Blow it once a minute');

    const profile = app.locator('page-core-user-profile').last();
    await followLink(app, `${site.url}/user/profile.php?id=${userid}`, profile.getByText('Boat licence'));
    await profile.getByText('Contact and details').click();
    await expect(screen(app, 'user-about')).toContainText('The bowline, tied with one hand');

    const voyage = await openCourse('VOYAGE');
    await expect(voyage).toContainText('Leg 1: To the lighthouse');

    const course = await openCourse('HARBOUR');
    await expect(course).toContainText('It says: all aboard this course');
    await course.getByRole('tab', { name: 'Field trips' }).click();
    await expect(course).toContainText('With The harbour lab to the lighthouse');
    const join = course.getByRole('button', { name: 'Join' });
    await expect(join).toBeVisible();
    await course.getByRole('tab', { name: 'Course' }).click();
    // Seen first and then gone: this shows that the button belongs to the plug-in's tab and leaves
    // with it, rather than never having been drawn.
    await expect(join).toBeHidden();

    const logbook = screen(app, 'site-plugins-module-index');
    await course.getByText('Log of the Petrel').last().click();
    await logbook.getByRole('textbox', { name: 'What happened?' }).fill('07:00 Fog.');
    await logbook.getByRole('button', { name: 'Write it down' }).click();
    await expect(logbook).toContainText('2 entries');
    await logbook.getByRole('button', { name: 'Back' }).click();
    // The log was opened and written to while online. Opening it again now has to show the new
    // entry from what the device kept.
    await goOffline(app);
    await course.getByText('Log of the Petrel').last().click();
    await expect(logbook).toContainText('07:00 Fog.');
    await context.setOffline(false);
});

test('plug-ins of a site take part in quizzes and assignments, also those that come late', async ({ app, site }) => {
    site.control.installPlugins();
    await logInAs(app, site);
    // Only this one function is slowed down, to ten seconds, and only after the login. The reload
    // makes the app start anew, so the quiz can be opened while the answer about plug-ins is still
    // on its way.
    site.control.slow(10_000, 'tool_mobile_get_plugins_supporting_mobile');
    await app.reload();

    const quiz = await openActivity(app, site, 'Signals at sea');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const form = app.locator('page-addon-mod-quiz-preflight-modal');
    await form.getByText('I give my word that I answer alone.').click();
    await form.getByRole('button', { name: 'Start the attempt' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    await player.getByLabel('Alpha').check();
    await expect(player.getByText('The captain reads your answer tonight.')).toHaveCount(2);
    await player.getByRole('button', { name: 'Next' }).click();
    await player.getByRole('button', { name: 'Hand in' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    const review = app.locator('page-addon-mod-quiz-review');
    await expect(review).toContainText(/Question 1\s*Correct/);

    const dark = await openActivity(app, site, 'Explained in the dark');
    await dark.locator('addon-mod-workshop-assessment').first().click();
    const judged = app.locator('page-addon-mod-workshop-submission');
    const saveAssessment = () => judged.getByRole('button', { name: 'Save your assessment' }).click();
    // Nothing is filled in yet, so this save has to be turned down with the plug-in's own message.
    // With 4 lanterns the next one succeeds and gives 64 of 80.
    await saveAssessment();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(judged).toContainText('Light at least one.');
    await judged.getByLabel('How many lanterns does it light?').fill('4');
    await saveAssessment();
    await expect(dark.locator('addon-mod-workshop-assessment').first()).toContainText('Grade (of 80): 64');

    const name = 'How deep is the harbour?';
    const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
    const { courses } = (await site.control.act('teacher', 'mod_assign_get_assignments')) as AssignmentsAnswer;
    // The teacher grades directly at the site, while the user id is the student's, who is the one
    // logged in to the app. The stamp travels as plug-in data beside the grade of 15 and has to
    // appear on the student's page.
    await site.control.act('teacher', 'mod_assign_save_grade', {
        assignmentid: courses.flatMap(({ assignments }) => assignments).find((entry) => entry.name === name)!.id,
        userid,
        grade: 15,
        attemptnumber: -1,
        addattempt: 0,
        workflowstate: '',
        applytoall: 0,
        plugindata: { stamp: 'Well sounded' },
    });
    const assignment = await openActivity(app, site, name);
    await expect(assignment).toContainText(/Stamp of the harbour\s*Well sounded/);
    // Two rounds over the same form: 12 is added first, then replaced by 14. The button's name
    // differs because work exists by the second round, so the order cannot be swapped.
    for (const [button, depth] of [
        ['Add your work', '12'],
        ['Edit your work', '14'],
    ]) {
        await assignment.getByRole('button', { name: button }).click();
        const edit = app.locator('page-addon-mod-assign-edit');
        await edit.getByLabel('Depth in metres').fill(depth);
        await edit.getByRole('button', { name: 'Save', exact: true }).click();
        await expect(assignment).toContainText(new RegExp(`Depth in metres\\s*${depth}`));
    }

    // Nothing of them stays behind in the app.
    await leaveAccount(app);
    // Styles of plug-ins sit in the document itself, where a change of page does not remove them,
    // so leaving the account has to take them out.
    await expect(app.locator('style[id^="siteplugin-"]')).toHaveCount(0);
});
