/*
 * Plays lessons in a browser as a learner would, and in one case looks at a report as a teacher,
 * while `site.control` decides how the site behaves. The usual path is to log in, open an
 * activity, press a button on its page and go on in the player that `playerOf` finds. Connection,
 * errors, clocks and settings are switched between presses, so the order of steps is what a test
 * is about, and moving one changes what it proves. Where the page can't tell whether the app has
 * tried something, the tests poll what the site has recorded. Buttons and pages are found by their
 * text, which has to match the activities of the site.
 */
import type { Page } from '@playwright/test';

import { beforeAnswer, dialog, expect, goOffline, logInAs, openActivity, screen, test } from './support.ts';

const NIGHT = 'Into the harbour at night';

/**
 * A locator looks for its element when it is used, so this can be called before the player is
 * open, and what it gave still works after a reload.
 */
const playerOf = (app: Page) => app.locator('page-addon-mod-lesson-player');

/**
 * From the first page to the end, wrong answers and all.
 *
 * @param interrupt Does something after the first question.
 */
async function playThrough(app: Page, interrupt?: () => Promise<void>): Promise<void> {
    const player = playerOf(app);
    // Without `exact`, names match by part and in any case, so "Answer" would also find "Look at
    // your answers".
    const press = (name: string) => player.getByRole('button', { name, exact: true }).click();
    // An answer takes two presses: the first hands it in and shows what is said to it, the second
    // leads to the next page. This doesn't fit where the reply offers another button, as after
    // "Green" below.
    const answer = async () => {
        await press('Answer');
        await press('Continue');
    };
    // The default suits short answers. The essay passes its own field, because it is written in an
    // editable element and not in a labelled input.
    const type = async (text: string, field = player.getByLabel('Your answer')) => {
        await field.fill(text);
        await answer();
    };

    await press('The charts');
    await type('5');
    // The first question is answered and left by now. A callback that leaves the player or reloads
    // the app has to bring the player back to the second question, because the next step looks for
    // it at once.
    await interrupt?.();
    await player.getByLabel('False').check();
    await answer();
    await press('Ask me something');
    await player.getByLabel('Green').check();
    // Green is the wrong choice on purpose. `answer` would go straight for "Continue", but here
    // the notice and its focus are checked first, and the way on is "Try again".
    await press('Answer');
    await expect(player).toContainText('That is starboard.');
    // Screen readers go on from there.
    await expect(player.locator('.addon-mod-lesson-notice')).toBeFocused();
    await press('Try again');
    await player.getByLabel('Red').check();
    await answer();
    await player.getByLabel('A ferry').check();
    await player.getByLabel('A buoy').check();
    await answer();
    await type('bowline');
    await type('red and black');
    // Options are found by value or label, so the ampersand has to reach the page as a plain
    // character and not as an entity.
    await player.getByRole('combobox', { name: 'The cook' }).selectOption('makes soup & bread');
    await player.getByRole('combobox', { name: 'The mate' }).selectOption('keeps the log');
    await answer();
    await type('Mind the rocks.', player.locator('[contenteditable=true]'));
    await press('Go ashore');
    // Eight questions are handed in, one of them twice (Green, then Red), and 7 count as correct.
    // The grade doesn't follow from that number alone: 7 of 8 would give 17.5 out of 20, while
    // 15.6 is 78 percent.
    await expect(player).toContainText('Correct answers: 7');
    await expect(player).toContainText('Your grade is 15.6 out of 20.');
}

test('a lesson is taken from its first page to its end', async ({ app, site }) => {
    await logInAs(app, site);
    const lesson = await openActivity(app, site, NIGHT);
    await lesson.getByRole('button', { name: 'Start' }).click();
    await playThrough(app);
    await playerOf(app).getByRole('button', { name: 'Look at your answers' }).click();
    // This is the text of the first question, so looking back starts there and not at the end.
    await expect(playerOf(app)).toContainText('How deep is the water');
    await playerOf(app).getByRole('button', { name: 'Back' }).click();
    await expect(lesson.getByRole('button', { name: 'Start' })).toBeVisible();
});

