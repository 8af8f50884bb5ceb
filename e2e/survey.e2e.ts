/*
 * Two browser tests answer a survey while the app is offline, then bring the network back and look
 * at what became of the answers. The first expects the site to get them in a single call, after an
 * incomplete attempt was turned down on the device. The second hides the activity before the
 * network returns, so the waiting answers cannot be delivered and turn up under the More tab,
 * where the user deletes them.
 */
import { dialog, expect, goOffline, logInAs, openActivity, screen, test, UNSENT } from './support.ts';

test('a survey is answered without a network, and the site gets the answers once', async ({ app, site, context }) => {
    await logInAs(app, site);
    const survey = await openActivity(app, site, 'A survey');
    const send = () => survey.getByRole('button', { name: 'Send my answers' }).click();
    const questions = survey.getByRole('radiogroup');
    await goOffline(app);
    await questions.first().getByText('Often').click();
    await send();
    // One question has an answer, so sending is turned down: six are left, and the focus moves to
    // the second group, the first one without an answer.
    await expect(survey.getByText('Questions still to answer: 6')).toBeVisible();
    await expect(questions.nth(1).getByRole('radio').first()).toBeFocused();

    // The first question is answered again too, from "Often" to "Seldom".
    for (const question of await questions.all()) {
        await question.getByText('Seldom').click();
    }
    await survey.getByRole('combobox', { name: 'How long did this survey take you?' }).selectOption('1 to 2 minutes');
    await survey.getByRole('textbox').fill('More fog, please.');
    await send();
    await app.getByRole('button', { name: 'OK', exact: true }).click();
    await expect(survey.getByText('You have answered this survey')).toBeVisible();
    await expect(survey.getByText('still on this device')).toBeVisible();

    await context.setOffline(false);
    await expect(survey.getByText(UNSENT)).toHaveCount(0);
    await expect(survey.getByText('You have answered this survey')).toBeVisible();
    // The screen would look the same after a second sending, so the calls are counted.
    const submissions = site.control.calls().filter((name) => name === 'mod_survey_submit_answers');
    expect(submissions).toHaveLength(1);
});

test('answers to a survey that was hidden meanwhile are told of, and found where the user can always go', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const survey = await openActivity(app, site, 'A survey');
    await goOffline(app);
    for (const question of await survey.getByRole('radiogroup').all()) {
        await question.getByText('Seldom').click();
    }
    await survey.getByRole('combobox', { name: 'How long did this survey take you?' }).selectOption('1 to 2 minutes');
    await survey.getByRole('textbox').fill('More fog, please.');
    await survey.getByRole('button', { name: 'Send my answers' }).click();
    await app.getByRole('button', { name: 'OK', exact: true }).click();
    await expect(survey.getByText('still on this device')).toBeVisible();

    // The survey has to be hidden before the network is back, or the answers would be accepted.
    site.control.changeModule(site.control.findModule('A survey'), { visible: false });
    await context.setOffline(false);
    const more = app.getByRole('tablist', { name: 'Main menu' }).getByRole('tab', { name: 'More' });
    // The tab is found by a part of its name, so the locator still fits while a number is added to
    // it.
    await expect(more).toHaveAccessibleName(/1/);
    await more.click();
    const refused = screen(app, 'mainmenu-more').locator('core-refused-work');
    await expect(refused).toContainText('More fog, please.');
    await refused.getByRole('button', { name: 'Dismiss' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(refused.locator('section')).toHaveCount(0);
    await expect(more).toHaveAccessibleName('More');
});
