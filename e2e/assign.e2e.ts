import type { Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { addFile, dialog, expect, goOffline, logInAs, openActivity, test } from './support.ts';

const LETTER = 'A letter to the harbour master';

const editor = (app: Page) => app.locator('page-addon-mod-assign-edit');

async function write(app: Page, text: string): Promise<void> {
    await editor(app).locator('[contenteditable=true]').click();
    await app.keyboard.press('ControlOrMeta+a');
    await app.keyboard.type(text);
}

async function save(app: Page): Promise<void> {
    await editor(app).getByRole('button', { name: 'Save', exact: true }).click();
    // Files are sent only after a question.
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(editor(app)).toHaveCount(0);
}

/** What the site has of the student. */
async function getOnSite(site: RunningDemoSite, name: string) {
    const answer = (await site.control.act('student', 'mod_assign_get_assignments')) as {
        courses: { assignments: { id: number; name: string }[] }[];
    };
    const { id } = answer.courses.flatMap(({ assignments }) => assignments).find((assign) => assign.name === name)!;
    const { lastattempt } = (await site.control.act('student', 'mod_assign_get_submission_status', { assignid: id })) as {
        lastattempt: {
            submission: {
                status: string;
                plugins: { editorfields?: { text: string }[]; fileareas?: { files: { filename: string }[] }[] }[];
            };
        };
    };
    const { status, plugins } = lastattempt.submission;

    return {
        id,
        status,
        text: plugins.flatMap(({ editorfields = [] }) => editorfields.map(({ text }) => text)).join(''),
        files: plugins.flatMap(({ fileareas = [] }) => fileareas.flatMap(({ files }) => files.map(({ filename }) => filename))),
    };
}

test('students hand in texts and files with and without a connection, and learn when somebody else was quicker', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, LETTER);
    const standing = page.locator('.addon-mod-assign-standing');
    await expect(standing).toContainText('Nothing handed in yet');

    await page.getByRole('button', { name: 'Add your work' }).click();
    await write(app, 'The third lamp is out.');
    await addFile(editor(app), 'map.txt');
    await save(app);
    await expect(standing).toContainText('Draft, not submitted');
    expect(await getOnSite(site, LETTER)).toMatchObject({ status: 'draft', files: ['map.txt'] });

    await goOffline(app);
    await page.getByRole('button', { name: 'Edit your work' }).click();
    await write(app, 'The third and the fourth lamp are out.');
    await addFile(editor(app), 'times.txt');
    await save(app);
    await expect(standing).toContainText('Not sent yet');
    await expect(page.getByText('The third and the fourth lamp are out.')).toBeVisible();
    await page.getByLabel('This is my own work').check();
    await page.getByRole('button', { name: 'Submit for grading' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(standing).toContainText('submitted for grading, as soon as');
    await context.setOffline(false);
    await expect(standing).toContainText('Your work has arrived.');
    const arrived = await getOnSite(site, LETTER);
    expect(arrived.text).toContain('The third and the fourth lamp are out.');
    expect([arrived.status, arrived.files.sort()]).toEqual(['submitted', ['map.txt', 'times.txt']]);

    site.control.forgetRequests();
    const other = await openActivity(app, site, 'Your square metre');
    await expect(other.getByText('Nothing handed in yet')).toBeVisible();
    // The site begins the record of a work with the first look, and tells of it from the second on.
    const countLooks = () => site.control.calls().filter((name) => name === 'mod_assign_get_submission_status').length;
    await expect.poll(countLooks).toBeGreaterThan(1);
    await goOffline(app);
    await other.getByRole('button', { name: 'Add your work' }).click();
    await write(app, 'Eleven limpets');
    await addFile(editor(app), 'limpets.txt');
    await save(app);
    const { id } = await getOnSite(site, 'Your square metre');
    const plugindata = { onlinetext_editor: { text: '<p>Written at the desk</p>', format: 1, itemid: 0 } };
    await site.control.act('student', 'mod_assign_save_submission', { assignmentid: id, plugindata });
    await context.setOffline(false);
    const refused = other.locator('core-refused-work');
    await expect(refused).toContainText('changed on the site');
    await expect(refused).toContainText('Eleven limpets');
    await expect(refused).toContainText('limpets.txt');
    await expect(other.getByText('Written at the desk')).toBeVisible();
});

test('teachers who read how many need a grade find them, though they have seen the list before', async ({ app, site }) => {
    const name = 'Your square metre';
    site.control.emptyActivity(name);
    await logInAs(app, site, 'teacher');
    const page = await openActivity(app, site, name);
    const list = app.locator('page-addon-mod-assign-submission-list');
    const goBack = () => app.getByRole('button', { name: 'Back' }).last().click();
    await page.getByRole('button', { name: 'Participants' }).click();
    await expect(list.getByText('Nothing handed in yet').first()).toBeAttached();
    await goBack();
    await goBack();

    const { id } = await getOnSite(site, name);
    const plugindata = { onlinetext_editor: { text: '<p>Eleven limpets</p>', format: 1, itemid: 0 } };
    for (const pupil of ['member1', 'member2']) {
        await site.control.act(pupil, 'mod_assign_save_submission', { assignmentid: id, plugindata });
    }
    await openActivity(app, site, name);
    const needGrading = page.locator('ion-item', { hasText: 'Needs grading' });
    await expect(needGrading).toContainText('2');
    site.control.slow(700);
    await needGrading.click();
    const rows = list.locator('ion-item');
    const emptyList = list.getByText('Nobody here');
    await rows.or(emptyList).first().waitFor();
    await expect(emptyList).toHaveCount(0);
    await expect(rows).toHaveCount(2);
});

test('teachers find who waits for a grade, and give it without a connection', async ({ app, site, context }) => {
    // As sites do for work without a grade.
    site.control.leaveOut('mod_assign_get_submission_status', 'feedback');
    await logInAs(app, site, 'teacher');
    const page = await openActivity(app, site, 'Sketches of a stone');
    await page.getByRole('button', { name: 'Needs grading' }).click();
    const list = app.locator('page-addon-mod-assign-submission-list');
    // Rows that are still being drawn have no text that is seen.
    const name = (await list.locator('ion-item h3').first().textContent())!.trim();
    const own = list.locator('ion-item', { hasText: name });
    await own.click();
    const review = app.locator('page-addon-mod-assign-submission-review');
    await expect(review).toContainText(name);
    await review.getByRole('tab', { name: 'Grade', exact: true }).click();
    const points = review.getByLabel('Grade, from 0 to 20');
    await points.fill('21');
    await review.getByRole('button', { name: 'Done', exact: true }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(points).toHaveValue('21');

    // What is begun is not lost with the window.
    await points.fill('15');
    const comment = review.locator('addon-mod-assign-feedback-comments');
    await comment.getByRole('button', { name: /Add|Edit/ }).click();
    const form = app.locator('page-addon-mod-assign-edit-feedback-modal');
    await form.locator('[contenteditable=true]').fill('Mind the scale.');
    await form.getByRole('button', { name: 'Done', exact: true }).click();
    await expect(comment).toContainText('Draft: it goes out with the grade.');
    await app.reload();
    await openActivity(app, site, 'Sketches of a stone');
    await page.getByRole('button', { name: 'Needs grading' }).click();
    await own.click();
    await review.getByRole('tab', { name: 'Grade', exact: true }).click();
    await expect(points).toHaveValue('15');
    await expect(review).toContainText('have not given it yet');
    await expect(comment).toContainText('Mind the scale.');

    await goOffline(app);
    await points.fill('16.5');
    await review.getByRole('button', { name: 'Done', exact: true }).click();
    await expect(own).toContainText('Grade not sent yet');
    await context.setOffline(false);
    await expect(own).toHaveCount(0);
    expect(site.control.calls()).toContain('mod_assign_submit_grading_form');
});
