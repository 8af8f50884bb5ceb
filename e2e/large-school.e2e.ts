// What the site of a large school is asked. At eight in the morning, hundreds open the app in the same minute.
import type { RunningDemoSite } from '../demo-site/server.ts';
import { expect, followLink, logInAs, openActivity, screen, test } from './support.ts';

const OWN_COURSES = 'core_enrol_get_users_courses';

/** The functions that were called since the last look. */
function takeCalls({ control }: RunningDemoSite): string[] {
    const calls = control.calls();
    control.forgetRequests();

    return calls;
}

test('somebody in 400 courses leaves the site alone while nothing happens, and asks for one course at a time', async ({
    page,
    site,
}) => {
    site.control.setDashboard(['starredcourses', 'myoverview']);
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site, 'collector');
    const countViews = () => site.control.calls().filter((name) => name === 'core_course_view_course').length;
    await expect.poll(countViews).toBeGreaterThan(0);
    await expect(page.locator('addon-block-starredcourses')).toBeVisible();

    // The app says from time to time that somebody is there. By the second time, all that the first has set off has been asked.
    takeCalls(site);
    for (const views of [1, 2, 3]) {
        await expect(async () => {
            await page.clock.fastForward(5 * 60_000);
            await expect.poll(countViews, { timeout: 5000 }).toBeGreaterThanOrEqual(views);
        }).toPass();
    }
    expect(takeCalls(site)).not.toContain(OWN_COURSES);

    const course = screen(page, 'course-section');
    await followLink(page, `${site.url}/course/view.php?id=1400`, course);
    await expect(course.getByRole('button', { name: 'Activity 1 Page' })).toBeVisible();
    await expect.poll(() => site.control.calls()).toContain('core_course_get_courses_by_field');
    const asked = site.control
        .requests()
        .flatMap(({ functions, params }) => functions.map((name, index) => [name, params[index]]));
    expect(asked.filter(([name]) => name === 'core_course_get_courses_by_field')).toEqual([
        [expect.anything(), { field: 'id', value: '1400' }],
    ]);
});

test('a teacher grades one of 500 students after the other, and asks for no more than the work of each', async ({
    app,
    site,
}) => {
    const ofAll = /^mod_assign_(get_submissions|get_grades|list_participants)$/;
    await logInAs(app, site, 'teacher');
    const page = await openActivity(app, site, 'What the sea took');
    const needsGrading = page.getByRole('button', { name: 'Needs grading' });
    await expect(needsGrading).toBeVisible();
    expect(takeCalls(site).filter((name) => ofAll.test(name))).toEqual([]);

    await needsGrading.click();
    const students = screen(app, 'addon-mod-assign-submission-list').locator('ion-item');
    await expect(students.first()).toBeVisible();
    expect(takeCalls(site).filter((name) => ofAll.test(name))).toHaveLength(3);
    for (const points of ['15', '16', '17']) {
        const name = (await students.first().locator('h3').innerText()).trim();
        await students.first().click();
        const review = screen(app, 'addon-mod-assign-submission-review');
        await expect(review).toContainText(name);
        await review.getByRole('tab', { name: 'Grade', exact: true }).click();
        await review.getByLabel('Grade, from 0 to 20').fill(points);
        await review.getByRole('button', { name: 'Done', exact: true }).click();
        await expect(students.getByText(name, { exact: true })).toHaveCount(0);
    }
    const calls = takeCalls(site);
    expect(calls.filter((name) => name === 'mod_assign_submit_grading_form')).toHaveLength(3);
    expect(calls.filter((name) => ofAll.test(name))).toEqual([]);
});