test('a lesson is taken on the ferry, over a restart, and the site has it afterwards', async ({ app, context, site }) => {
    await logInAs(app, site);
    const open = () => openActivity(app, site, NIGHT);
    // Not a constant, because the callback below opens the activity anew after the reload, and the
    // checks after the lesson use that one.
    let lesson = await open();
    await lesson.getByRole('button', { name: 'Start' }).click();
    // Waits until the first page is there. Going offline right after the press could cut off the
    // start itself.
    await expect(playerOf(app)).toContainText('it is getting dark');
    await goOffline(app);
    await playThrough(app, async () => {
        // What was only in memory is lost here, and the site can't be asked. That "Go on" is
        // offered afterwards shows that the attempt was kept on the device.
        await app.reload();
        await expect(screen(app, 'mainmenu')).toBeVisible();
        lesson = await open();
        await lesson.getByRole('button', { name: 'Go on' }).click();
    });
    await expect(playerOf(app)).toContainText('Your answers are on this device');
    await playerOf(app).getByRole('button', { name: 'Back' }).click();
    await expect(lesson.getByRole('button', { name: 'Show the result' })).toBeVisible();

    // Nothing is pressed after this. The app has to notice the connection and send the answers by
    // itself, which turns "Show the result" into "Look at your answers".
    await context.setOffline(false);
    await expect(lesson.getByRole('button', { name: 'Look at your answers' })).toBeVisible();
    await lesson.getByRole('button', { name: 'Look at your answers' }).click();
    await expect(playerOf(app)).toContainText('How deep is the water');
});

test('who comes back after the time is up sees the end, and not a page without a clock', async ({ app, site }) => {
    const name = 'Ten minutes to low tide';
    // The limit is in seconds: 3 here, so that it can run out in real time. It is set before the
    // login, so that the app meets it from the start.
    site.control.changeModule(site.control.findModule(name), { settings: { timelimit: 3 } });
    await logInAs(app, site);
    const lesson = await openActivity(app, site, name);
    const player = playerOf(app);
    await lesson.getByRole('button', { name: 'Start' }).click();
    await expect(player.getByRole('timer')).toBeVisible();
    await player.getByRole('button', { name: 'Back' }).click();
    // Four seconds outlast the limit of three, and they pass while the player is closed, so no
    // running timer in it can end the lesson.
    await app.waitForTimeout(4000);
    // The end may come while the page is still on its way.
    site.control.slow(2500, 'mod_lesson_get_page_data');
    // Either label will do, as the test is about what comes after the press. `first` keeps the
    // click to one button if both are there.
    await lesson
        .getByRole('button', { name: /Start|Go on/ })
        .first()
        .click();
    await expect(player).toContainText('The end of the lesson');
});

test('a timed lesson begins on the site only for a learner who is there, and goes on with the clock of the site', async ({
    app,
    site,
}) => {
    const name = 'Ten minutes to low tide';
    // Has to come before the app loads, so that its timers run on the clock that is moved forward
    // later.
    await app.clock.install();
    await logInAs(app, site);
    const lesson = await openActivity(app, site, name);
    const player = playerOf(app);
    const start = () => lesson.getByRole('button', { name: 'Start' }).click();
    // Waits until the player is gone, so that the next start can't meet the one that is being
    // left.
    const leave = async () => {
        await player.getByRole('button', { name: 'Back' }).click();
        await expect(player).toHaveCount(0);
    };
    const countStarts = () => site.control.calls().filter((call) => call === 'mod_lesson_launch_attempt').length;

    // Clears what the login and the opening have left in the record, so that the count below
    // covers just the two starts that follow.
    site.control.forgetRequests();
    await beforeAnswer(site, 'mod_lesson_get_user_timers', start, leave);
    await beforeAnswer(site, 'mod_lesson_get_page_data', start, leave);
    // The learner left twice, once around the request for the timers and once around that for the
    // page. Over both starts the attempt may be launched once, not twice.
    expect(countStarts()).toBe(1);
    // Two minutes go by, here and there.
    site.control.setClock(120);
    // The same two minutes as the 120 seconds on the site. If one clock were moved without the
    // other, the time left would be off by the difference.
    await app.clock.fastForward('02:00');
    await start();
    const timer = player.getByRole('timer');
    // Just waits until a time is shown, because `innerText` below reads once and doesn't retry.
    // Ten minutes less two leaves a little under eight, so 00:07 is expected, or 00:06 on a slow
    // run. A new start would show 00:09.
    await expect(timer).toContainText('00:0');
    // A clock that began anew would get there too.
    expect(await timer.innerText()).toMatch(/00:0[67]:/);
});

