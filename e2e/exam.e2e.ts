/*
 * Drives a timed exam through the browser against the demo site and then asks that site what it
 * recorded, so a flow passes on what was stored or marked and not only on what the screen says.
 * Flows that jump in time install a fake page clock before the app loads, open the exam, and move
 * page clock and site clock by hand; the others run in real time against delays and failures set
 * through `site.control`. Several flows hold requests back with routes or open a second browser
 * context as another device. The attempt must be finished before `getRecord` has anything to give,
 * whereas `readAttempt` looks at it without closing it.
 */
import type { Browser, Page, Route } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { addPhoto, EXAM, letTimeEnd, openExam, player, readAttempt, turnAway } from './exams.ts';
import { dialog, expect, logInAs, openActivity, test, useDemoSite } from './support.ts';

/**
 * Positions in the list that `getRecord` returns, counted from zero. The first page of the exam
 * holds entries 0 and 1, the tick for “Bowline” and this text field; the essay on the next page is
 * entry 2.
 */
const ROPES = 1;
const DRAWING = 2;

const next = (app: Page) => player(app).getByRole('button', { name: 'Next' });

/**
 * A new context shares no storage or session with the `page` fixture, which is what makes it a
 * second device: it has to pass the introduction and log in by itself. The caller closes it
 * through `phone.context().close()`.
 */
async function openOtherDevice(browser: Browser, site: RunningDemoSite): Promise<Page> {
    const context = await browser.newContext();
    // The context has to know the demo site before its first page loads anything.
    await useDemoSite(context, site);
    const app = await context.newPage();
    await app.goto('/');
    await app.getByRole('button', { name: 'Skip' }).click();
    await logInAs(app, site);

    return app;
}

/** What the site has of the attempt once that is over. */
async function getRecord(site: RunningDemoSite) {
    const { quizzes } = (await site.control.act('student', 'mod_quiz_get_quizzes_by_courses')) as {
        quizzes: { id: number; name: string }[];
    };
    const quizid = quizzes.find(({ name }) => name === EXAM)!.id;
    const { attempts } = (await site.control.act('student', 'mod_quiz_get_user_attempts', { quizid, status: 'finished' })) as {
        attempts: { id: number }[];
    };
    // Without a finished attempt the list is empty, so an index such as `record[ROPES]` gives
    // undefined and the flow fails there instead of reading an attempt that is still open.
    if (!attempts.length) {
        return [];
    }
    const { questions } = (await site.control.act('student', 'mod_quiz_get_attempt_review', { attemptid: attempts[0].id })) as {
        questions: { state: string; html: string; responsefileareas?: { area: string; files: { filename: string }[] }[] }[];
    };

    return questions.map(({ html, responsefileareas, state }) => ({
        state,
        html,
        files: responsefileareas?.find(({ area }) => area === 'attachments')?.files.map(({ filename }) => filename) ?? [],
    }));
}

/** Begins the exam with a clock that the flow can set. */
async function startByClock(page: Page, site: RunningDemoSite): Promise<void> {
    // The clock has to be in place before the app loads, or timers that the app sets at its start
    // would run on real time and ignore later jumps. `letTimeEnd` relies on it too.
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    await openExam(page, site, 'Start the quiz');
}

test('a device that was left behind takes nothing back that was answered on another', async ({ page, site, browser }) => {
    await startByClock(page, site);
    // Only the tick is set here. The text field of the same page stays empty on the computer, and
    // the phone fills it, so the two devices hold different halves of one page.
    await player(page).getByLabel('Bowline').check();

    const phone = await openOtherDevice(browser, site);
    await openExam(phone, site, 'Go on with your attempt');
    await player(phone).getByRole('textbox').fill('Reef knot');
    await next(phone).click();
    await expect(player(phone).getByText('Draw your course')).toBeVisible();

    // The computer turns the page after the phone has done so, with its own text field still
    // empty. Were that emptiness taken for an answer, “Reef knot” would be gone and the second
    // state below would not be right.
    await next(page).click();
    await expect(player(page).getByText('Draw your course')).toBeVisible();
    await player(phone).getByRole('textbox').fill('North, for the wind.');
    await next(phone).click();
    await expect(player(phone).getByRole('button', { name: 'Hand in' })).toBeVisible();

    // The time runs out on the computer, where nobody has touched this page.
    await letTimeEnd(page, site);
    await expect(page.locator('page-addon-mod-quiz-review')).toBeVisible();
    const record = await getRecord(site);
    // One state depends on the tick from the computer and the other on the text from the phone, so
    // both being right shows that neither device undid the other.
    expect(record.slice(0, 2).map(({ state }) => state)).toEqual(['gradedright', 'gradedright']);
    expect(record[DRAWING].html).toContain('North, for the wind.');
    await phone.context().close();
});

