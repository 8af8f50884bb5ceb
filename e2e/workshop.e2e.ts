/*
 * Plays the workshop activity from both sides: the app is operated through its screens, while
 * site.control moves the workshop from phase to phase and lets other members act. The app does not
 * cause these phase changes, so a test sets the phase first and then opens the activity, or
 * changes it on purpose under an open form. Page locators are looked up at each use and therefore
 * stay valid across navigation and a change of account. Where it matters how often something was
 * sent, the calls that reached the site are counted.
 */
import { WorkshopPhase } from '../src/addon/mod/workshop/constants.ts';
import { dialog, expect, goOffline, leaveAccount, logInAs, openActivity, test, UNSENT } from './support.ts';

/**
 * Counts the calls of one function since the site began, not since the last check, so an expected
 * number covers the whole test up to that point.
 */
const writes = (site: { control: { calls(): string[] } }, name: string) =>
    site.control.calls().filter((called) => called === name).length;

test('people hand in a work and assess those of others, with a connection and without', async ({ app, site, context }) => {
    await logInAs(app, site);
    const pebbles = await openActivity(app, site, 'Explain an idea with pebbles');
    await expect(pebbles.getByRole('heading', { name: 'Submission phase' })).toBeVisible();
    // A click fails when several buttons match, so one is picked.
    await pebbles.getByRole('button', { name: 'Hand in your work' }).last().click();
    const editor = app.locator('page-addon-mod-workshop-edit-submission');
    const save = () => editor.getByRole('button', { name: 'Save', exact: true }).click();
    await editor.getByLabel('Title').fill('Every third pebble');
    // With a title alone the work is refused in the app. The count further down proves that this
    // attempt sent nothing.
    await save();
    await expect(dialog(app)).toContainText('Please write something or add a file');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // The keyboard types into whatever has the focus, hence the click first.
    await editor.locator('[contenteditable=true]').click();
    await app.keyboard.type('Take away two, leave one.');
    await save();
    const work = pebbles.locator('addon-mod-workshop-submission', { hasText: 'Every third pebble' });
    await expect(work).toContainText('Amara Okafor');
    await expect(work).not.toContainText(UNSENT);

    await goOffline(app);
    await pebbles.getByRole('button', { name: 'Change your work' }).click();
    await editor.getByLabel('Title').fill('Every fourth pebble');
    await save();
    const changed = pebbles.locator('addon-mod-workshop-submission', { hasText: 'Every fourth pebble' });
    await expect(changed).toContainText('Not sent yet');
    await context.setOffline(false);
    await expect(changed).not.toContainText(UNSENT);
    // One of each: the refused save did not reach the site, and the change made offline was sent
    // once, as an update and not as a second work.
    expect([writes(site, 'mod_workshop_add_submission'), writes(site, 'mod_workshop_update_submission')]).toEqual([1, 1]);

    const proof = await openActivity(app, site, 'A proof without words');
    const toAssess = proof.locator('addon-mod-workshop-assessment');
    await expect(toAssess).toHaveCount(2);
    await goOffline(app);
    await toAssess.first().click();
    const page = app.locator('page-addon-mod-workshop-submission');
    await page.getByRole('button', { name: 'Save your assessment' }).click();
    await expect(dialog(app)).toContainText('Some fields are missing');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // One message for each of the two criteria left open; the two choices below answer them.
    await expect(page.getByText('Please choose what fits.')).toHaveCount(2);
    await page.getByText('Yes, at once').click();
    await page.getByText('One look is enough').click();
    await page.getByRole('button', { name: 'Save your assessment' }).click();
    await expect(toAssess.first()).toContainText('Not sent yet');
    await context.setOffline(false);
    // The grade shows up once the assessment has been sent; while it waits, the entry says so
    // instead.
    await expect(toAssess.first()).toContainText('Grade (of 80): 80');
    expect(writes(site, 'mod_workshop_update_assessment')).toBe(1);
});