test('who is given more time for a lesson while they are at it gets it', async ({ app, site }) => {
    const name = 'Ten minutes to low tide';
    await app.clock.install();
    await logInAs(app, site);
    await (await openActivity(app, site, name)).getByRole('button', { name: 'Start' }).click();
    const timer = playerOf(app).getByRole('timer');
    // The old limit has to be on show before it is changed, or the test could begin with the new
    // one and prove nothing.
    await expect(timer).toContainText('00:09:');
    site.control.changeModule(site.control.findModule(name), { settings: { timelimit: 1200 } });
    // 9:15 is 555 seconds. Of the old 600 that would leave 45, of the new 1200 it leaves 645,
    // which is 10:45. So 00:10 can be reached only with the longer limit.
    await app.clock.fastForward('09:15');
    await expect(timer).toContainText('00:10:');
});

test('a lesson whose time ran out while its site could not be reached ends with the next press, or once there is one', async ({
    app,
    context,
    site,
}) => {
    const name = 'Ten minutes to low tide';
    site.control.changeModule(site.control.findModule(name), { settings: { timelimit: 3, allowofflineattempts: false } });
    await logInAs(app, site);
    const player = playerOf(app);
    const lesson = await openActivity(app, site, name);
    const start = async () => {
        await lesson.getByRole('button', { name: 'Start' }).click();
        await expect(player.getByRole('timer')).toBeVisible();
    };
    const end = player.getByText('The end of the lesson');
    // One failure is ordered, for the moment when the time runs out. The next try has to get
    // through, as a single press is expected to bring the end.
    site.control.fail('error500', 'mod_lesson_finish_attempt', 1);
    await start();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    // The page may be one with buttons or one with a form, and any press will do, so the first
    // button of either kind is taken.
    await player.locator('.addon-mod_lesson-pagebuttons ion-button, form ion-button').first().click();
    await expect(end).toBeVisible();
    await player.getByRole('button', { name: 'Back' }).click();

    await start();
    await context.setOffline(true);
    // The dialog shows that the time has run out. Checking for the end before it came would pass
    // merely because the lesson was still going on.
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(end).toBeHidden();
    await context.setOffline(false);
    // Unlike in the first round, nothing is pressed here: the end has to come from the connection
    // alone.
    await expect(end).toBeVisible();
});

test('a lesson that ended on the ferry shows its result, although the site can be reached again', async ({
    app,
    context,
    site,
}) => {
    await logInAs(app, site);
    const lesson = await openActivity(app, site, 'Only once');
    const player = playerOf(app);
    await lesson.getByRole('button', { name: 'Start' }).click();
    await player.getByRole('button', { name: 'Go on' }).click();
    await goOffline(app);
    await player.getByLabel('True').check();
    await player.getByRole('button', { name: 'Answer' }).click();
    await player.getByRole('button', { name: 'Continue' }).click();
    await expect(player).toContainText('Your answers are on this device');
    await player.getByRole('button', { name: 'Back' }).click();
    await expect(lesson.getByRole('button', { name: 'Show the result' })).toBeVisible();
    // Ordered while the app is still offline. If the connection came first, the stored answers
    // could be sent before the failure is in place, and there would be no result left on the
    // device to show.
    site.control.fail('error500', 'mod_lesson_process_page');
    await context.setOffline(false);
    // Waits until the app has tried to send the answer and failed. Only then is the site reachable
    // with the answers still unsent, which is the state in question.
    await expect
        .poll(() => site.control.requests().some(({ functions }) => functions.includes('mod_lesson_process_page')))
        .toBe(true);
    site.control.behave();
    await lesson.getByRole('button', { name: 'Show the result' }).click();
    await expect(player).toContainText('Correct answers: 1');
    await player.getByRole('button', { name: 'Back' }).click();
    // The finish reaches the site after all, once the learner has left the result.
    await expect
        .poll(() => site.control.requests().some(({ functions }) => functions.includes('mod_lesson_finish_attempt')))
        .toBe(true);
});

