/*
 * Takes quizzes from the first page to the review while the site is slow, breaks off, or changes
 * under the app. site.control sets these conditions, calls the site as the same learner from
 * elsewhere, and lists the requests, from which the tests count how often answers were sent.
 * mod_quiz_process_attempt serves both for sending a page and for handing in, so the counts cover
 * both. Two tests also take over the clock of the browser, which has to happen before the app is
 * loaded.
 */
import { dialog, expect, expectNames, goOffline, logInAs, openActivity, screen, test } from './support.ts';

test('a quiz is taken page by page, handed in, and shows what was right', async ({ app, site }) => {
    await logInAs(app, site);
    const quiz = await openActivity(app, site, 'Do you know the tides?');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    const next = player.getByRole('button', { name: 'Next' });

    await player.getByLabel('Two').check();
    await player.getByLabel('The moon').check();
    await player.getByLabel('The sun').check();
    // Has to be set before the tap that asks for the next page. It is taken back once the page has
    // come, so that later pages are quick again.
    site.control.slow(5000, 'mod_quiz_get_attempt_data');
    await next.click();
    await expect(app.getByText('Still trying')).toBeVisible();
    await player.getByLabel('True').check();
    await expect(app.getByText('Still trying')).toBeHidden();
    site.control.slow(0, 'mod_quiz_get_attempt_data');
    await player.getByRole('textbox').first().fill('Flood');

    // Somebody answers the same page elsewhere: what is on screen still arrives.
    const [attempt] = (
        (await site.control.act('student', 'mod_quiz_get_user_attempts', {
            quizid: await findQuiz(),
            status: 'all',
        })) as { attempts: { id: number }[] }
    ).attempts;
    // Field names carry the id of the attempt and the number of the question: for attempt 7 this
    // is q7:4_answer. The site now holds an answer newer than the page in the app, which still has
    // to win with True when it is sent.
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
    // Only one list of question 6 is chosen. It is therefore listed as incomplete below, and gets
    // 0.33 of a mark in the review.
    await player.getByRole('combobox').first().selectOption('Splash zone');
    await next.click();
    await expect(player.getByRole('button', { name: /Question 6.*Incomplete answer/ })).toBeVisible();
    // Who goes back while the site takes its time sees what came of the attempt all the same.
    site.control.slow(1500, 'mod_quiz_process_attempt');
    const handedIn = countHandIns();
    // Taken before handing in, since the dialog and the waiting come over the page. The click is
    // later sent straight to this element, whatever lies above it.
    const back = await player.getByRole('button', { name: 'Back', exact: true }).elementHandle();
    await player.getByRole('button', { name: 'Hand in' }).click();
    await app.locator('ion-alert').getByRole('button', { name: 'OK', exact: true }).click();
    // Looks every 50 milliseconds, so that Back is pressed soon after the request has gone out,
    // while the slowed site still owes its answer.
    await expect.poll(countHandIns, { intervals: [50] }).toBeGreaterThan(handedIn);
    await back!.evaluate((button: HTMLElement) => button.click());

    const review = app.locator('page-addon-mod-quiz-review');
    await expect(review).toContainText(/Question 1\s*Correct · Mark 1.00 out of 1.00/);
    await expect(review).toContainText(/Question 6\s*Partially correct · Mark 0.33 out of 1.00/);
    await review.getByRole('button', { name: 'Back' }).click();
    await expect(quiz.getByRole('button', { name: 'Try again' })).toBeVisible();
    await expect(quiz).toContainText('Attempt 1');
    site.control.behave();

    // Who leaves while the next page comes hands in this one once.
    await quiz.getByRole('button', { name: 'Try again' }).click();
    await player.getByLabel('Two').check();
    const before = countHandIns();
    const otherBack = await player.getByRole('button', { name: 'Back', exact: true }).elementHandle();
    // Both clicks happen in one go inside the browser. No answer of the site can come between
    // them, as could happen with two separate clicks from here.
    await next.evaluate((button: HTMLElement, other) => {
        button.click();
        (other as HTMLElement).click();
    }, otherBack);
    await expect(quiz.getByRole('button', { name: 'Go on with your attempt' })).toBeVisible();
    // Next and Back both want the page saved, but it may be sent just once.
    expect(countHandIns() - before).toBe(1);

    function countHandIns(): number {
        // A request can carry several functions at a time, so its list is searched. What is
        // counted are requests, not calls.
        return site.control.requests().filter(({ functions }) => functions.includes('mod_quiz_process_attempt')).length;
    }

    async function findQuiz(): Promise<number> {
        const { quizzes } = (await site.control.act('student', 'mod_quiz_get_quizzes_by_courses')) as {
            quizzes: { id: number; name: string }[];
        };

        return quizzes.find(({ name }) => name === 'Do you know the tides?')!.id;
    }
});

