// A teacher with a small laptop: a low window, a mouse and a keyboard.
import { courseButton, expect, logInAs, openActivity, openTab, screen, test } from './support.ts';

test.use({ viewport: { width: 1366, height: 657 }, isMobile: false, hasTouch: false });

test('a teacher grades one student after the other, and sees the foot of each screen', async ({ app, site, context }) => {
    await logInAs(app, site, 'teacher');
    await expect(courseButton(app)).toBeVisible();
    await context.setOffline(true);
    await expect(app.getByText('You are offline')).toBeInViewport({ ratio: 1 });
    await context.setOffline(false);

    // Icons say what they do as the mouse rests on them.
    await openTab(app, 'Calendar');
    const next = app.getByRole('button', { name: 'Next month' });
    await next.hover();
    await expect(next).toHaveAttribute('title', 'Next month');

    const page = await openActivity(app, site, 'Sketches of a stone');
    await page.getByRole('button', { name: 'Needs grading' }).click();
    const students = screen(app, 'addon-mod-assign-submission-list').locator('ion-item');
    const first = (await students.first().locator('h3').innerText()).trim();
    await students.first().click();
    const review = app.locator('page-addon-mod-assign-submission-review');
    await expect(review).toContainText(first);

    // The work can be read on while the comment is written.
    const comment = review.locator('addon-mod-assign-feedback-comments').getByRole('button', { name: /Add|Edit/ });
    await comment.click();
    const form = app.locator('page-addon-mod-assign-edit-feedback-modal');
    await form.locator('[contenteditable=true]').fill('Mind the scale.');
    const work = review.locator('.addon-mod-assign-work');
    await work.hover({ position: { x: 20, y: 20 } });
    await form.getByRole('button', { name: 'Done', exact: true }).click();
    await expect(form).toHaveCount(0);

    // Return gives the grade, so nobody is asked whether to lose it.
    await review.getByLabel('Grade, from 0 to 20').fill('15');
    await app.keyboard.press('Enter');
    await expect(students.filter({ hasText: first })).toHaveCount(0);
    await students.first().click();
    await expect(review).not.toContainText(first);
    expect(site.control.calls()).toContain('mod_assign_submit_grading_form');

    // A comment stands beside its work, and beside nothing else.
    await comment.click();
    await expect(form).toBeVisible();
    await openTab(app, 'Messages');
    await expect(form).toHaveCount(0);
});
