/*
 * Checks what the app shows of grades, completion, blog entries and badges, for learners and for
 * teachers. Tests log in, then open addresses of the site through launch or walk through the tabs.
 * Grades are given with site.control.act, which calls the site as another user, so the app is not
 * told and has to read again by itself. The calls that the site has counted show whether it reads
 * too often. The last two tests look at a wide window and at paper.
 */
import { dialog, expect, expectNames, goOffline, launch, logInAs, openTab, screen, test } from './support.ts';

const SHORE = 'Life on the shore';

test('learners see how they are doing, with and without a network', async ({ app, site }) => {
    const open = (path: string) => launch(app, site.url + path);
    // Runs in the browser. An image that failed to load counts as complete too, but has a natural
    // width of 0, so both halves are needed.
    const isLoaded = (picture: HTMLImageElement) => picture.complete && picture.naturalWidth > 0;
    await logInAs(app, site);

    // Walks from the tab to one grade and its feedback. It is called twice, first with a network
    // and then after a restart without one, so the second call also proves that the grade and the
    // picture in the feedback were kept on the device.
    const openFeedback = async () => {
        await openTab(app, 'Grades');
        await screen(app, 'grades-courses').getByText(SHORE).click();
        await screen(app, 'grades-course').getByText('Field notes').click();
        const item = screen(app, 'grades-grade');
        await expect(item).toContainText('17.00');
        const picture = item.getByAltText('A beach from the side');
        await expect.poll(() => picture.evaluate(isLoaded)).toBe(true);
    };
    await openFeedback();
    // What the name of an item holds is text.
    await screen(app, 'grades-grade').getByRole('button', { name: 'Back' }).click();
    // The tags are part of the expected text. Were the name treated as markup, the text would read
    // 'Width of the beach' and this would fail.
    await expect(screen(app, 'grades-course')).toContainText('Width of the <b>beach</b>');
    await expectNames(app);

    // A link to the own grades in a course leads to its tab.
    await open('/grade/report/user/index.php?id=2');
    const course = screen(app, 'course-section');
    await expect(course.getByRole('tab', { name: 'Grades' })).toHaveAttribute('aria-selected', 'true');
    await course.getByRole('tab', { name: 'Completion' }).click();
    await course.getByRole('button', { name: 'Mark as complete' }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(course.getByRole('button', { name: 'Mark as complete' })).toBeHidden();
    // The learner's own mark does not finish the course: the button goes, but the report still
    // says that it is in progress.
    await expect(course.locator('addon-course-completion-report')).toContainText('In progress');

    await course.getByRole('tab', { name: 'Blog' }).click();
    const entry = course.getByRole('article');
    await expect(entry).toContainText('storm-log.txt');
    await entry.getByRole('button', { name: 'Comments: 2' }).click();
    await expect(screen(app, 'comments-viewer')).toContainText('Can we go there with the class?');

    const badges = app.locator('page-addon-badges-user-badges');
    await open('/badges/mybadges.php');
    await expect(badges.locator('ion-item', { hasText: 'First aid near water' })).toContainText('Expired');
    // An address with a hash that belongs to none of the learner's badges still opens the page of
    // a badge, which then says so.
    await open('/badges/badge.php?hash=unknown');
    await expect(app.locator('page-addon-badges-issued-badge')).toContainText('not among yours');

    await goOffline(app);
    // The reload empties the memory of the app. Whatever appears from here on comes from what the
    // device has kept.
    await app.reload();
    await openFeedback();
    await open('/badges/mybadges.php');
    // With a network only the list was opened, not this badge. Its details have to be there
    // without having been looked at one by one.
    await badges.getByText('First week at Tidewater').click();
    await expect(app.locator('page-addon-badges-issued-badge')).toContainText('Found the way around');
});

test('a new grade stands in the list of grades as soon as people come to it', async ({ app, site }) => {
    const name = 'Sketches of a stone';
    const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
    const { courses } = (await site.control.act('student', 'mod_assign_get_assignments')) as {
        courses: { assignments: { id: number; name: string }[] }[];
    };
    // Assignments come grouped by course, so they are put into one list first. The name has to
    // exist on the demo site; otherwise reading the id throws here.
    const assignmentid = courses.flatMap(({ assignments }) => assignments).find((assign) => assign.name === name)!.id;
    const details = { attemptnumber: -1, addattempt: 0, workflowstate: '', applytoall: 0, plugindata: {} };
    // Only the grade differs from call to call. The promise is returned, and has to be awaited
    // before the app is led back to the list, or it could read the old grade.
    const giveGrade = (grade: number) =>
        site.control.act('teacher', 'mod_assign_save_grade', { assignmentid, userid, grade, ...details });
    // Counts how often the table of grades was asked for since the site began to record. The
    // number at the end depends on each step between, so an added step may change it.
    const countReadings = () => site.control.calls().filter((call) => call === 'gradereport_user_get_grades_table').length;

    await logInAs(app, site);
    await launch(app, `${site.url}/grade/report/user/index.php?id=2`);
    const course = screen(app, 'course-section');
    const row = course.getByRole('row', { name });
    await expect(row).toContainText('-');
    await giveGrade(11);
    // Going to another tab and back counts as coming to the grades anew: the dash seen before has
    // to give way to 11.00.
    await course.getByRole('tab', { name: 'Course' }).click();
    await course.getByRole('tab', { name: 'Grades' }).click();
    await expect(row).toContainText('11.00');

    // A look at one of them is none at something else.
    await row.click();
    await expect(screen(app, 'grades-grade')).toContainText('11.00');
    await screen(app, 'grades-grade').getByRole('button', { name: 'Back' }).click();
    await giveGrade(12);
    // The same grades by another way: the list under the Grades tab has to read again, and may not
    // settle for what the course page had read at 11.00.
    await openTab(app, 'Grades');
    await screen(app, 'grades-courses').getByText(SHORE).click();
    await expect(screen(app, 'grades-course').getByRole('row', { name })).toContainText('12.00');
    await screen(app, 'grades-course').getByRole('row', { name }).click();
    const grade = screen(app, 'grades-grade');
    await expect(grade).toContainText('12.00');

    // What its activity says by now stands in both, too.
    await giveGrade(13);
    await grade.getByText('Open the activity').click();
    const activity = screen(app, 'course-module-index');
    await expect(activity).toContainText('13');
    await activity.getByRole('button', { name: 'Back', exact: true }).click();
    // The page of the grade lay below the activity all the while. It has to change from 12.00 to
    // 13.00 when people return to it, without being opened again.
    await expect(grade).toContainText('13.00');
    await grade.getByRole('button', { name: 'Back' }).click();
    // The same row can also stand in a list on a screen in the background, so only the visible one
    // is asked.
    await expect(app.getByRole('row', { name }).filter({ visible: true })).toContainText('13.00');
    // One reading for each state that was shown: the dash, 11.00, 12.00 and 13.00. Opening a
    // single grade, or going back from it to the list, must not add another.
    expect(countReadings()).toBe(4);
});

test('teachers see how a learner is doing, beside each other on a wide screen', async ({ app, site }) => {
    await app.setViewportSize({ width: 1280, height: 800 });
    await logInAs(app, site, 'teacher');
    const open = (path: string) => launch(app, site.url + path);
    await open('/user/view.php?id=2&course=2');
    const profile = app.locator('page-core-user-profile');
    await profile.getByText('Course completion').click();
    await expect(app.locator('addon-course-completion-report')).toContainText('Amara Okafor');
    // Marking a course as complete is up to the learner, so a teacher who looks at the same report
    // gets no button for it.
    await expect(app.getByRole('button', { name: 'Mark as complete' })).toBeHidden();
    await app.locator('page-addon-course-completion-report').getByRole('button', { name: 'Back' }).click();

    await profile.getByText('Grades', { exact: true }).click();
    const table = screen(app, 'grades-course').getByRole('table');
    await expect(table.getByRole('row', { name: /Talk at the harbour/ }).getByRole('img', { name: 'Hidden' })).toBeVisible();
    await table.getByRole('row', { name: /Field notes/ }).click();
    // On the wide screen a tap on a row leads to a view with the list and the grade side by side.
    // The next row is therefore tapped inside that view, and the list has to be still there
    // afterwards.
    const split = screen(app, 'grades-course-split');
    const item = split.locator('page-core-grades-grade');
    await expect(item.getByText('A careful drawing.')).toBeVisible();
    await split.getByRole('row', { name: /Do you know the tides/ }).click();
    await expect(item.getByText('Only the neap tide went wrong.')).toBeVisible();
    await expect(split.getByRole('row', { name: /Do you know the tides/ })).toBeVisible();
});

// Playwright can print to PDF in Chromium only, hence the tag.
test('the grades that fill a large window fit on paper', { tag: '@chromium' }, async ({ app, site }) => {
    await app.setViewportSize({ width: 1280, height: 800 });
    await logInAs(app, site);
    await launch(app, `${site.url}/grade/report/user/index.php?id=2`);
    await expect(screen(app, 'course-section').getByRole('columnheader', { name: 'Letter grade' })).toBeVisible();
    // Latin-1 turns each byte into one character, so the file can be searched as text. In the
    // pattern below, \b leaves out /Type /Pages, the node that holds the pages together, and so
    // only real pages are counted: three at most.
    const paper = (await app.pdf({ format: 'A4' })).toString('latin1');
    // A column that is too narrow has a letter to a line.
    expect(paper.match(/\/Type\s*\/Page\b/g)!.length).toBeLessThan(4);
});