test('an older answer that could not be saved in time gives way to a newer one of another device', async ({
    page,
    site,
    browser,
}) => {
    await startByClock(page, site);
    // Offline before anything is answered, so that both answers exist on the computer alone while
    // the phone writes its own text into the same field.
    await page.context().setOffline(true);
    await player(page).getByRole('textbox').fill('A bowline');
    await player(page).getByLabel('Bowline').check();

    const phone = await openOtherDevice(browser, site);
    await openExam(phone, site, 'Go on with your attempt');
    await player(phone).getByRole('textbox').fill('Reef knot');
    await next(phone).click();
    await expect(player(phone).getByText('Draw your course')).toBeVisible();

    // The computer has a connection again, and saves by itself.
    await page.context().setOffline(false);
    // `runFor` fires each timer that falls due on the way, as often as it is due, where
    // `fastForward` would fire it once at most. The app thus gets over a minute of its regular
    // saving.
    await page.clock.runFor(70_000);
    await expect(dialog(page)).toContainText('answered on another device');
    await letTimeEnd(page, site);
    await expect(page.locator('page-addon-mod-quiz-review')).toBeVisible();
    // The text was answered on both devices and the tick only on the computer. Both are right only
    // if the conflict is settled for each question and not for the whole page.
    expect((await getRecord(site)).slice(0, 2).map(({ state }) => state)).toEqual(['gradedright', 'gradedright']);
    await phone.context().close();
});

test('what is typed to the last second is marked, on a site that is slow, loses answers and closes attempts by itself', async ({
    app,
    site,
}) => {
    // By hand: a site that takes 20 seconds, and the last two minutes.
    const isFull = !!process.env['E2E_EXAM'];
    // Delay in milliseconds, time limit in seconds. The short run keeps the relation of slow site
    // to short exam but ends in about half a minute.
    const [delay, timelimit] = isFull ? [20_000, 120] : [1500, 30];
    site.control.changeModule(site.control.findModule(EXAM), { settings: { timelimit } });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    // Delay and failures start only once the exam is open, so that logging in and starting use up
    // none of the time limit.
    site.control.slow(delay);
    site.control.fail('truncated', '/webservice/rest/server.php', Infinity, 3);

    const field = player(app).getByRole('textbox');
    let typed = '';
    const started = Date.now();
    // The number makes each text different, so the record shows exactly which state of the field
    // arrived last. The loop ends when the field disappears or sits in something inert.
    for (let count = 1; await field.isVisible(); count++) {
        const text = `Reef knot ${count}`;
        // Once the time is up nothing can be typed any more.
        const isTaken = await field
            .evaluate((element: HTMLInputElement, value) => {
                if (element.closest('[inert]')) {
                    return false;
                }
                element.value = value;
                element.dispatchEvent(new Event('input', { bubbles: true }));

                return true;
            }, text)
            .catch(() => false);
        if (!isTaken) {
            break;
        }
        // Remembered only after the page took it, so `typed` never names a text that was refused.
        typed = text;
        await app.waitForTimeout(200);
    }
    const typedFor = Date.now() - started;
    await expect(player(app)).toHaveCount(0);
    // Two figures for the report: how long typing was possible, and how long it took until the
    // player had closed.
    test.info().annotations.push({ type: 'seconds', description: `${typedFor / 1000}, ${(Date.now() - started) / 1000}` });
    // The delays and failures are lifted before the record is read.
    site.control.behave();
    const record = await getRecord(site);
    // The quotation marks belong to the check: without them “Reef knot 1” would also be found in
    // “Reef knot 12”, and an older text could pass for the last one.
    expect(record[ROPES].html).toContain(`"${typed}"`);
    await expect(app.locator('core-refused-work section')).toHaveCount(0);
});