// In both runs the last answer is given offline. With `isBack`, the connection returns before the
// lesson is opened again, but sending fails, so the answer is still on the device in either case.
for (const isBack of [false, true]) {
    test(`a lesson ends for who left it after the last answer, ${isBack ? 'with' : 'without'} a connection`, async ({
        app,
        context,
        site,
    }) => {
        await logInAs(app, site);
        const lesson = await openActivity(app, site, 'Only once');
        const player = playerOf(app);
        await lesson.getByRole('button', { name: 'Start' }).click();
        await player.getByRole('button', { name: 'Go on' }).click();
        await goOffline(app);
        await player.getByLabel('True').check();
        await player.getByRole('button', { name: 'Answer' }).click();
        // The answer has been taken once "Continue" is there. Leaving by "Back" instead skips the
        // step that would normally end the lesson, so "Go on" has to do it.
        await expect(player.getByRole('button', { name: 'Continue' })).toBeVisible();
        await player.getByRole('button', { name: 'Back' }).click();
        const goOn = lesson.getByRole('button', { name: 'Go on' });
        await expect(goOn).toBeVisible();
        if (isBack) {
            site.control.fail('error500', 'mod_lesson_process_page');
            await context.setOffline(false);
            await expect
                .poll(() => site.control.requests().some(({ functions }) => functions.includes('mod_lesson_process_page')))
                .toBe(true);
            site.control.behave();
        }
        await goOn.click();
        await expect(player).toContainText('Correct answers: 1');
    });
}

test('a timed lesson ends for who read what was said to the last answer, and left', async ({ app, site }) => {
    await logInAs(app, site);
    const lesson = await openActivity(app, site, 'Ten minutes to low tide');
    const player = playerOf(app);
    await lesson.getByRole('button', { name: 'Start' }).click();
    await player.getByRole('button', { name: 'Go on' }).click();
    await player.getByLabel('True').check();
    await player.getByRole('button', { name: 'Answer' }).click();
    await expect(player.getByRole('button', { name: 'Continue' })).toBeVisible();
    await player.getByRole('button', { name: 'Back' }).click();
    // No question is left to go on to, so this has to lead to the result and not back to the
    // answered page.
    await lesson.getByRole('button', { name: 'Go on' }).click();
    await expect(player).toContainText('Correct answers: 1');
});

test('a lesson has ended although the app was closed before the site heard of it', async ({ app, site }) => {
    const name = 'A lesson';
    await logInAs(app, site);
    const lesson = await openActivity(app, site, name);
    const player = playerOf(app);
    await lesson.getByRole('button', { name: 'Start' }).click();
    await player.getByRole('button', { name: 'Go on' }).click();
    await player.getByLabel('True').check();
    await player.getByRole('button', { name: 'Answer' }).click();
    const finish = 'mod_lesson_finish_attempt';
    // Set between the two presses: the answer itself still gets through, and just the finish that
    // "Continue" sets off stays without a reply.
    site.control.fail('silence', finish);
    await player.getByRole('button', { name: 'Continue' }).click();
    await expect.poll(() => site.control.calls()).toContain(finish);
    // A page of the same context shares its storage, so it finds what the closed one has left
    // there.
    const again = await app.context().newPage();
    await app.close();
    site.control.behave();
    // Comes after the old page is closed. Otherwise its unanswered call would satisfy the poll
    // below, and the new page would not have to send anything.
    site.control.forgetRequests();
    await again.goto('/');
    await expect(screen(again, 'mainmenu')).toBeVisible();
    await expect.poll(() => site.control.calls()).toContain(finish);
    await expect((await openActivity(again, site, name)).getByRole('button', { name: 'Look at your answers' })).toBeVisible();
});

// Both ways out of the same moment: "Go on" leads to the result with the answer counted, "Start"
// to the first page of a new attempt.
for (const { button, shown } of [
    { button: 'Go on', shown: 'Correct answers: 1' },
    { button: 'Start', shown: 'Read this page' },
]) {
    test(`nobody is asked about an answer that is on its way, and "${button}" does what it says`, async ({ app, site }) => {
        await logInAs(app, site);
        const lesson = await openActivity(app, site, 'A lesson');
        const player = playerOf(app);
        await lesson.getByRole('button', { name: 'Start' }).click();
        await player.getByRole('button', { name: 'Go on' }).click();
        await player.getByLabel('True').check();
        // No dialog is answered here. If the app asked about the answer, the dialog would be in
        // the way and the second click would not get through.
        const leave = async () => {
            await player.getByRole('button', { name: 'Back' }).click();
            await lesson.getByRole('button', { name: button }).click();
        };
        const answer = () => player.getByRole('button', { name: 'Answer' }).click();
        await beforeAnswer(site, 'mod_lesson_process_page', answer, leave);
        await expect(player).toContainText(shown);
    });
}

