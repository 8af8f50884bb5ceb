// What pupils write in an exam or a timed lesson counts, however it ends, whatever the line does, and wherever they are then.
import type { BrowserContext, CDPSession, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { retakesAt } from '../demo-site/ws/mod_lesson/retakes.ts';
import { EXAM, readAttempt, turnAway } from './exams.ts';
import { appIsKept, dialog, expect, logInAs, openActivity, screen, test } from './support.ts';

/** Seconds, from the end: negative before it. */
interface Line {
    /**
     * Left out, the line never drops, and `up` then has no effect in behave(). Only leaving out
     * `down` means that: zero would still cut the line, right at the end.
     */
    down?: number;
    up?: number;
    /** How long the site takes over a hand-in. */
    slow?: number;
    /** What becomes of the next hand-in after the last word was written. */
    lost?: 'silence' | 'cut' | 'truncated';
}

/**
 * take() writes the last word seven seconds before the end. So `down: -12` has it written without
 * a line, while `down: -1` leaves about six seconds to send it. With `up: 4` the app is offline
 * from twelve seconds before the end to four seconds after it, and can't hand in on time.
 */
const lines: Record<string, Line> = {
    'all is well': {},
    'the site needs nine seconds': { slow: 9 },
    'a request gets lost': { lost: 'silence' },
    'a request breaks off': { lost: 'cut' },
    'a reply gets lost': { lost: 'truncated' },
    'the line is back just before the end': { down: -12, up: -1 },
    'the line is back just after the end': { down: -12, up: 4 },
    'the line is back half a minute later': { down: -12, up: 30 },
    'the line drops at the end': { down: -1, up: 12 },
};

/**
 * 'time is up' and 'quiz closes' have no case of their own in take(), which just waits for the
 * end. They differ in begin(): one ends by a time limit, the other by a closing time. The order
 * counts too, as it decides which place goes with which combination.
 */
const ends = [
    'handed in',
    'time is up',
    'quiz closes',
    'left early',
    'phone locked',
    'in another app',
    'app closed',
    'app closed late',
] as const;
type End = (typeof ends)[number];

/**
 * Listed in the order in which the loop over all combinations deals them out, so moving one
 * changes where the tests go.
 */
const places = ['quiz', 'attempt', 'course', 'home'] as const;
type Place = (typeof places)[number];

/** Seconds. */
const TIME = 26;

const player = (app: Page) => app.locator('page-addon-mod-quiz-player');
const quizPage = (app: Page) => screen(app, 'course-module-index');

/**
 * Opens the quiz, starts an attempt and gives the moment it ends, in milliseconds since the epoch,
 * which is what waitFor() takes. The time limit is set before the login, the closing time after
 * it, so that a slow login eats up none of it. With 26 seconds the quiz closes about 31 seconds
 * after that point, five of them being for getting to the first question.
 */
async function begin(app: Page, site: RunningDemoSite, end: End, isKept: boolean, time = TIME): Promise<number> {
    const questions = [[{ type: 'shortanswer', text: '<p>What joins two ropes?</p>', right: ['reef knot'] }]];
    const isClosing = end === 'quiz closes';
    const settings = { questions, timelimit: isClosing ? 0 : time, allowofflineattempts: isKept };
    site.control.changeModule(site.control.findModule(EXAM), { settings });
    await logInAs(app, site);
    await appIsKept(app);
    const timeclose = Math.ceil(Date.now() / 1000) + time + 5;
    if (isClosing) {
        site.control.changeModule(site.control.findModule(EXAM), { settings: { timeclose } });
    }
    const quiz = await openActivity(app, site, EXAM);
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    const form = app
        .locator('page-addon-mod-quiz-preflight-modal')
        .getByRole('button', { name: /^(Download|Start the attempt)$/ });
    const field = player(app).getByRole('textbox');
    // The form may or may not come before the question. isVisible() does not wait, so one of the
    // two has to be there before it is asked, and first() keeps the locator strict if both are.
    await expect(form.or(field).first()).toBeVisible();
    if (await form.isVisible()) {
        await form.click();
    }
    await expect(field).toBeVisible();

    // The start of the attempt is read from the site, so this has to come after the question is on
    // the screen. Both times are in seconds until here.
    return 1000 * (isClosing ? timeclose : readAttempt(site).started + time);
}

const back = (app: Page, page: string) =>
    screen(app, page).getByRole('button', { name: 'Back', exact: true }).click({ timeout: 5000 });

/**
 * The app may ask before it lets go of the attempt, or go straight back to the quiz. Waiting for
 * either makes the check with isVisible() below reliable.
 */
async function leave(app: Page): Promise<void> {
    await player(app).getByRole('button', { name: 'Back', exact: true }).click();
    const question = dialog(app).getByRole('button', { name: 'OK', exact: true });
    await expect(question.or(quizPage(app)).first()).toBeVisible();
    if (await question.isVisible()) {
        await question.click();
    }
}

/**
 * Goes past the only question to the summary, hands in and confirms. take() calls this five
 * seconds before the end, so the second press gives up after four seconds instead of waiting on
 * long after the end.
 */
async function handIn(app: Page): Promise<void> {
    await player(app).getByRole('button', { name: 'Next' }).click();
    await player(app).getByRole('button', { name: 'Hand in' }).click({ timeout: 4000 });
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
}

/**
 * Expects to begin on the quiz page with the player gone. 'quiz' stays there, 'attempt' opens the
 * first attempt, 'course' goes back once and 'home' twice, as it passes through both conditions.
 */
async function goTo(app: Page, place: Place): Promise<void> {
    await expect(player(app)).toHaveCount(0);
    await expect(quizPage(app)).toBeVisible();
    if (place === 'attempt') {
        await quizPage(app)
            .getByRole('button', { name: /^Attempt 1/ })
            .click({ timeout: 20_000 });
    } else if (place !== 'quiz') {
        await back(app, 'course-module-index');
    }
    if (place === 'home') {
        await back(app, 'course-section');
    }
}

/** Waits until so many seconds from an end in milliseconds. */
const waitFor = (end: number) => (seconds: number) =>
    new Promise<void>((resolve) => setTimeout(resolve, end + seconds * 1000 - Date.now()));

/** @param handIn The function that hands in. */
async function behave(
    context: BrowserContext,
    { control }: RunningDemoSite,
    { down, slow = 0, up = 0 }: Line,
    until: ReturnType<typeof waitFor>,
    handIn: string,
): Promise<void> {
    // Set before any waiting, so that the delay already holds for whatever is handed in before the
    // line drops.
    control.slow(slow * 1000, handIn);
    if (down !== undefined) {
        await until(down);
        // The whole context goes offline, not one page, so an app that is closed and opened again
        // meanwhile has no line either.
        await context.setOffline(true);
        await until(up);
        await context.setOffline(false);
    }
}

async function take(
    context: BrowserContext,
    first: Page,
    site: RunningDemoSite,
    { end, isKept, line, place }: { end: End; isKept: boolean; line: Line; place: Place },
): Promise<string[]> {
    // Replaced when the app is closed and opened again. The closures and checks below have to use
    // this one, not `first`.
    let app = first;
    const over = await begin(app, site, end, isKept);
    const until = waitFor(over);
    const log: string[] = [];
    // Times are seconds from the end, so the last word shows up as something like "-7.0 written".
    const note = (text: string) => log.push(`${((Date.now() - over) / 1000).toFixed(1)} ${text}`);
    const write = async () => {
        // Half the answer goes first. hasAll() looks for the exact text 'Reef knot', so an early
        // save of 'Reef' can't pass for the last word.
        await player(app).getByRole('textbox').fill('Reef');
        await until(-7);
        await player(app).getByRole('textbox').fill('Reef knot');
        note('written');
        // Armed only after the last word is in the field, so that a request sent before it can't
        // use up the single failure.
        if (line.lost) {
            site.control.fail(line.lost, 'mod_quiz_process_attempt', 1);
        }
        let frozen: CDPSession;
        switch (end) {
            case 'handed in':
                await until(-5);
                // A press that fails is noted and not thrown, so that the way to the chosen place
                // is still tried.
                await handIn(app).catch((error) => note(String(error).slice(0, 200)));
                break;
            case 'left early':
                await until(-5);
                await leave(app);
                break;
            case 'phone locked':
                await until(-4);
                // The page is frozen from four seconds before the end until fifteen after it, so
                // its own timers can't run when the time is up. It has to catch up once it is
                // active again.
                frozen = await context.newCDPSession(app);
                await frozen.send('Page.setWebLifecycleState', { state: 'frozen' });
                await until(15);
                await frozen.send('Page.setWebLifecycleState', { state: 'active' });
                break;
            case 'in another app':
                await until(-0.3);
                await turnAway(app, true);
                await until(2.5);
                await turnAway(app, false);
                break;
            case 'app closed':
            case 'app closed late':
                // Late means that it has tried to hand in, and that the line has just come back.
                await until(end === 'app closed' ? -5 : (line.up ?? 0) + 0.2);
                // A new page in the same context finds what the old one stored. With `up: 12`,
                // 'app closed late' closes at 12.2 seconds and opens again at 15; without `up` it
                // is 0.2 and 3. 'app closed' is away from five seconds before the end until two
                // after it.
                await app.close();
                await until(end === 'app closed' ? 2 : (line.up ?? 0) + 3);
                app = await context.newPage();
                await app.goto('/');
                await expect(screen(app, 'mainmenu')).toBeVisible();
                // The app already stands on its main menu, and goTo() would wait for a quiz page
                // that nobody opened.
                if (place === 'home') {
                    return;
                }
                await openActivity(app, site, EXAM);
                break;
            default:
                await until(0);
        }
        note('ended');
        await goTo(app, place);
        note(`at ${place}`);
    };
    const noteFailure = (error: unknown) => note(String(error));
    // Not awaited yet, because the line has to change while this goes on. The catch is attached at
    // once, so a failure lands in the log and awaiting `going` later can't throw.
    const going = write().catch(noteFailure);
    // It may go on after the answers are there.
    void behave(context, site, line, until, 'mod_quiz_process_attempt').catch(noteFailure);
    // Asks the site and not the app, so it works while the page is frozen or closed.
    const hasAll = () => readAttempt(site).answers.includes('Reef knot');
    // Stops when the last word has arrived, when the attempt is finished without it, or 70 seconds
    // after the end. Giving up counts as true as well, so that the log below can tell what
    // happened.
    await expect
        .poll(() => hasAll() || readAttempt(site).state === 'finished' || Date.now() > over + 70_000, { intervals: [250] })
        .toBe(true);
    note(`${readAttempt(site).state} ${readAttempt(site).answers}`);
    if (!hasAll()) {
        log.push(
            ...site.control
                .requests()
                .slice(-25)
                .map(({ functions, status }) => `${functions} ${status}`),
        );
        await app.screenshot({ path: test.info().outputPath('lost.png') });
    }
    // The answers may arrive while the app is still on its way to its place. Without this wait the
    // checks below could look at a page in between.
    await going;
    // Checked just for ends after which the app is still open on this quiz: it has to show the
    // attempt as finished, with no work listed as refused.
    if (hasAll() && place === 'quiz' && ['handed in', 'time is up', 'quiz closes', 'in another app'].includes(end)) {
        await expect(quizPage(app).getByText('Finished').or(app.locator('page-addon-mod-quiz-review')).first()).toBeVisible();
        await expect(quizPage(app).locator('core-refused-work section')).toHaveCount(0);
    }

    return hasAll() ? [] : log;
}

/** Each takes as long as an exam. By default those run that once lost the answers of a whole class, or of whoever left. */
const isUsual = (isKept: boolean, end: End, { lost, slow, up = 0 }: Line) =>
    isKept
        ? (end === 'time is up' && (!!slow || lost === 'silence' || [4, 12].includes(up))) ||
          (end === 'in another app' && up === 12)
        : end === 'left early' && up === 4;

/**
 * Counts skipped combinations too, so each keeps its place whether or not all are run. Nine lines
 * over four places shift the start by one for every end: 'time is up' with 'the site needs nine
 * seconds' has index 10 and gets 'course'. Kept and online get the same place, as they are 72
 * apart.
 */
let next = 0;
for (const isKept of [true, false]) {
    for (const end of ends) {
        for (const [name, line] of Object.entries(lines)) {
            const place = places[next++ % places.length];
            // Six of the 144 combinations run by default. Any text in the variable that isn't
            // empty runs them all.
            if (!process.env['E2E_EXAMS'] && !isUsual(isKept, end, line)) {
                continue;
            }
            test(`${isKept ? 'kept' : 'online'}, ${end}, ${name}, then ${place}`, async ({ app, context, site }) => {
                expect(await take(context, app, site, { end, isKept, line, place })).toEqual([]);
            });
        }
    }
}

/** What keeps somebody from hearing before the old end that there is more time. */
const delays = ['nothing', 'a dead line', 'a locked phone', 'a closed app'] as const;
/** Seconds, so that what the app hears as it begins is not news at the end. */
const LONGER = 45;

for (const isKept of [true, false]) {
    for (const delay of delays) {
        // By default the closed app is tried with answers kept on the device and the other delays
        // online, which makes four tests of eight.
        if (!process.env['E2E_EXAMS'] && isKept !== (delay === 'a closed app')) {
            continue;
        }
        test(`more time is there for all, ${isKept ? 'kept' : 'online'}, after ${delay}`, async ({
            app: first,
            context,
            site,
        }) => {
            let app = first;
            const until = waitFor(await begin(app, site, 'time is up', isKept, LONGER));
            const write = (text: string) => player(app).getByRole('textbox').fill(text);
            const isOffline = delay === 'a dead line' || delay === 'a closed app';
            await write('Reef');
            await until(-28);
            // The line goes before the site grants more time, so the app can't hear of it. The
            // last answer is then written without a line too.
            await context.setOffline(isOffline);
            const settings = { timelimit: LONGER + 600 };
            site.control.changeModule(site.control.findModule(EXAM), { settings });
            await write('Reef knot');
            if (delay === 'a locked phone') {
                const frozen = await context.newCDPSession(app);
                await frozen.send('Page.setWebLifecycleState', { state: 'frozen' });
                await until(5);
                await frozen.send('Page.setWebLifecycleState', { state: 'active' });
            }
            if (delay === 'a closed app') {
                await until(3);
                // The old end has passed and the line stays down for two more seconds, so the app
                // has to start without the site.
                await app.close();
                app = await context.newPage();
                await app.goto('/');
                await expect(screen(app, 'mainmenu')).toBeVisible();
            }
            // Returns at once if this moment has already passed, as it may have after the locked
            // phone or the closed app.
            await until(5);
            await context.setOffline(false);
            await until(15);
            expect(readAttempt(site).state).toBe('inprogress');

            if (!(await player(app).isVisible())) {
                const quiz = (await quizPage(app).isVisible()) ? quizPage(app) : await openActivity(app, site, EXAM);
                await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
            }
            // The limit is now 645 seconds, and about 60 have gone by fifteen seconds after the
            // old end. That leaves some 9:45, so there are about 45 seconds to get here before the
            // minutes change.
            await expect(player(app).getByRole('timer')).toContainText('00:09:');
            await expect(player(app).getByRole('textbox')).toHaveValue('Reef knot');
            await write('Reef knot, twice');
            await handIn(app);
            await expect.poll(() => readAttempt(site)).toMatchObject({ state: 'finished', answers: ['Reef knot, twice'] });
            await expect(app.locator('core-refused-work section')).toHaveCount(0);
        });
    }
}

for (const isKept of [true, false]) {
    for (const [name, line] of Object.entries(lines)) {
        // By default this leaves the line that is back four seconds after the end, once kept and
        // once online.
        if (!process.env['E2E_EXAMS'] && line.up !== 4) {
            continue;
        }
        test(`lesson, ${isKept ? 'kept' : 'online'}, time is up, ${name}`, async ({ app, context, site }) => {
            const title = 'Ten minutes to low tide';
            const id = site.control.findModule(title);
            site.control.changeModule(id, { settings: { timelimit: TIME, allowofflineattempts: isKept } });
            await logInAs(app, site);
            await appIsKept(app);
            const lesson = await openActivity(app, site, title);
            const page = app.locator('page-addon-mod-lesson-player');
            const press = (button: string) => page.getByRole('button', { name: button, exact: true }).click();
            await lesson.getByRole('button', { name: 'Start' }).click();
            await press('Go on');
            await page.getByLabel('True').check();
            const { state } = site.control['site'];
            // Looks up the last retake anew at each call, so it sees answers that come in later.
            // There has to be one, so the lesson must have been started.
            const find = () => retakesAt(state, state.modules.get(id)!).at(-1)!;
            const over = (find().started + TIME) * 1000;
            const until = waitFor(over);
            if (line.lost) {
                site.control.fail(line.lost, 'mod_lesson_process_page', 1);
            }
            void behave(context, site, line, until, 'mod_lesson_process_page').catch(() => undefined);
            await until(-6);
            // Six seconds before the end. With `down: -12` the line is already gone, so the answer
            // has to wait for it to come back.
            await press('Answer');
            await expect.poll(() => find().given.length > 0 || Date.now() > over + 70_000).toBe(true);
            // Exactly one: the answer must not be lost, nor counted twice when it is sent again
            // after a lost reply.
            expect(find().given).toHaveLength(1);
        });
    }
}