for (const allowofflineattempts of [false, true]) {
    test(`who turns a page in the last seconds loses no answer, on a slow site too (${allowofflineattempts ? 'answers stay on the device' : 'online'})`, async ({
        app,
        site,
    }) => {
        // Each call gives a list with one question, and each list becomes a page of its own, so
        // “Next” leads from the first question to the second.
        const ask = (text: string) => [{ type: 'shortanswer', text, right: ['knot'] }];
        const settings = { questions: [ask('What joins two ropes?'), ask('And what holds on a pole?')], timelimit: 20 };
        site.control.changeModule(site.control.findModule(EXAM), { settings: { ...settings, allowofflineattempts } });
        await logInAs(app, site);
        await openExam(app, site, 'Start the quiz');
        await player(app).getByRole('textbox').fill('Reef knot');
        // Waits in real time until 2 to 6 seconds are left. Since the next call is held for 8
        // seconds, even 6 seconds on the timer put its arrival about 2 seconds after the end.
        await expect(player(app).getByRole('timer')).toContainText(/00:00:0[2-6]/);
        // The site hears after the end which page is on screen, and of the answers even later.
        site.control.slow(8000, 'mod_quiz_view_attempt');
        await next(app).click();
        await expect(player(app)).toContainText('on a pole');
        await player(app).getByRole('textbox').fill('Clove hitch');
        // Set only once the second page is on screen, so that turning the page is not held up by
        // it but what is handed in afterwards is.
        site.control.slow(9000, 'mod_quiz_process_attempt');
        // Polls with `readAttempt`, because a question to the site through `getRecord` could
        // itself close the attempt and so produce the state that is waited for.
        await expect.poll(() => readAttempt(site).state).toBe('finished');
        expect(readAttempt(site).answers).toEqual(['Reef knot', 'Clove hitch']);
    });
}

test('answers that come after the site has closed an attempt are kept at hand, and nobody is told that they arrived', async ({
    page,
    site,
}) => {
    await startByClock(page, site);
    await player(page).getByLabel('Bowline').check();
    await player(page).getByRole('textbox').fill('Reef knot');
    // The site's closing time moves to two minutes ago while the exam is open in the app, which
    // hears nothing of it. The value is in whole seconds, as the site keeps its times.
    site.control.changeModule(site.control.findModule(EXAM), { settings: { timeclose: Math.floor(Date.now() / 1000) - 120 } });
    // The lid of the computer was shut meanwhile.
    await page.clock.fastForward('01:00:30');

    await expect(player(page)).toHaveCount(0);
    const notice = page.locator('page-core-course-module-index core-refused-work');
    await expect(notice).toContainText('did not take them');
    await expect(notice).toContainText('Reef knot');
    // The attempt is finished, but the answer is not in it: that is why the notice has to keep
    // “Reef knot” and must not report it as delivered.
    expect((await getRecord(site))[ROPES].state).toBe('gaveup');
});

for (const isOver of [false, true]) {
    test(`who goes back on a dead line ${isOver ? 'when the time is up' : 'during an exam'} is let go unasked, and the answers follow`, async ({
        page,
        site,
    }) => {
        await startByClock(page, site);
        await player(page).getByRole('textbox').fill('Reef knot');
        // The handler neither continues nor aborts the request, so the app gets no answer and no
        // error either. That is harder than being offline, where a request fails at once.
        await page.route(/server\.php/, () => undefined);
        if (isOver) {
            await letTimeEnd(page, site);
        }
        await player(page).getByRole('button', { name: 'Back', exact: true }).click();
        // No dialog is answered between the tap and this line, so a question to the user would
        // keep the player open and fail the flow. The wait is longer because the app may first try
        // to send.
        await expect(player(page)).toHaveCount(0, { timeout: 20_000 });
        // From here new requests get through. The answer must then arrive without anyone opening
        // the exam again.
        await page.unroute(/server\.php/);
        await expect.poll(() => readAttempt(site).answers).toContain('Reef knot');
    });
}