test('a workshop goes through its phases with a teacher and four learners', async ({ app, site }) => {
    const name = 'Still being prepared';
    const id = site.control.findModule(name);
    const learners = ['student', 'member1', 'member2', 'member4'];
    const { workshops } = (await site.control.act('teacher', 'mod_workshop_get_workshops_by_courses')) as {
        workshops: { id: number; coursemodule: number }[];
    };
    // Two ids are in play: changeModule takes that of the course module, the mod_workshop
    // functions that of the workshop itself.
    const workshopid = workshops.find(({ coursemodule }) => coursemodule === id)!.id;
    // Changes the site only. The activity is opened again after a change so that the app shows the
    // new phase.
    const goTo = (phase: number) => site.control.changeModule(id, { settings: { phase } });
    goTo(WorkshopPhase.setup);
    await logInAs(app, site, 'teacher');
    let workshop = await openActivity(app, site, name);
    await expect(workshop.getByText('Make the assessment form')).toBeVisible();
    await expect(workshop.locator('addon-mod-workshop-submission')).toHaveCount(0);

    // One of them is late, which this workshop allows.
    goTo(WorkshopPhase.submission);
    // The end of the phase is moved just before the last name in the list, so the first three hand
    // in on time and member4 alone is late.
    for (const username of learners) {
        if (username === 'member4') {
            site.control.changeModule(id, { settings: { submissionend: 1, latesubmissions: true } });
        }
        await site.control.act(username, 'mod_workshop_add_submission', {
            workshopid,
            title: `By ${username}`,
            content: '<p>o</p>',
        });
    }
    goTo(WorkshopPhase.assessment);
    // Who assesses whom is settled by the site, so each learner asks for their own assessments and
    // fills in what comes back.
    for (const username of learners) {
        const { assessments } = (await site.control.act(username, 'mod_workshop_get_reviewer_assessments', { workshopid })) as {
            assessments: { id: number }[];
        };
        for (const { id: assessmentid } of assessments) {
            const { fields } = (await site.control.act(username, 'mod_workshop_get_assessment_form_definition', {
                assessmentid,
            })) as { fields: { name: string; value: string }[] };
            // The same answers from everybody, so it does not matter which assessment is opened
            // later: the first grade returns as 'Grade for Criterion 1: 10 / 10'.
            const grades = [
                { name: 'grade__idx_0', value: '10' },
                { name: 'grade__idx_1', value: '3' },
                { name: 'nodims', value: '2' },
            ];
            // The ids of the criteria are known to the site alone and are taken over from its
            // form; the grades are put beside them.
            const data = [...fields.filter((field) => field.name.startsWith('dimensionid')), ...grades];
            await site.control.act(username, 'mod_workshop_update_assessment', { assessmentid, data });
        }
    }

    goTo(WorkshopPhase.evaluation);
    workshop = await openActivity(app, site, name);
    await workshop.locator('addon-mod-workshop-submission', { hasText: 'By student' }).click();
    const work = app.locator('page-addon-mod-workshop-submission');
    await work.locator('addon-mod-workshop-assessment').first().click();
    const assessment = app.locator('page-addon-mod-workshop-assessment');
    await expect(assessment).toContainText('Grade for Criterion 1: 10 / 10');
    await assessment.getByLabel('Weight of this assessment').selectOption('2');
    await assessment.getByLabel('Grade for assessing').selectOption('0 / 20');
    await assessment.getByRole('button', { name: 'Save your evaluation' }).click();
    // The row is found by its new weight, so this checks both values: weight 2 was saved, and the
    // grade for assessing was replaced by 0.
    await expect(work.locator('addon-mod-workshop-assessment', { hasText: 'Weight: 2' }).locator('ins')).toHaveText('0');
    await work.getByLabel('Let everybody see this work').check();
    await work.getByLabel('Grade in place').selectOption('79 / 80');
    await work.locator('[contenteditable=true]').click();
    await app.keyboard.type('Nearly perfect.');
    await work.getByRole('button', { name: 'Save your evaluation' }).click();
    // The 79 chosen by the teacher has to appear in the list as the grade that replaces the
    // calculated one.
    await expect(workshop.locator('addon-mod-workshop-submission', { hasText: 'By student' }).locator('ins')).toHaveText('79');

    goTo(WorkshopPhase.closed);
    // The learner's view is checked from here on. After leaving, Add leads to the login that
    // logInAs needs.
    await leaveAccount(app);
    await app.getByRole('button', { name: 'Add' }).click();
    await logInAs(app, site);
    workshop = await openActivity(app, site, name);
    await expect(workshop.getByText('79 / 80')).toBeVisible();
    // The learner's work may be listed more than once at this stage, so the first is taken.
    await workshop.locator('addon-mod-workshop-submission', { hasText: 'By student' }).first().click();
    await expect(work).toContainText('Nearly perfect.');
    await expect(work.locator('addon-mod-workshop-assessment')).toHaveCount(2);
    await work.getByRole('button', { name: 'Back' }).click();
    await workshop.locator('addon-mod-workshop-assessment').first().click();
    await expect(assessment).toContainText('Grade for assessing (of 20)');
    // Which member's work was assigned is not fixed, so the text stops before the number and fits
    // member1, member2 and member4 alike.
    await expect(assessment.locator('addon-mod-workshop-submission')).toContainText('By member');
});

