// A teacher with a small laptop: a low window, a mouse and a keyboard.
import type { Page } from '@playwright/test';

import { courseButton, expect, logInAs, openActivity, openTab, screen, test } from './support.ts';

/** The student's work that is seen. While the next one is on its way, both are there. */
const findReview = (app: Page) => app.locator('page-addon-mod-assign-submission-review:not(.ion-page-invisible)');

test.use({ viewport: { width: 1366, height: 657 }, isMobile: false, hasTouch: false });

test('a second search shows what it has found, and not the first one', async ({ app, site }) => {
    await logInAs(app, site, 'teacher');
    await openTab(app, 'Messages');
    await app.getByRole('button', { name: 'Search messages' }).click();
    const search = screen(app, 'addon-messages-search');
    const earlier = search.locator('.core-search-history');
    for (const name of ['Tariq', 'Leilani']) {
        await search.getByRole('searchbox').fill(name);
        await search.getByRole('searchbox').press('Enter');
        // The first one opens beside the list, and the focus comes back from there.
        await expect(screen(app, 'addon-messages-discussion').locator('ion-title').last()).toContainText(name);
        await expect(search.locator(':focus')).toHaveCount(1);
        await expect(earlier).toBeHidden();
    }
    await search.getByRole('searchbox').click();
    await expect(earlier).toContainText('tariq');
});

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
    const name = students.first().locator('h3');
    await expect(name).toHaveText(/\S/);
    const first = (await name.textContent())!.trim();
    await students.first().click();
    const review = findReview(app);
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

    // A comment that is still being written goes with the grade.
    await comment.click();
    await expect(form.locator('[contenteditable=true]')).toBeFocused();
    await form.locator('[contenteditable=true]').fill('Well drawn.');
    await review.getByLabel('Grade, from 0 to 20').fill('16');
    await app.keyboard.press('Enter');
    await expect(form).toHaveCount(0);
    const findGiven = () =>
        site.control.requests().filter(({ functions }) => functions.includes('mod_assign_submit_grading_form'));
    await expect.poll(() => JSON.stringify(findGiven().at(-1)?.params)).toContain('Well%20drawn.');
    // All of it is drawn anew then.
    await expect(review).toContainText('Grade in the gradebook: 16.00');

    // A comment stands beside its work, and beside nothing else.
    await comment.click();
    await expect(form).toBeVisible();
    await openTab(app, 'Messages');
    await expect(form).toHaveCount(0);
});

test('a teacher reads an essay while commenting on it, returns it, and finds both again beside the next attempt', async ({
    app,
    site,
}) => {
    const name = 'Sketches of a stone';
    const { courses } = (await site.control.act('student', 'mod_assign_get_assignments')) as {
        courses: { assignments: { id: number; name: string }[] }[];
    };
    const { id } = courses.flatMap(({ assignments }) => assignments).find((assign) => assign.name === name)!;
    const handIn = (attempt: string) => {
        const text = `<p>${attempt} <a href="https://example.com">drawing</a></p>${'<p>It is a stone.</p>'.repeat(30)}<p>${attempt} end</p>`;
        const plugindata = { onlinetext_editor: { text, format: 1, itemid: 0 } };

        return site.control.act('student', 'mod_assign_save_submission', { assignmentid: id, plugindata });
    };
    await handIn('First');
    const { fullname } = (await site.control.act('student', 'core_webservice_get_site_info')) as { fullname: string };
    const intro = `<p><a href="${site.control.findAddress(name)}">The sketches</a> come first.</p>${'<p>Count.</p>'.repeat(30)}`;
    site.control.changeModule(site.control.findModule('Your square metre'), { intro });

    // What a long description leads to, also leads back.
    await logInAs(app, site, 'teacher');
    const described = await openActivity(app, site, 'Your square metre');
    await described.locator('.core-show-more').first().click();
    const modal = app.locator('ion-modal');
    await modal.getByRole('link', { name: 'The sketches' }).click();
    await modal.getByRole('button', { name: 'Participants' }).click();
    const list = modal.locator('page-addon-mod-assign-submission-list');
    await list.locator('ion-item', { hasText: fullname }).click();
    await expect(list.getByText('First end')).toBeAttached();
    await list.getByRole('button', { name: 'Back' }).click();
    await modal.locator('page-core-course-module-index').getByRole('button', { name: 'Back' }).click();
    await expect(modal.getByText('come first.')).toBeVisible();
    await app.keyboard.press('Escape');
    await expect(modal).toHaveCount(0);

    const page = await openActivity(app, site, name);
    await page.getByRole('button', { name: 'Participants' }).click();
    const student = screen(app, 'addon-mod-assign-submission-list').locator('ion-item', { hasText: fullname });
    await student.click();
    const review = findReview(app);
    await review.getByRole('button', { name: 'Add', exact: true }).click();
    const form = app.locator('page-addon-mod-assign-edit-feedback-modal');
    const comment = form.locator('[contenteditable=true]');
    await comment.pressSequentially('Please add');
    await review.getByText('First end').click();
    await review.getByRole('link', { name: 'drawing' }).focus();
    await expect(review.getByRole('link', { name: 'drawing' })).toBeFocused();
    await comment.click();
    await app.keyboard.type(' two quotes');
    // The comment goes with what is given while it slides away.
    await form.getByRole('button', { name: 'Done', exact: true }).click();
    await review.getByLabel('Allow another attempt').check();
    await review.getByRole('button', { name: 'Done', exact: true }).click();
    await expect(app.getByText('The student can hand in again.')).toBeVisible();
    const earlier = review.locator('.addon-mod-assign-feedback');
    await expect(earlier).toContainText('Please add two quotes');

    await handIn('Second');
    await review.getByRole('button', { name: 'Refresh' }).click();
    await expect(review.getByText('Second end')).toBeVisible();
    await expect(earlier).toContainText('Please add two quotes');
    await review.getByText('Work of attempt 1').click();
    await expect(review.getByText('First end')).toBeVisible();

    // Where a rubric is filled in on the site, its grade is there as soon as the teacher is back.
    site.control.changeModule(site.control.findModule(name), { settings: { rubric: true } });
    await review.getByRole('button', { name: 'Refresh' }).click();
    const opening = app.waitForEvent('popup');
    await review.getByRole('button', { name: 'Open in a browser' }).click();
    const grader = await opening;
    await grader.waitForURL(/mod\/assign/);
    const feedback = review.locator('addon-mod-assign-grading addon-mod-assign-feedback-plugin').first();
    await feedback.evaluate((element) => element.setAttribute('data-drawn', 'before'));
    const jsonformdata = JSON.stringify('grade=15&addattempt=0&workflowstate=&applytoall=0');
    const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
    await site.control.act('teacher', 'mod_assign_submit_grading_form', { assignmentid: id, userid, jsonformdata });
    await grader.close();
    await app.evaluate(() => window.dispatchEvent(new Event('focus')));
    await expect(review.locator('dl')).toContainText('Graded');
    await expect(student).toContainText('Graded');
    // What the site tells again as it was may be playing.
    await expect(feedback).toHaveAttribute('data-drawn', 'before');
});