for (const isAsleep of [false, true]) {
    test(`who is given more time ${isAsleep ? 'while the phone sleeps over the end' : 'in the last minutes'} goes on with it, and hands in when that is over`, async ({
        page,
        site,
    }) => {
        await startByClock(page, site);
        // 4200 seconds are ten minutes more than the 3600 the app started with. The app has to
        // learn of it from the site, as nothing on the page has changed.
        site.control.changeModule(site.control.findModule(EXAM), { settings: { timelimit: 4200 } });
        if (isAsleep) {
            const now = await page.evaluate(() => Date.now());
            site.control.setClock(3620);
            // `setSystemTime` changes the time without firing timers, like a phone that sleeps. At
            // 3620 seconds the old end is 20 seconds past, and 4200 - 3620 leaves 9:40, which the
            // timer check expects. The `focus` event then stands for the waking up.
            await page.clock.setSystemTime(now + 3_620_000);
            await page.evaluate(() => dispatchEvent(new Event('focus')));
        } else {
            // 59:15 is 3555 seconds, 45 before the old end. With the new limit 645 seconds are
            // left, so the timer shows 10:45. The site's clock goes first, so that it already
            // agrees when the jump makes the app ask.
            site.control.setClock(3555);
            await page.clock.fastForward('59:15');
        }
        await expect(player(page).getByRole('timer')).toContainText(isAsleep ? '00:09:' : '00:10:');

        await page.clock.fastForward('05:00');
        // Both clocks have moved by 300 seconds: 3620 + 300 is 3920, and 3555 + 300 is 3855. That
        // leaves 280 or 345 seconds before the text is written.
        site.control.setClock(isAsleep ? 3920 : 3855);
        await player(page).getByRole('textbox').fill('Reef knot');
        // The new end is no longer the last minute.
        await page.clock.runFor(70_000);
        await expect
            .poll(() => site.control.requests().some(({ functions }) => functions.includes('mod_quiz_save_attempt')))
            .toBe(true);
        // After the 70 seconds above, 210 or 275 were left, so six minutes pass the new end in
        // both cases.
        await page.clock.fastForward('06:00');
        await expect(page.locator('page-addon-mod-quiz-review')).toBeVisible();
        expect((await getRecord(site))[ROPES].state).toBe('gradedright');
    });
}

test('six photos go up while the essay is written, and hold no answer back at the end', async ({ page, site }) => {
    await startByClock(page, site);
    await next(page).click();
    const names = Array.from({ length: 6 }, (_, index) => `page-${index + 1}.jpg`);
    let uploads = 0;
    page.on('requestfinished', (request) => {
        // `requestfinished` comes only after the response has been received, so this counts
        // uploads that are through and not those that have begun. The condition adds 1 or 0.
        uploads += Number(request.method() === 'POST' && request.url().includes('/webservice/upload.php'));
    });
    const countHandIns = () =>
        site.control.requests().filter(({ functions }) => functions.includes('mod_quiz_process_attempt')).length;
    await expect(player(page).getByText('Draw your course')).toBeVisible();
    // Counted only now, because turning the first page may have handed something in already, and
    // that must not pass for the hand-in of the photos.
    const before = countHandIns();
    for (const name of names) {
        await addPhoto(page, name);
        if (name === names[2]) {
            // The first three are handed in on the way, and the others come into the same place.
            await expect.poll(() => uploads).toBe(3);
            await expect.poll(countHandIns).toBeGreaterThan(before);
        }
    }
    await expect.poll(() => uploads).toBe(6);

    // A seventh hangs.
    site.control.fail('silence', '/webservice/upload.php');
    await addPhoto(page, 'too-late.jpg');
    await player(page).getByRole('textbox').fill('North, for the wind.');
    await next(page).click();
    // Where the start was slow, the app asks the site first whether the time is up, and learns by that when it is.
    await expect(async () => {
        await page.clock.fastForward('01:00:05');
        await expect(player(page)).toHaveCount(0, { timeout: 20_000 });
    }).toPass();
    // The quiz says that it is missing, and keeps it.
    await expect(page.locator('page-core-course-module-index core-refused-work')).toContainText('too-late.jpg');
    const { files, html } = (await getRecord(site))[DRAWING];
    expect(html).toContain('North, for the wind.');
    // Sorted, since the order of the files is not what is tested. The exact match also rules out a
    // photo that was stored twice when the second three joined the first.
    expect(files.sort()).toEqual(names);
});