test('a teacher looks at what a learner did', async ({ app, site }) => {
    await logInAs(app, site, 'teacher');
    const lesson = await openActivity(app, site, NIGHT);
    await lesson.getByRole('button', { name: 'Ivo Petrov' }).click();
    const report = app.locator('page-addon-mod-lesson-user-retake');
    await expect(report).toContainText('Grade: 0%');
    // Narrowed to the section of one page, so that the points of another can't satisfy the check.
    await expect(report.locator('section').filter({ hasText: 'On the chart' })).toContainText('Points earned: 0');
});

test('what a learner was writing is there again after the app was closed', async ({ app, context, site }) => {
    const name = 'Only once';
    const pages = [{ title: 'Tell us', kind: 'essay', contents: '<p>What did you see?</p>', answers: [{ text: '', score: 1 }] }];
    // The lesson is reduced to a single essay before the login, so that "Start" and "Go on" both
    // lead straight to the editor.
    site.control.changeModule(site.control.findModule(name), { settings: { pages } });
    await logInAs(app, site);
    const open = async (button: string) => {
        const lesson = await openActivity(app, site, name);
        await lesson.getByRole('button', { name: button }).click();
        await expect(playerOf(app).locator('[contenteditable=true]')).toBeVisible();

        return playerOf(app).locator('[contenteditable=true]');
    };
    await (await open('Start')).fill('Three seals.');
    // Nothing is pressed between writing and closing, so the text has to be stored without being
    // handed in.
    await app.close();
    // The variable itself is replaced, because `open` reads it at each call and would otherwise go
    // on using the closed page.
    app = await context.newPage();
    await app.goto('/');
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const text = await open('Go on');
    const player = playerOf(app);
    await expect(text).toContainText('Three seals.');
    await player.getByRole('button', { name: 'Answer', exact: true }).click();
    await expect(player).toContainText('Your teacher will read your text');
    await expect(player).toContainText('Three seals.');
});

test('an answer is not given up unasked for another page of the menu', async ({ app, site }) => {
    await logInAs(app, site);
    await (await openActivity(app, site, NIGHT)).getByRole('button', { name: 'Start' }).click();
    const player = playerOf(app);
    await player.getByRole('button', { name: 'The charts' }).click();
    const answer = player.getByLabel('Your answer');
    await answer.fill('5');
    // The dialog has to appear for this to get through, so both calls also prove that the app asks
    // before it leaves the page.
    const choose = async (button: string) => {
        await player.getByRole('button', { name: 'Pages' }).click();
        await app.locator('page-addon-mod-lesson-menu-modal ion-item[button]').first().click();
        await dialog(app).getByRole('button', { name: button, exact: true }).click();
    };
    await choose('Cancel');
    await expect(answer).toHaveValue('5');
    // Now the text is given up, and the first entry of the menu leads back to the page where the
    // lesson began.
    await choose('OK');
    await expect(player.getByRole('button', { name: 'The charts' })).toBeVisible();
});

test('a lesson goes on when its site falls silent', async ({ app, site }) => {
    await logInAs(app, site);
    const player = playerOf(app);
    const lesson = await openActivity(app, site, NIGHT);
    await lesson.getByRole('button', { name: 'Start' }).click();
    await player.getByRole('button', { name: 'The charts' }).click();
    await expect(player).toContainText('How deep is the water');
    // Stays in force until the end of the test, so the reply to the answer, leaving, and the next
    // page have to work without the site.
    site.control.fail('stall');
    await player.getByLabel('Your answer').fill('5');
    await player.getByRole('button', { name: 'Answer' }).click();
    // Requests give up after 30 seconds, people sooner.
    const timeout = 15_000;
    await expect(player).toContainText('Enough for your boat', { timeout });
    await player.getByRole('button', { name: 'Back' }).click();
    await lesson.getByRole('button', { name: 'Go on' }).click();
    await expect(player).toContainText('At low tide', { timeout });
});

