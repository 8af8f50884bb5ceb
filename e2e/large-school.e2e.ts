// What the site of a large school is asked. At eight in the morning, hundreds open the app in the same minute.
import type { RunningDemoSite } from '../demo-site/server.ts';
import { expect, followLink, logInAs, openActivity, screen, test } from './support.ts';

/**
 * The first test looks for this name in the record after the start: with 400 courses, the whole
 * list must not be fetched again just because time passes.
 */
const OWN_COURSES = 'core_enrol_get_users_courses';

/** The functions that were called since the last look. */
function takeCalls({ control }: RunningDemoSite): string[] {
    // The names are read before the record is emptied, so each look covers only what came since
    // the one before. Calls that nobody has taken yet are counted in the next step.
    const calls = control.calls();
    control.forgetRequests();

    return calls;
}

/**
 * Waits until the last call of a step has come, and counts what was asked since the step before. The limit leaves room for a change, but
 * not for a call for each of many things.
 */
async function expectFewCalls(site: RunningDemoSite, last: string, limit = 15): Promise<void> {
    // The wait ends as soon as the name is in the record, so it has to be a call that this step
    // makes itself. One left over from before would end the wait at once, and calls that come
    // after it fall into the next step's count.
    await expect.poll(() => site.control.calls()).toContain(last);
    const calls = takeCalls(site);
    // With the usual limit, 15 calls pass and 16 fail. The names go into the message, so that a
    // failure shows which calls there were.
    expect(calls.length, calls.join('\n')).toBeLessThanOrEqual(limit);
}

test('somebody in 400 courses leaves the site alone while nothing happens, and asks for one course at a time', async ({
    page,
    site,
}) => {
    site.control.setDashboard(['starredcourses', 'myoverview']);
    // The clock has to be replaced before the page loads, or the app would start its timers on the
    // real one and the jumps below would not move them.
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site, 'collector');
    // This counts within the current record, so it falls back to 0 whenever takeCalls empties that
    // record.
    const countViews = () => site.control.calls().filter((name) => name === 'core_course_view_course').length;
    await expect.poll(countViews).toBeGreaterThan(0);
    await expect(page.locator('addon-block-starredcourses')).toBeVisible();

    // The app says from time to time that somebody is there. By the second time, all that the first has set off has been asked.
    takeCalls(site);
    // The record is not emptied between the rounds, so the views add up: at least 1 after the
    // first round, 2 after the second, 3 after the third.
    for (const views of [1, 2, 3]) {
        // Each try jumps 300,000 ms ahead and gives the call five real seconds to arrive. If none
        // comes, the block runs again and jumps once more, so a round may take more than five
        // minutes of the page's time.
        await expect(async () => {
            await page.clock.fastForward(5 * 60_000);
            await expect.poll(countViews, { timeout: 5000 }).toBeGreaterThanOrEqual(views);
        }).toPass();
    }
    // One look covers all three rounds, and also empties the record before the course is opened.
    expect(takeCalls(site)).not.toContain(OWN_COURSES);

    const course = screen(page, 'course-section');
    await followLink(page, `${site.url}/course/view.php?id=1400`, course);
    await expect(course.getByRole('button', { name: 'Activity 1 Page' })).toBeVisible();
    await expect.poll(() => site.control.calls()).toContain('core_course_get_courses_by_field');
    // One request can carry several functions, with the parameters of each at the same index.
    // Functions [a, b] with parameters [p, q] become the pairs [a, p] and [b, q].
    const asked = site.control
        .requests()
        .flatMap(({ functions, params }) => functions.map((name, index) => [name, params[index]]));
    // The list must hold exactly this one pair, so a second call fails as well as a single call
    // that asks for other courses too.
    expect(asked.filter(([name]) => name === 'core_course_get_courses_by_field')).toEqual([
        [expect.anything(), { field: 'id', value: '1400' }],
    ]);
});