test('who taps “Next” while photos go up hears how far they are, and stays to write on or to take one away', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await next(app).click();
    const question = player(app).getByText('Draw your course');
    await expect(question).toBeVisible();
    // Each photo waits until it is let through.
    const waiting: (() => void)[] = [];
    await app.route(/upload\.php/, async (route) => {
        await new Promise<void>((resolve) => waiting.push(resolve));
        await route.continue();
    });
    const letThrough = async () => {
        await expect.poll(() => waiting.length).toBe(1);
        waiting.pop()!();
    };
    const countHandIns = () =>
        site.control.requests().filter(({ functions }) => functions.includes('mod_quiz_process_attempt')).length;
    const progress = player(app).getByRole('status').getByText('Uploading');

    await addPhoto(app, 'right.jpg');
    await addPhoto(app, 'wrong.jpg');
    await next(app).click();
    await expect(progress).toBeVisible();
    // Writing calls the waiting page turn off: the progress disappears, and the essay stays on
    // screen although both photos are still held.
    await player(app).getByRole('textbox').fill('North, for the wind.');
    await expect(progress).toHaveCount(0);

    await next(app).click();
    await expect(progress).toBeVisible();
    await player(app).getByRole('button', { name: 'All questions' }).click();
    // Question 3 is the essay itself, as the names count from one. Choosing it in the list also
    // calls off the turn.
    await app.locator('page-addon-mod-quiz-navigation').getByRole('button', { name: /3/ }).click();
    await expect(progress).toHaveCount(0);

    await next(app).click();
    await letThrough();
    // One of two photos is up, hence 50%. The other is deleted next while the turn still waits for
    // it.
    await expect(progress).toContainText('50%');
    await player(app).locator('core-local-file', { hasText: 'wrong.jpg' }).getByRole('button', { name: 'Delete' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(player(app).getByText('wrong.jpg')).toHaveCount(0);
    await expect(progress).toHaveCount(0);
    // Read before the held upload is released, so the increase below can only come from a hand-in
    // that follows. The question must still be there then: the deletion ended the turn, and a
    // finished upload must not revive it.
    const before = countHandIns();
    await letThrough();
    await expect.poll(countHandIns).toBeGreaterThan(before);
    await expect(question).toBeVisible();

    // A tap on nothing is no work.
    await addPhoto(app, 'last.jpg');
    await next(app).click();
    // A tap on plain text must not call off the turn, unlike writing or deleting. The “Hand in”
    // button below appears only if the turn went through after the upload.
    await question.click();
    await letThrough();
    await player(app).getByRole('button', { name: 'Hand in' }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(app.locator('page-addon-mod-quiz-review')).toBeVisible();
    const { files, html } = (await getRecord(site))[DRAWING];
    expect(html).toContain('North, for the wind.');
    expect(files.sort()).toEqual(['last.jpg', 'right.jpg']);
});

test('what is written while a photo is handed in counts, also when the site answers only after the end', async ({
    page,
    site,
}) => {
    await startByClock(page, site);
    await next(page).click();
    await expect(player(page).getByText('Draw your course')).toBeVisible();

    const [taken, over] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
    const isHandIn = (route: Route) => route.request().url().includes('mod_quiz_process_attempt');
    let count = 0;
    await page.route(/server\.php/, async (route) => {
        // Holds the first hand-in only. For that one `count++` gives 0 and the code goes on below;
        // for the second it gives 1 and the request passes. Other requests never reach the
        // counter, because `||` stops before it.
        if (!isHandIn(route) || count++) {
            await route.continue();

            return;
        }
        // `fetch` carries the request to the site and brings back its answer, which the page does
        // not see yet. The site therefore has the photo while the app still waits.
        const response = await route.fetch();
        taken.resolve();
        await over.promise;
        await route.fulfill({ response });
    });
    await addPhoto(page, 'chart.jpg');
    await taken.promise;
    // Written after the site took the essay without this text, so it needs a second hand-in that
    // does not wait for the answer to the first.
    await player(page).getByRole('textbox').fill('North, for the wind.');
    await letTimeEnd(page, site);
    await expect(page.locator('page-addon-mod-quiz-review')).toBeVisible();
    const { files, html } = (await getRecord(site))[DRAWING];
    expect(html).toContain('North, for the wind.');
    expect(files).toEqual(['chart.jpg']);
    // Released only after the record was read, which shows that the end did not depend on the late
    // answer. It also lets the route handler finish.
    over.resolve();
});

test('a photo is in the essay as soon as it is up, also if the phone was locked right after it was taken', async ({
    app,
    site,
}) => {
    // With an hour between automatic saves, none of them can bring the photo into the essay during
    // this flow.
    site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 3600 } });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await next(app).click();
    await expect(player(app).getByText('Draw your course')).toBeVisible();
    const count = () => site.control.requests().filter(({ functions }) => functions.includes('mod_quiz_process_attempt')).length;
    const before = count();
    // Two seconds leave time to hide the page before the upload is through, so what follows the
    // upload has to happen in the background.
    site.control.slow(2000, '/webservice/upload.php');
    await addPhoto(app, 'chart.jpg');
    // Hidden pages get no frames.
    await app.evaluate(() => void (window.requestAnimationFrame = () => 0));
    await turnAway(app);
    await expect.poll(count).toBeGreaterThan(before);
    await app.reload();
    await openExam(app, site, 'Go on with your attempt');
    await expect(player(app).getByText('chart.jpg')).toBeVisible();
});