test('a quiz asks for its password, keeps answers when the app is killed, and ends when the site says so', async ({
    app,
    site,
}) => {
    const name = 'Ten minutes of knots';
    // A site that tells its time only when it is asked for more.
    site.control.setClock(0);
    // Changed before the app asks for the quiz. The short period for saving lets the test see an
    // answer saved without a change of page.
    site.control.changeModule(site.control.findModule(name), { settings: { password: 'seagull', autosaveperiod: 1 } });
    await logInAs(app, site);
    const quiz = await openActivity(app, site, name);
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const form = app.locator('page-addon-mod-quiz-preflight-modal');
    await expect(form).toContainText('10 mins');
    // The wrong password first: the site refuses it, and the form has to stay open for another go.
    await form.getByLabel('Quiz password').fill('gull');
    await form.getByRole('button', { name: 'Start the attempt' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await form.getByLabel('Quiz password').fill('seagull');
    await form.getByRole('button', { name: 'Start the attempt' }).click();

    const player = app.locator('page-addon-mod-quiz-player');
    // The limit is ten minutes, so the time begins with 00:0 as soon as less than that is left.
    await expect(player).toContainText('Time left: 00:0');
    await player.getByLabel('Bowline').check();
    const wasSaved = () => site.control.requests().some(({ functions }) => functions.includes('mod_quiz_save_attempt'));
    // The page must not be closed before this, or the answer would not have reached the site.
    await expect.poll(wasSaved).toBe(true);

    // Opened before the other page is closed. Both belong to the same context, so the new one
    // finds the log-in and all else that the app has stored.
    const again = await app.context().newPage();
    await app.close();
    // Comes before the app is loaded, so that its timers are under control from the start.
    await again.clock.install();
    await again.goto('/');
    await expect(screen(again, 'mainmenu')).toBeVisible();
    await (await openActivity(again, site, name)).getByRole('button', { name: 'Go on with your attempt' }).click();
    const goneOn = again.locator('page-addon-mod-quiz-player');
    await expect(goneOn.getByLabel('Bowline')).toBeChecked();
    await expect(goneOn.getByText('Time left')).toBeVisible();

    // The clock of the device jumps ahead by an hour: the attempt goes on, since the site knows better.
    await goneOn.getByRole('textbox').fill('Reef knot');
    const countHandIns = () =>
        site.control.requests().filter(({ functions }) => functions.includes('mod_quiz_process_attempt')).length;
    // It asked for the site's time when the attempt was gone on with, and asks again.
    await expect.poll(countHandIns).toBe(1);
    // Sets the time of day an hour ahead without letting timers run for that hour. An hour is more
    // than the whole limit, so by the clock of the device alone the attempt would be over.
    await again.clock.setSystemTime(Date.now() + 3_600_000);
    await expect.poll(countHandIns).toBe(2);
    // The time left still counts from the site's time, and what was typed but not yet on a new
    // page is kept.
    await expect(goneOn.getByRole('timer')).toContainText('00:0');
    await expect(goneOn.getByRole('textbox')).toHaveValue('Reef knot');

    site.control.changeModule(site.control.findModule(name), { settings: { timelimit: 1 } });
    const review = again.locator('page-addon-mod-quiz-review');
    // The app may still be waiting for an earlier answer of the site when the clock jumps.
    await expect(async () => {
        await again.clock.fastForward('10:00');
        await expect(review).toBeVisible({ timeout: 5000 });
    }).toPass();
    // The reef knot was typed on the open page without going on. It has to be handed in with the
    // rest when the time runs out.
    await expect(review).toContainText(/Question 2\s*Correct/);
    await expect(review).toContainText(/Question 3\s*Not answered/);
    await expect(again.locator('ion-alert')).toHaveCount(0);
});

test('questions are seen at a glance, checked as one goes, and tried again', async ({ app, site }) => {
    await logInAs(app, site);
    const quiz = await openActivity(app, site, 'Three tries for each');
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const player = app.locator('page-addon-mod-quiz-player');
    // Asks for one confirmation after the double tap. A dialog opened a second time would remain
    // over the page and get in the way of the steps that follow.
    const press = async (name: string) => {
        // People tap twice, and mean it once.
        await player.getByRole('button', { name }).first().dblclick();
        await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    };
    await player.getByLabel('Starboard').check();
    // The connection breaks off when the site has checked it, and would count a second time too.
    site.control.fail('truncated', 'mod_quiz_process_attempt', 1);
    await press('Check');
    const first = player.getByRole('region', { name: 'Question 1' });
    await expect(first).toBeFocused();
    // The quiz gives three tries, and one wrong answer leaves 2. The app has to get over the
    // broken answer of the site without using up another try, which would leave 1.
    await expect(first).toHaveAccessibleDescription(/Tries remaining: 2.*Your answer is incorrect/);
    await press('Try again');
    await player.getByLabel('Port').check();
    await press('Check');
    // Right at the second go: one wrong try has cost a third of the mark.
    await expect(player).toContainText(/Question 1\s*Correct · Mark 0.67 out of 1.00/);

    await player.getByLabel('The green one').check();
    await player.getByRole('button', { name: 'All questions' }).click();
    const panel = app.locator('page-addon-mod-quiz-navigation');
    await expect(panel.getByRole('button', { name: 'Question 1, Correct' })).toBeVisible();
    // Question 2 is the one last answered, so the panel marks it as current. Its answer has to be
    // saved by the time the panel opens, though no page was changed.
    await expect(panel.getByRole('button', { name: 'Question 2, Answer saved' })).toHaveAttribute('aria-current', 'true');
    await expectNames(app);
    await panel.getByRole('button', { name: 'Look over and hand in' }).click();
    await expect(player.getByRole('button', { name: 'Hand in' })).toBeVisible();

    // Who leaves without a connection finds the attempt there, and the answer in it.
    await player.getByRole('button', { name: 'Back to the questions' }).click();
    await player.getByLabel('The red one').check();
    await goOffline(app);
    await player.getByRole('button', { name: 'Back', exact: true }).click();
    // The attempt cannot be gone on with until the connection is back, and leaving must not raise
    // an alert. The button becomes usable again without the page being opened anew.
    await expect(quiz.getByRole('button', { name: 'Go on with your attempt' })).toBeDisabled();
    await expect(app.locator('ion-alert')).toHaveCount(0);
    await app.context().setOffline(false);
    await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
    // The red one was chosen after the green one had been saved, so the later answer has to win
    // although it was given shortly before the network went.
    await expect(player.getByLabel('The red one')).toBeChecked();
});

// Works with the bare page and not with app, because the clock has to be installed before the
// first load. For that reason it also skips the introduction itself.
test('whoever goes to a question stays there however late the pictures above it come, until they move on', async ({
    page,
    context,
    site,
}) => {
    const drawing = '<svg xmlns="http://www.w3.org/2000/svg" width="300" height="400"><rect width="300" height="400" /></svg>';
    const addPicture = (name: string) => site.control.addFile('A file', `mod_resource/content/0/${name}.png`);
    // The numbers are those of the questions that hold the pictures. Numbers 9, 10 and 5 all stand
    // above question 11, so each picture pushes it down when it comes.
    const pictures = Object.entries({ early: 9, late: 10, last: 5 }).map(([name, number]) => {
        const { promise, resolve } = Promise.withResolvers<void>();

        return { name, number, source: addPicture(name).replace('/webservice', ''), promise, letGo: resolve };
    });
    for (const { name, promise } of pictures) {
        // Holds the request back until letGo is called, which lets the test choose when each
        // picture arrives. The type in the header makes the browser draw it as SVG in spite of the
        // .png in its name.
        await context.route(
            (url) => url.pathname.endsWith(`/${name}.png`),
            async (route) => {
                await promise;
                const headers = { 'access-control-allow-origin': '*' };
                await route.fulfill({ contentType: 'image/svg+xml', headers, body: drawing });
            },
        );
    }
    // Eleven short questions, numbered from 1 while the index counts from 0. They are put on a
    // single page below, so going to question 11 is a matter of scrolling.
    const questions = Array.from({ length: 11 }, (_, index) => {
        const picture = pictures.find(({ number }) => number === index + 1);

        return {
            type: 'truefalse',
            text: `<p>Is it?${picture ? `<img src="${picture.source}" alt="${picture.name}">` : ''}</p>`,
        };
    });
    const name = 'Lights and buoys';
    site.control.changeModule(site.control.findModule(name), {
        settings: { questions: [questions], allowofflineattempts: false },
    });
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    await (await openActivity(page, site, name)).getByRole('button', { name: 'Start the quiz' }).click();
    const player = screen(page, 'addon-mod-quiz-player');
    await player.getByRole('button', { name: 'All questions' }).click();
    await page.getByRole('button', { name: /^Question 11\b/ }).click();
    const heading = player.getByRole('heading', { name: 'Question 11' });
    await expect(heading).toBeInViewport();

    const [early, late, last] = pictures;
    // Lets one picture go and waits until it takes up its room. A height above 300 shows that it
    // has been laid out at nearly its full 400, and not just that the request has ended.
    const seePicture = async ({ name: alt, letGo }: (typeof pictures)[0]) => {
        letGo();
        await expect.poll(() => player.getByAltText(alt).evaluate((image) => image.clientHeight)).toBeGreaterThan(300);
    };
    // Five seconds pass on the clock of the page before the first picture comes. A hold on the
    // question that ends after a short while would fail here.
    await page.clock.runFor(5000);
    await seePicture(early);
    await seePicture(late);
    await expect(heading).toBeInViewport();

    // Answering question 1 is how the reader moves on. The name has to be exact, since 'Question
    // 1' is also the beginning of 10 and 11.
    await player.getByRole('region', { name: 'Question 1', exact: true }).getByLabel('True').check();
    await seePicture(last);
    // The last picture belongs to question 5, between the reader and question 11. The page may not
    // jump back to the heading it held before.
    await expect(player.getByRole('region', { name: 'Question 1', exact: true })).toBeInViewport();
    await expect(heading).not.toBeInViewport();
});