test('a teacher who assesses a work too saves either form without losing the other', async ({ app, site }) => {
    const name = 'Still being prepared';
    const id = site.control.findModule(name);
    const { workshops } = (await site.control.act('teacher', 'mod_workshop_get_workshops_by_courses')) as {
        workshops: { id: number; coursemodule: number }[];
    };
    const workshopid = workshops.find(({ coursemodule }) => coursemodule === id)!.id;
    const settings = { strategy: 'comments', dimensions: [{ description: '<p>Is it clear?</p>' }] };
    site.control.changeModule(id, { settings: { ...settings, phase: WorkshopPhase.submission } });
    // Only who has handed in something is given works to assess.
    const { course } = (
        (await site.control.act('teacher', 'core_course_get_course_module', { cmid: id })) as { cm: { course: number } }
    ).cm;
    // One account needs both roles in turn: as a student it hands in a work and so gets something
    // to assess, as a teacher it sees the evaluation form too.
    const beA = (role: 'student' | 'teacher') => {
        site.control.setMember('teacher', course);
        site.control.setMember('teacher', course, role);
    };
    beA('student');
    for (const username of ['student', 'teacher']) {
        const work = { workshopid, title: `By ${username}`, content: '<p>o</p>' };
        await site.control.act(username, 'mod_workshop_add_submission', work);
    }
    // After handing in and before the assessment phase: the work stays, while the role changes.
    beA('teacher');
    site.control.changeModule(id, { settings: { ...settings, phase: WorkshopPhase.assessment } });

    await logInAs(app, site, 'teacher');
    const workshop = await openActivity(app, site, name);
    await workshop.locator('addon-mod-workshop-submission', { hasText: 'By student' }).first().click();
    const work = app.locator('page-addon-mod-workshop-submission');
    // Limited to the evaluation form, so that an editor elsewhere on the page is not taken for it.
    const feedback = work.locator('addon-mod-workshop-evaluation [contenteditable=true]');
    // Left unsaved on purpose: saving the assessment next to it must not wipe it out.
    await feedback.fill('Think of the tide.');
    const comment = work.getByLabel('Comment on Criterion 1');
    const saveAssessment = () => work.getByRole('button', { name: 'Save your assessment' }).click();
    await comment.fill('Clear.');
    await saveAssessment();
    // Waits until saving is over; checked earlier, the feedback would prove nothing.
    await expect(app.locator('ion-toast')).toContainText('Done');
    await expect(feedback).toHaveText('Think of the tide.');

    // What was saved can be corrected, and is not lost in its turn.
    await comment.fill('Very clear.');
    await work.getByRole('button', { name: 'Save your evaluation' }).click();
    // The click returns before the call reaches the site, so the count is polled.
    await expect.poll(() => writes(site, 'mod_workshop_evaluate_submission')).toBe(1);
    // The comment is compared only after the loading indicator is gone, since the old form could
    // still be standing before that.
    await expect(app.locator('ion-loading')).toHaveCount(0);
    await expect(comment).toHaveValue('Very clear.');
    await saveAssessment();
    // The first save left the page open because the feedback was still unsaved. Now both forms are
    // saved, and the page closes.
    await expect(work).toHaveCount(0);
    // The first comment and its correction make two. Saving the evaluation in between must not
    // send the assessment along.
    expect(writes(site, 'mod_workshop_update_assessment')).toBe(2);
});

test('what a reviewer is entering outlives a refresh and a synchronisation, and nobody leaves it by accident', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const workshop = await openActivity(app, site, 'Tell me what you did not understand');
    await workshop.locator('addon-mod-workshop-assessment').first().click();
    const page = app.locator('page-addon-mod-workshop-submission');
    const comment = page.getByLabel('Comment on Criterion 1');
    // Entered but not saved; the rest of the test tries to make the app lose it.
    await comment.fill('At the corners.');
    const id = site.control.findModule('Tell me what you did not understand');
    // The time for assessing ends for a moment.
    site.control.changeModule(id, { settings: { phase: WorkshopPhase.evaluation } });
    // Going offline and straight back makes the app notice a returning connection, which sets off
    // a synchronisation while the form is open.
    await goOffline(app);
    await context.setOffline(false);
    // Raises the refresher's event directly instead of pulling the page down. The handler gets a
    // complete function that does nothing, as there is no gesture to finish.
    await page
        .locator('core-refresher')
        .evaluate((element) =>
            element
                .querySelector('ion-refresher')
                ?.dispatchEvent(new CustomEvent('ionRefresh', { detail: { complete: () => undefined } })),
        );
    await expect(comment).toHaveValue('At the corners.');
    // Assessing has to be possible again before the form can be saved below.
    site.control.changeModule(id, { settings: { phase: WorkshopPhase.assessment } });
    await page.getByRole('button', { name: 'Back' }).click();
    // Leaving with unsaved text asks first; Cancel stays on the page with the comment intact.
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(comment).toHaveValue('At the corners.');
    await page.getByLabel('Comment on Criterion 2').fill('The picture.');
    await page.getByRole('button', { name: 'Save your assessment' }).click();
    // Both comments are there, but the general feedback is still empty, so this save is refused
    // and the field is marked.
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(page.locator('core-input-errors', { hasText: 'Please fill this in.' })).toBeVisible();
    await page.locator('[contenteditable=true]').click();
    await app.keyboard.type('Thank you.');
    await page.getByRole('button', { name: 'Save your assessment' }).click();
    // The changed label in the list shows that the assessment was accepted once the feedback was
    // filled in.
    await expect(workshop.locator('addon-mod-workshop-assessment').first()).toContainText('Assess again');
});
