/*
 * Takes the quiz 'Lights and buoys' with the network cut at chosen moments. The attempt is started
 * while the site can be reached, then answered and handed in on the device, and sent once there is
 * a connection again. What is on screen tells what the app has kept, and the calls recorded by the
 * site tell what has been sent. The second test breaks a picture in the description and expects
 * the attempt to go on regardless.
 */
import { dialog, expect, followLink, goOffline, logInAs, openActivity, screen, test } from './support.ts';

test('a quiz is answered on the ferry, over a restart, handed in there, and marked once it has arrived', async ({
    app,
    site,
    context,
}) => {
    const name = 'Lights and buoys';
    await logInAs(app, site);
    // Set again after the restart, when the quiz is opened anew. The locators for the player are
    // looked up at each use and stay good.
    let quiz = await openActivity(app, site, name);
    const player = app.locator('page-addon-mod-quiz-player');
    const next = player.getByRole('button', { name: 'Next' });
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    // The questions have to be on screen before the network goes, as a sign that the attempt has
    // begun and arrived.
    await expect(player.getByLabel('Port')).toBeVisible();

    await goOffline(app);
    await player.getByLabel('Port').check();
    await player.getByLabel('The red one').check();
    await next.click();
    await player.getByLabel('False').check();
    await next.click();
    await expect(player.getByRole('button', { name: /Question 3.*Answer saved/ })).toBeVisible();
    // Restarts the app while there is still no network: the answers can come back only from the
    // device.
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();

    quiz = await openActivity(app, site, name);
    await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
    await expect(player.getByLabel('False')).toBeChecked();
    // Only the first list of question 4 gets an answer here, which is why the review calls it
    // partially correct at the end.
    await player.getByRole('combobox').first().selectOption('Port side');
    await next.click();
    await expect(player.getByRole('button', { name: 'Hand in' })).toBeVisible();

    // A link leads to the quiz while its questions are open below.
    await context.setOffline(false);
    const getFunctions = () => site.control.calls();
    // Nothing has been sent up to here. That makes the call found after the link a result of
    // opening the quiz.
    expect(getFunctions()).not.toContain('mod_quiz_process_attempt');
    await followLink(app, `${site.control.findAddress(name)}&forceview=1`, quiz);
    await expect.poll(getFunctions).toContain('mod_quiz_process_attempt');
    // The link has put the course and the quiz on top of the player. Two steps back uncover it,
    // still at the place where it can be handed in.
    await quiz.getByRole('button', { name: 'Back' }).click();
    await screen(app, 'course-section').getByRole('button', { name: 'Back' }).click();
    await expect(player.getByRole('button', { name: 'Hand in' })).toBeVisible();
    await goOffline(app);
    await player.getByRole('button', { name: 'Hand in' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(quiz).toContainText('Handed in on this device, not sent yet');
    await expect(quiz.getByRole('button', { name: 'Go on with your attempt' })).toBeHidden();

    // It is sent while it is looked over.
    await quiz.getByRole('button', { name: /Attempt 1/ }).click();
    const attempt = screen(app, 'addon-mod-quiz-attempt');
    // After handing in, the questions are still listed but cannot be opened to change an answer,
    // even though the site knows nothing of it yet.
    await expect(attempt.getByRole('button', { name: /Question 3.*Answer saved/ })).toBeDisabled();
    await context.setOffline(false);
    await attempt.getByRole('button', { name: 'Review' }).click();
    const review = app.locator('page-addon-mod-quiz-review');
    // The marks follow the answers given without a network: Port, the red one, False, and one list
    // of question 4.
    await expect(review).toContainText(/Question 1\s*Correct/);
    await expect(review).toContainText(/Question 2\s*Incorrect/);
    await expect(review).toContainText(/Question 3\s*Correct/);
    await expect(review).toContainText(/Question 4\s*Partially correct/);
    await review.getByRole('button', { name: 'Back' }).click();
    await attempt.getByRole('button', { name: 'Back' }).click();
    await expect(quiz).not.toContainText('not sent yet');
    await expect(quiz.getByRole('button', { name: 'Try again' })).toBeVisible();
});

test('a quiz goes on without a line although a picture of its description never came', async ({ app, site }) => {
    const name = 'Lights and buoys';
    const picture = site.control.addFile(name, 'mod_quiz/intro/buoy.png');
    site.control.changeModule(site.control.findModule(name), { intro: `<p><img src="${picture}" alt="A buoy"></p>` });
    // Set before the log-in, so that each attempt of the app to fetch the picture fails from the
    // start.
    site.control.fail('error500', 'buoy.png');
    await logInAs(app, site);
    const quiz = await openActivity(app, site, name);
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    await expect(player.getByLabel('Port')).toBeVisible();

    await goOffline(app);
    await player.getByLabel('Port').check();
    await player.getByRole('button', { name: 'Next' }).click();
    // This page was not opened while there was a network. It can appear only if the whole attempt
    // was fetched at the start, in spite of the failed picture.
    await expect(player.getByLabel('False')).toBeVisible();
});
