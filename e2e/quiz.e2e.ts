import { expect, logInAs, openActivity, test } from './support.ts';

test('a quiz is taken page by page, handed in, and shows what was right', async ({ app, site }) => {
    await logInAs(app, site);
    const quiz = await openActivity(app, site, 'Do you know the tides?');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    const next = player.getByRole('button', { name: 'Next' });

    await player.getByLabel('Two').check();
    await player.getByLabel('The moon').check();
    await player.getByLabel('The sun').check();
    await next.click();
    await player.getByLabel('True').check();
    await player.getByRole('textbox').first().fill('Flood');

    // Somebody answers the same page elsewhere: what is on screen still arrives.
    const [attempt] = (
        (await site.control.act('student', 'mod_quiz_get_user_attempts', {
            quizid: await findQuiz(),
            status: 'all',
        })) as { attempts: { id: number }[] }
    ).attempts;
    await site.control.act('student', 'mod_quiz_process_attempt', {
        attemptid: attempt.id,
        data: [{ name: `q${attempt.id}:4_answer`, value: '0' }],
    });
    await next.click();
    await expect(player.getByText('Who lives where?')).toBeVisible();
    await player.getByRole('button', { name: 'Previous' }).click();
    await expect(player.getByLabel('True')).toBeChecked();
    await expect(player.getByRole('textbox').first()).toHaveValue('Flood');

    await next.click();
    await player.getByRole('combobox').first().selectOption('Splash zone');
    await next.click();
    await expect(player.getByRole('button', { name: /Question 6.*Incomplete answer/ })).toBeVisible();
    await player.getByRole('button', { name: 'Hand in' }).click();
    await app.locator('ion-alert').getByRole('button', { name: 'OK', exact: true }).click();

    const review = app.locator('page-addon-mod-quiz-review');
    await expect(review).toContainText(/Question 1\s*Correct · Mark 1.00 out of 1.00/);
    await expect(review).toContainText(/Question 6\s*Partially correct · Mark 0.33 out of 1.00/);
    await review.getByRole('button', { name: 'Back' }).click();
    await expect(quiz.getByRole('button', { name: 'Try again' })).toBeVisible();
    await expect(quiz).toContainText('Attempt 1');

    async function findQuiz(): Promise<number> {
        const { quizzes } = (await site.control.act('student', 'mod_quiz_get_quizzes_by_courses')) as {
            quizzes: { id: number; name: string }[];
        };

        return quizzes.find(({ name }) => name === 'Do you know the tides?')!.id;
    }
});
