/*
 * Plays a user's way through a course in the running app, while the tests read and change the demo
 * site behind it through site.control. That allows a result to be checked on both sides, on the
 * page and on the site. Activities are found by their visible names, so the names here have to
 * match the demo content.
 */
import { courseButton, expect, goOffline, logInAs, screen, test } from './support.ts';

test('an activity marked without a network is marked on the site later, or the user learns why not', async ({
    app,
    site,
    context,
}) => {
    const names = ['Who lives where', 'Field sheets'];
    const [taken, refused] = names.map((name) => site.control.findModule(name));
    site.control.setCompletion('student', taken, 0);
    site.control.setCompletion('student', refused, 0);
    await logInAs(app, site);
    await courseButton(app).click();
    const course = screen(app, 'course-section');
    const markOf = (name: string, state = 'Not done') => course.getByRole('button', { name: `${state}: ${name}` });
    await expect(markOf(names[0])).toBeVisible();

    await goOffline(app);
    for (const name of names) {
        await markOf(name).click();
        await expect(markOf(name, 'Done')).toBeVisible();
    }
    // A mark shows before it is stored, and would go straight to the site if the network came back meanwhile.
    await expect(course.locator('button[aria-busy=true]')).toHaveCount(0);
    // Only the second activity changes, and only once the app is offline, so the app has let the
    // user mark it under the old setting. One mark is then accepted and the other refused.
    site.control.changeModule(refused, { completion: 2 });
    // Still 0: the tap has not reached the site. Without this check, the 1 expected below could
    // have been stored before the network came back.
    expect(site.control.completion('student', taken)).toBe(0);

    await context.setOffline(false);
    await expect.poll(() => site.control.completion('student', taken)).toBe(1);
    await expect(app.getByRole('alertdialog')).toContainText('cannot be marked by hand');
    await app.getByRole('button', { name: 'OK', exact: true }).click();
    // It stays until the user has dismissed it.
    await expect(course.locator('core-refused-work')).toContainText('cannot be marked by hand');
});

test('a tap on any text of a row opens what the row is about', async ({ app, site }) => {
    await logInAs(app, site);
    const activity = screen(app, 'course-module-index').locator('ion-title');
    const due = app.locator('addon-block-timeline li', { hasText: 'Your square metre is due' });
    await due.getByText('Life on the shore').click({ force: true });
    await expect(activity).toContainText('Your square metre');

    await screen(app, 'course-module-index').getByRole('button', { name: 'Back' }).click();
    await courseButton(app).click();
    const row = app.locator(`#core-course-module-${site.control.findModule('Your square metre')}`);
    // Until the page has come in, it takes no taps.
    await row.getByRole('button', { name: 'Your square metre Assignment' }).click({ trial: true });
    // A forced click skips the checks whether the element can take it, so the trial click above
    // has to do the waiting.
    await row.locator('.core-module-description').click({ force: true });
    await expect(activity).toContainText('Your square metre');
});

test('a tap on a course shows its sections and what is in them', async ({ app, site }) => {
    await logInAs(app, site);
    await courseButton(app, 'Finding the way: a history of navigation').click();

    const course = screen(app, 'course-section');
    // The name may end in " Page" or not, but nothing else may follow.
    await expect(course.getByRole('button', { name: /^Star paths of the Pacific( Page)?$/ })).toBeVisible();
});
