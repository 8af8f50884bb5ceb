/*
 * Walks from the list of plans to a single competency as a learner, once online and once after a
 * reload without a network, and opens a learner's competencies in a course as a teacher. The walk
 * online comes first, so that what it showed can be looked for again offline.
 */
import { dialog, expect, expectNames, goOffline, launch, logInAs, openTab, test } from './support.ts';

test('a learner sees plans, competencies and what speaks for them, without a network too', async ({ app, site }) => {
    await logInAs(app, site);
    await openTab(app, 'My plans');
    // Starts at the list of plans and ends at the competency, so the app has to be brought back to
    // the list before it can run again.
    const look = async () => {
        await app.locator('page-addon-competency-planlist').getByText('Out on the shore').click();
        const plan = app.locator('page-addon-competency-plan');
        await expect(plan.getByText('1 of 3 reached')).toBeVisible();
        await plan.getByText('Tells when the tide turns').click();
        const competency = app.locator('page-addon-competency-competency');
        await expect(competency.getByText('Rated in the course "Life on the shore".')).toBeVisible();
        await expect(competency.getByText('You had us all off the sandbank in time.')).toBeVisible();
        await competency.getByText('What this is about').click();
        await expect(app.getByRole('button', { name: 'Reading the sea' })).toBeVisible();
        await expectNames(app);
    };
    await look();
    await app.getByRole('button', { name: 'Reading the sea' }).click();
    await expect(app.getByText('The sea tells what it is about to do.')).toBeVisible();

    await goOffline(app);
    // Offline first, then the reload: nothing that the app held in memory can help, and nothing
    // new can come.
    await app.reload();
    await openTab(app, 'My plans');
    await look();
    await expect(dialog(app)).toBeHidden();
});

test("a teacher sees a learner's competencies in the course", async ({ app, site }) => {
    const open = (path: string) => launch(app, site.url + path);
    await logInAs(app, site, 'teacher');
    await open('/user/view.php?id=2&course=2');
    await app.locator('page-core-user-profile').getByText('Competencies').click();
    const course = app.locator('page-addon-competency-coursecompetencies');
    await expect(course.getByText('Amara Okafor')).toBeVisible();
    await course.getByText('Names twenty living things').click();
    await expect(app.locator('page-addon-competency-competency').getByText('Eleven so far.')).toBeVisible();
    const asked = () => site.control.calls();
    // The view may be reported after the page has shown, so the calls are read again until it is
    // there.
    await expect.poll(asked).toContain('core_competency_user_competency_viewed_in_course');
});