test('whoever looks back over a lesson gets on after a wrong answer too, and is not asked about an essay that they left as it was', async ({
    app,
    site,
}) => {
    const name = 'Only once';
    const pages = [
        {
            title: 'The sea',
            kind: 'trueFalse',
            answers: [
                { text: 'True', score: 1 },
                { text: 'False', to: 'thisPage' },
            ],
        },
        { title: 'Tell us', kind: 'essay', contents: '<p>What did you see?</p>', answers: [{ text: '', score: 1 }] },
        {
            title: 'Done',
            kind: 'branchTable',
            answers: [
                { text: 'To my text', to: 'Tell us' },
                { text: 'The end', to: 'endOfLesson' },
            ],
        },
    ];
    // False leads back to its own page, so a learner who looks back and answers wrongly would be
    // kept there. The branch at the end gives a way back to an essay that is already written.
    site.control.changeModule(site.control.findModule(name), { settings: { pages, review: true } });
    await logInAs(app, site);
    const lesson = await openActivity(app, site, name);
    const player = playerOf(app);
    const press = (button: string) => player.getByRole('button', { name: button, exact: true }).click();
    const text = player.locator('[contenteditable=true]');
    await lesson.getByRole('button', { name: 'Start' }).click();
    await player.getByLabel('True').check();
    await press('Answer');
    await press('Continue');
    await text.fill('Three seals.');
    await press('Answer');
    await press('Continue');
    await press('To my text');
    await expect(text).toContainText('Three seals.');
    // The essay is open with its old text, unchanged. A question about unsaved text would block
    // the press on "Go on" that follows.
    await press('Back');
    await lesson.getByRole('button', { name: 'Go on' }).click();
    await expect(text).toContainText('Three seals.');
    await press('Answer');
    await press('Continue');
    await press('The end');

    await press('Look at your answers');
    await player.getByLabel('False').check();
    await press('Answer');
    await expect(player).toContainText('Would you like to try again?');
    // Goes past the jump of the wrong answer, which points to the same page, and on to the essay.
    await press('Go on to the next question');
    await expect(player).toContainText('What did you see?');
});

test('a lesson that was finished on the ferry waits until its teacher opens it again', async ({ app, context, site }) => {
    const name = 'Ten minutes to low tide';
    // 1 is a moment long past and closes the lesson at once; 0 takes the deadline away again.
    const setDeadline = (deadline: number) =>
        site.control.changeModule(site.control.findModule(name), { settings: { deadline } });
    await logInAs(app, site);
    const lesson = await openActivity(app, site, name);
    const player = playerOf(app);
    const press = (button: string) => player.getByRole('button', { name: button, exact: true }).click();
    await lesson.getByRole('button', { name: 'Start' }).click();
    await press('Go on');
    await press('Back');
    // The clock goes on, and is not that of an older start.
    await lesson
        .getByRole('button', { name: /Start|Go on/ })
        .first()
        .click();
    await expect(player.getByRole('timer')).toContainText(/0?9:/);
    await press('Back');
    await goOffline(app);
    await lesson
        .getByRole('button', { name: /Start|Go on/ })
        .first()
        .click();
    // Offline, the time left has to come from what the device knows. Eight is allowed too, because
    // real time has passed since the start.
    await expect(player.getByRole('timer')).toContainText(/0?[89]:/);
    await press('Go on');
    await player.getByLabel('True').check();
    await press('Answer');
    await press('Continue');
    await press('Back');
    // Closes the lesson before the connection is back, so that the app meets a closed lesson when
    // it first tries to send the answers.
    setDeadline(1);
    await context.setOffline(false);
    await expect(lesson).toContainText('This lesson closed on');
    await expect(lesson).toContainText('on this device');
    setDeadline(0);
    // The activity is left and opened again so that the app learns of the lifted deadline.
    // `lesson` still serves, as it looks for the page anew.
    await lesson.getByRole('button', { name: 'Back' }).click();
    await openActivity(app, site, name);
    await expect(lesson).not.toContainText('on this device');
    await expect(lesson).toContainText('Look at your answers');
});