test('a teacher grades one of 500 students after the other, and asks for no more than the work of each', async ({
    app,
    site,
}) => {
    // These three answer for all students at once. The pattern is tied to both ends, so
    // mod_assign_get_submission_status, which asks about one person, does not match.
    const ofAll = /^mod_assign_(get_submissions|get_grades|list_participants)$/;
    await logInAs(app, site, 'teacher');
    const page = await openActivity(app, site, 'What the sea took');
    const needsGrading = page.getByRole('button', { name: 'Needs grading' });
    await expect(needsGrading).toBeVisible();
    expect(takeCalls(site).filter((name) => ofAll.test(name))).toEqual([]);

    await needsGrading.click();
    const students = screen(app, 'addon-mod-assign-submission-list').locator('ion-item');
    await expect(students.first()).toBeVisible();
    // Three calls in total, repeats included, are the price of opening the list. The look also
    // empties the record, so the grading below is counted from nothing.
    expect(takeCalls(site).filter((name) => ofAll.test(name))).toHaveLength(3);
    // Whoever is graded drops out of the list, so the first row is another student in each round.
    // The points stay within the 0 to 20 that the field names.
    for (const points of ['15', '16', '17']) {
        const name = (await students.first().locator('h3').textContent())!.trim();
        await students.first().click();
        const review = screen(app, 'addon-mod-assign-submission-review');
        await expect(review).toContainText(name);
        await review.getByRole('tab', { name: 'Grade', exact: true }).click();
        await review.getByLabel('Grade, from 0 to 20').fill(points);
        await review.getByRole('button', { name: 'Done', exact: true }).click();
        // Without this wait, the next round could still read the name of the student who was just
        // graded.
        await expect(students.getByText(name, { exact: true })).toHaveCount(0);
    }
    const calls = takeCalls(site);
    expect(calls.filter((name) => name === 'mod_assign_submit_grading_form')).toHaveLength(3);
    expect(calls.filter((name) => ofAll.test(name))).toEqual([]);
});

test('a learner in 400 courses starts the app, and walks through a course of 500 people', async ({ app, site }) => {
    // The number of the course is looked up through the activity, with the teacher's rights, so
    // that the learner can be enrolled in the course that holds it.
    const cmid = site.control.findModule('What the sea took');
    const { cm } = (await site.control.act('teacher', 'core_course_get_course_module', { cmid })) as { cm: { course: number } };
    site.control.setMember('collector', cm.course, 'student');
    // What the tabs of the menu count comes last.
    const lastOfStart = 'core_message_get_received_contact_requests_count';
    await logInAs(app, site, 'collector');
    await expectFewCalls(site, lastOfStart, 30);
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    // The record was emptied after the login, so this second start is measured by itself, against
    // the same limit of 30.
    await expectFewCalls(site, lastOfStart, 30);

    const course = screen(app, 'course-section');
    await followLink(app, `${site.url}/course/view.php?id=${cm.course}`, course);
    await expectFewCalls(site, 'core_course_view_course');

    await course.getByRole('button', { name: 'What are you writing about? Forum' }).click();
    const activity = screen(app, 'course-module-index');
    const question = activity.getByText('Question 2: what is this?');
    // The count is taken before the question is opened, so that the forum and the discussion each
    // have their own 15.
    await expectFewCalls(site, 'mod_forum_view_forum');
    await question.click();
    const discussion = screen(app, 'addon-mod-forum-discussion');
    await expect(discussion.getByText(/^Answer 1:/)).toBeVisible();
    await expectFewCalls(site, 'mod_forum_get_discussion_posts');

    await app.goBack();
    // The first step back must be finished before the second begins, for the forum button is on
    // the course page, two steps back.
    await expect(discussion).toHaveCount(0);
    await app.goBack();
    await course.getByRole('button', { name: 'What the sea took Assignment' }).click();
    await expectFewCalls(site, 'mod_assign_view_submission_status');

    await app.goBack();
    await course.getByRole('tab', { name: 'People' }).click();
    await expect(course.getByText(/Writer \d/).first()).toBeVisible();
    await expectFewCalls(site, 'core_user_view_user_list');
});

test('a glossary is opened and downloaded, and a quiz begun, with few calls', async ({ app, site }) => {
    await logInAs(app, site);
    await expectFewCalls(site, 'core_calendar_get_calendar_events', 30);
    // It has 3,000 words.
    await openActivity(app, site, 'Every word of the sea');
    await expectFewCalls(site, 'mod_glossary_view_glossary', 30);

    const glossary = await openActivity(app, site, 'A glossary');
    await expectFewCalls(site, 'mod_glossary_view_glossary');
    await glossary.locator('core-context-menu').getByRole('button').click();
    await app.locator('ion-popover').getByText('Download', { exact: true }).click();
    // The menu closes when it is done.
    await expect(app.locator('ion-popover')).toHaveCount(0);
    // Comments take a call for each word, but travel together.
    const withComments = site.control.requests().filter(({ functions }) => functions.includes('core_comment_get_comments'));
    // This counts requests, not the functions inside them: one request with twenty comment calls
    // counts once. It has to come before the next line, which empties the record.
    expect(withComments.length).toBeLessThanOrEqual(3);
    await expectFewCalls(site, 'core_comment_get_comments', 22);

    const quiz = await openActivity(app, site, 'Do you know the tides?');
    await expectFewCalls(site, 'mod_quiz_view_quiz', 30);
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    // The attempt is on the screen's way only when this call has come; a count taken earlier would
    // miss part of the start.
    await expect.poll(() => site.control.calls()).toContain('mod_quiz_view_attempt');
    // The course below may tell meanwhile how far the learner is.
    expect(takeCalls(site).filter((name) => name.startsWith('mod_quiz_')).length).toBeLessThanOrEqual(7);
});