test('an assignment that reaches a slow site seconds too late says so, and keeps the text', async ({ app, site }) => {
    const letter = 'A letter to the harbour master';
    await logInAs(app, site);
    const assignment = await openActivity(app, site, letter);
    await assignment.getByRole('button', { name: 'Add your work' }).click();
    const editor = app.locator('page-addon-mod-assign-edit');
    await editor.locator('[contenteditable=true]').fill('Dear harbour master, one second to go.');
    // The work leaves in time, and is there when that is over.
    await app.route(/server\.php/, async (route) => {
        if (route.request().url().includes('mod_assign_save_submission')) {
            const cutoffdate = Math.floor(Date.now() / 1000) - 1;
            // The deadline moves while the request is held in the route, so the app sent it under
            // the old one and the site judges it by the new one.
            site.control.changeModule(site.control.findModule(letter), { settings: { cutoffdate } });
        }
        await route.continue();
    });
    await editor.getByRole('button', { name: 'Save', exact: true }).click();
    await expect(dialog(app)).toContainText('takes no more submissions');
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(editor).toContainText('one second to go');
    await editor.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(assignment.locator('core-refused-work')).toContainText('one second to go');
    // The site has no submission, so the text shown above it comes from what the app kept.
    await expect(assignment).toContainText('Nothing handed in yet');
});

for (const goesOn of [false, true]) {
    test(`photos from the phone and the text of the computer make one essay, ${goesOn ? 'also if both go on' : 'handed in one after the other'}`, async ({
        page,
        site,
        browser,
    }) => {
        await page.clock.install();
        await page.goto('/');
        await page.getByRole('button', { name: 'Skip' }).click();
        await logInAs(page, site);
        // The saving period has to change between logging in and opening the exam, which is why
        // this flow does not use `startByClock`.
        site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 1 } });
        await openExam(page, site, 'Start the quiz');
        await next(page).click();
        await expect(player(page).getByText('Draw your course')).toBeVisible();
        const phone = await openOtherDevice(browser, site);
        await openExam(phone, site, 'Go on with your attempt');
        await expect(player(phone).getByText('Draw your course')).toBeVisible();

        const count = (name: string) => site.control.requests().filter(({ functions }) => functions.includes(name)).length;
        await player(page).getByRole('textbox').fill('North, for the wind.');
        await page.clock.runFor(10_000);
        // The text must be with the site before the phone adds its photo. The phone opened the
        // essay while it was empty, so it could otherwise put that emptiness over the text.
        await expect.poll(() => count('mod_quiz_save_attempt')).toBeGreaterThan(0);
        const handedIn = count('mod_quiz_process_attempt');
        await addPhoto(phone, 'chart.jpg');
        if (goesOn) {
            // The phone hands in its photo by itself here, and the computer writes on with a page
            // that knows nothing of it.
            await expect.poll(() => count('mod_quiz_process_attempt')).toBeGreaterThan(handedIn);
            await player(page).getByRole('textbox').fill('North, for the wind. Then home.');
        } else {
            await next(phone).click();
            await expect(player(phone).getByRole('button', { name: 'Hand in' })).toBeVisible();
        }
        await next(page).click();
        await player(page).getByRole('button', { name: 'Hand in' }).click();
        await dialog(page).getByRole('button', { name: 'OK', exact: true }).click();
        await expect(page.locator('page-addon-mod-quiz-review')).toBeVisible();
        const { files, html } = (await getRecord(site))[DRAWING];
        expect(html).toContain(goesOn ? 'Then home.' : 'North, for the wind.');
        // The computer hands in last and never had the photo, so its list of files must not
        // replace that of the phone.
        expect(files).toEqual(['chart.jpg']);
        await phone.context().close();
    });
}
