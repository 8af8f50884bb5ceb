// People close an app to get the line back. What they had typed in an exam by then counts, or stays readable.
import type { Page } from '@playwright/test';

import { harbour } from '../demo-site/quiz/harbour.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';
import { context } from '../demo-site/state.ts';
import { attemptsOf } from '../demo-site/ws/mod_quiz/attempts.ts';
import { addPhoto, EXAM, EXAM_TIME, getAttempt, openExam, player } from './exams.ts';
import { dialog, expect, logInAs, openActivity, screen, test } from './support.ts';

/** What the app offers to programs that drive it. */
declare const appProvider: { forceOffline: boolean };

/** The place of the essay among the questions. */
const ESSAY = 2;

/**
 * The app's list of answers that the site did not take, as shown on the activity's page. The
 * player has one of its own, which some tests look up separately.
 */
const refused = (app: Page) => app.locator('page-core-course-module-index core-refused-work');

/** What the site shows of the exam: while it is taken, or afterwards. */
async function read(site: RunningDemoSite, page = 0): Promise<string> {
    const { id: attemptid, state } = await getAttempt(site);
    // The two services are told apart by the state of the attempt, so callers can use the same
    // check before and after the end. The page counts from 0: the essay, on the second page, is
    // read with 1.
    const [call, data] =
        state === 'inprogress'
            ? ['mod_quiz_get_attempt_data', { attemptid, page, preflightdata: [] }]
            : ['mod_quiz_get_attempt_review', { attemptid, page }];
    const { questions } = (await site.control.act('student', call as string, data as Record<string, unknown>)) as {
        questions: { html: string }[];
    };

    return questions.map(({ html }) => html).join();
}

/** Begins the exam, loses the line, and answers. */
async function answerWithoutLine(app: Page, site: RunningDemoSite): Promise<void> {
    // The short autosave period has to be set before the exam is opened, so that the app soon
    // tries to save and reports that it could not.
    site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 1 } });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    // This cuts off the app alone. The test can still reach the site, which lets it read the
    // attempt or answer from elsewhere in the meantime.
    await app.evaluate(() => void (appProvider.forceOffline = true));
    await player(app).getByRole('textbox').fill('Reef knot');
    await player(app).getByLabel('Bowline').check();
    // By now the app has tried in vain.
    await expect(player(app)).toContainText('not saved yet');
}

async function closeApp(app: Page): Promise<Page> {
    // The new page shares the browser context, so what the app stored is still there, while
    // everything it held in memory goes with the old page. That includes forceOffline, which was
    // set on the old page's object.
    const again = await app.context().newPage();
    await app.close();

    return again;
}

async function start(app: Page): Promise<void> {
    await app.goto('/');
    await expect(screen(app, 'mainmenu')).toBeVisible();
}

test('what was typed without a line reaches the site when the app is back, and the exam goes on with it', async ({
    app,
    site,
}) => {
    await answerWithoutLine(app, site);
    const again = await closeApp(app);
    await start(again);
    // Nobody has opened the exam yet.
    await expect.poll(() => read(site)).toContain('Reef knot');
    // Until here the app has merely been started, so the answer left the device without the exam
    // being opened. Going on with the attempt must now show the same answers.
    await openExam(again, site, 'Go on with your attempt');
    await expect(player(again).getByRole('textbox')).toHaveValue('Reef knot');
    await expect(player(again).getByLabel('Bowline')).toBeChecked();
    await player(again).getByRole('button', { name: 'Next' }).click();
    await expect(player(again).getByText('Draw your course')).toBeVisible();
    await expect(refused(again).locator('section')).toHaveCount(0);
});

// The outcome has to be the same under both settings: the attempt is finished and the late answer
// is in it.
for (const overduehandling of ['autosubmit', 'autoabandon']) {
    test(`what was typed without a line counts when the app is back seconds after the end (${overduehandling})`, async ({
        app,
        site,
    }) => {
        site.control.changeModule(site.control.findModule(EXAM), { settings: { overduehandling } });
        await answerWithoutLine(app, site);
        const { timestart } = await getAttempt(site);
        const again = await closeApp(app);
        // Aims ten seconds past the end of the attempt. If an exam of 600 seconds began 5 seconds
        // ago, the lead is -5 + 600 + 10 = 605 seconds, rounded up to a whole one.
        const lead = Math.ceil(timestart + EXAM_TIME + 10 - Date.now() / 1000);
        site.control.setClock(lead);
        // The browser takes milliseconds and gets the same lead as the site, so that both agree on
        // the time. It has to be installed before the app loads, or its first steps would still
        // run on the real clock.
        await again.clock.install({ time: Date.now() + lead * 1000 });
        await start(again);
        // Once the call has arrived, the answers and the state are read directly, without polling.
        await expect.poll(() => site.control.calls()).toContain('mod_quiz_process_attempt');
        expect(await read(site)).toContain('Reef knot');
        expect((await getAttempt(site)).state).toBe('finished');
    });
}

test('what was typed without a line stays readable when the exam is over', async ({ app, site }) => {
    await answerWithoutLine(app, site);
    const again = await closeApp(app);
    // The exam closes two minutes ago, but this is set after the app was closed, since the attempt
    // had to be begun while the exam was still open.
    const timeclose = Math.floor(Date.now() / 1000) - 120;
    site.control.changeModule(site.control.findModule(EXAM), { settings: { timeclose } });
    await start(again);
    await openActivity(again, site, EXAM);
    await expect(refused(again)).toContainText('closed');
    await expect(refused(again)).toContainText('Reef knot');
    await expect(refused(again)).toContainText('Bowline');
});

test('an exam is handed in although the app was closed before the site heard of it', async ({ app, site }) => {
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await player(app).getByLabel('Bowline').check();
    await player(app).getByRole('button', { name: 'Next' }).click();
    await expect(player(app).getByText('Draw your course')).toBeVisible();
    await player(app).getByRole('button', { name: 'Next' }).click();
    await player(app).getByRole('button', { name: 'Hand in' }).click();
    // Emptying the log keeps an earlier call of the same name from satisfying the poll below. The
    // failure is set just before the confirmation, so that it hits the handing in and not the
    // pages before it.
    site.control.forgetRequests();
    site.control.fail('silence', 'mod_quiz_process_attempt');
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect.poll(() => site.control.calls()).toContain('mod_quiz_process_attempt');
    const again = await closeApp(app);
    site.control.behave();
    // The site must still hold the attempt as open here. Otherwise the state reached after the
    // restart would not show that the app handed it in again.
    expect((await getAttempt(site)).state).toBe('inprogress');
    await start(again);
    await expect.poll(async () => (await getAttempt(site)).state).toBe('finished');
    await openActivity(again, site, EXAM);
    await expect(refused(again).locator('section')).toHaveCount(0);
});

/** Types another answer on another device. */
async function answerElsewhere(site: RunningDemoSite, how: 'save' | 'process'): Promise<void> {
    const { id: attemptid } = await getAttempt(site);
    // The two attributes may come in either order, so the pattern has two groups, one of which
    // stays undefined. For type="text" name="q12:1_answer" the match is [whole, undefined,
    // q12:1_answer], and the filter moves the name to index 1.
    const [, name] = /name="(q\d+:\d+_answer)" [^>]*type="text"|type="text"[^>]* name="(q\d+:\d+_answer)"/
        .exec(await read(site))!
        .filter(Boolean);
    // From q12:1_answer the first name becomes q12:1_:sequencecheck. Its value is fixed at 1 and
    // not read from the page, so this helper is for a question that nobody has handed in yet.
    const data = [
        { name: name.replace('_answer', '_:sequencecheck'), value: '1' },
        { name, value: 'Bowline, twice' },
    ];
    await site.control.act('student', `mod_quiz_${how}_attempt`, { attemptid, data, preflightdata: [] });
}

for (const isOnlySaved of [true, false]) {
    test(`what was ${isOnlySaved ? 'saved' : 'handed in'} on another device since is newer, and the older answer stays readable`, async ({
        app,
        site,
    }) => {
        // The order matters: the answer in the app is typed first, so the one from the other
        // device is the newer and has to win.
        await answerWithoutLine(app, site);
        await answerElsewhere(site, isOnlySaved ? 'save' : 'process');
        const again = await closeApp(app);
        await start(again);
        const quiz = await openActivity(again, site, EXAM);
        await expect(refused(again)).toContainText('answered on another device');
        await expect(refused(again)).toContainText('Reef knot');
        expect(await read(site)).toContain('Bowline, twice');
        await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
        // The player shows the newer answer in the field and the older one beside it, so nothing
        // typed is lost from sight.
        await expect(player(again).getByRole('textbox')).toHaveValue('Bowline, twice');
        await expect(player(again).locator('core-refused-work')).toContainText('Reef knot');
    });
}

/** What the site has of the essay by now. To ask it would not show what was only saved. */
function readEssay({ control }: RunningDemoSite): { text: string; photos: string[] } {
    // This looks into the state of the demo site itself. The last attempt at this exam is taken,
    // and there has to be one, or the next line fails.
    const attempt = attemptsOf(control['site'].state).findLast(({ module }) => module === control.findModule(EXAM))!;
    const { answers, saved } = attempt.slots[ESSAY];
    // What was saved since takes the place of what was handed in as a whole. The two are not
    // merged, so a saved entry without attachments counts as having no photos.
    const { answer = '', attachments = '' } = saved ?? answers;

    // Takes the words that are followed by a space: "chart.jpg a, tides.jpg b" gives chart.jpg and
    // tides.jpg. File names must therefore contain no space. Sorting makes the order of upload
    // irrelevant, so expected lists have to be in alphabetical order.
    return { text: answer, photos: attachments.match(/[^ ,]+(?= )/g)?.sort() ?? [] };
}

async function openEssay(app: Page, site: RunningDemoSite): Promise<void> {
    site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 1 } });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await player(app).getByRole('button', { name: 'Next' }).click();
    await expect(player(app).getByText('Draw your course')).toBeVisible();
}

/**
 * Serves both as the target of failures and as the exact path by which uploads are counted.
 */
const UPLOAD = '/webservice/upload.php';

/** What happens to an essay before the app is closed, and which photos belong to it then. */
const stories: Record<string, { before(app: Page, site: RunningDemoSite): Promise<void>; photos: string[] }> = {
    'was handed in, and nobody heard of it': {
        async before(app, site) {
            site.control.fail('truncated', 'mod_quiz_process_attempt');
            await addPhoto(app, 'chart.jpg');
            // The photo is on the site although the app gets no proper answer, so sending it again
            // after the restart could double it.
            await expect.poll(() => readEssay(site).photos).toEqual(['chart.jpg']);
        },
        photos: ['chart.jpg'],
    },
    'was there already when the next one hung': {
        async before(app, site) {
            await addPhoto(app, 'chart.jpg');
            await expect.poll(() => readEssay(site).photos).toEqual(['chart.jpg']);
            // Set only after the first photo has arrived, so that the second one is what hangs.
            site.control.fail('silence', UPLOAD);
            await addPhoto(app, 'tides.jpg');
        },
        photos: ['chart.jpg', 'tides.jpg'],
    },
    'was replaced, and nobody heard of it': {
        async before(app, site) {
            await addPhoto(app, 'blurred.jpg');
            await expect.poll(() => readEssay(site).photos).toEqual(['blurred.jpg']);
            // From here on the app hears nothing back about the deletion or the new photo. The
            // replaced photo must not return after the restart.
            site.control.fail('silence', 'mod_quiz_process_attempt');
            await player(app)
                .getByRole('button', { name: /^Delete/ })
                .click();
            await dialog(app).getByRole('button', { name: 'Delete' }).click();
            await expect(player(app).getByText('blurred.jpg')).toHaveCount(0);
            await addPhoto(app, 'chart.jpg');
        },
        photos: ['chart.jpg'],
    },
};

for (const [name, { before, photos }] of Object.entries(stories)) {
    test(`after the app was closed an essay has each photo once where the first one ${name}`, async ({ app, site }) => {
        await openEssay(app, site);
        await before(app, site);
        await player(app).getByRole('textbox').fill('North, for the wind.');
        // With an autosave period of 1, three seconds leave time for attempts to save while the
        // failure still stands.
        await app.waitForTimeout(3000);
        const again = await closeApp(app);
        // The failure is lifted after the old page is gone, so that the recovery is left to the
        // restarted app.
        site.control.behave();
        await start(again);
        await openExam(again, site, 'Go on with your attempt');
        await expect(player(again).getByRole('textbox')).toHaveValue('North, for the wind.');
        await player(again).getByRole('button', { name: 'Next' }).click();
        await expect(player(again).getByRole('button', { name: 'Hand in' })).toBeVisible();
        // The lists are compared as a whole, so a photo that was sent twice fails here just like
        // one that is missing.
        expect(readEssay(site)).toEqual({ text: 'North, for the wind.', photos });
        await expect(refused(again).locator('section')).toHaveCount(0);
    });
}

/** Opens the exam while a photo that was left is on its way, in vain. Later ones get through. */
async function goOnDuringUpload(app: Page, site: RunningDemoSite): Promise<void> {
    const quiz = await openActivity(app, site, EXAM);
    // Callers need a failure on uploads in force and a log emptied after the app was closed. An
    // older upload in the log would end this wait before the restarted app has sent anything.
    await expect.poll(() => site.control.requests().filter(({ path }) => path === UPLOAD).length).toBeGreaterThan(0);
    site.control.behave();
    await quiz.getByRole('button', { name: 'Go on with your attempt' }).click();
}

for (const [how, failure] of [
    ['hangs', 'silence'],
    ['breaks off', 'cut'],
] as const) {
    test(`an exam opens at once while its photo ${how}, with it and the last words, which are there already`, async ({
        app,
        site,
    }) => {
        await openEssay(app, site);
        site.control.fail(failure, UPLOAD);
        await addPhoto(app, 'chart.jpg');
        // The line is cut after the photo was added and before the text is typed, so both are left
        // on the device when the app closes.
        await app.evaluate(() => void (appProvider.forceOffline = true));
        await player(app).getByRole('textbox').fill('North, for the wind.');
        await expect(player(app)).toContainText('not saved yet');
        const again = await closeApp(app);
        site.control.forgetRequests();
        await start(again);
        // The words have to arrive while the upload still fails, so they may not wait for the
        // photo.
        await expect.poll(() => readEssay(site).text).toBe('North, for the wind.');
        await goOnDuringUpload(again, site);
        await expect(player(again).getByText('chart.jpg')).toBeVisible({ timeout: 20_000 });
        await player(again).getByRole('textbox').fill('North, for the wind. Then home.');
        await expect.poll(() => readEssay(site)).toEqual({ text: 'North, for the wind. Then home.', photos: ['chart.jpg'] });
    });
}

/** Has the essay take pictures in its text, and the pupil begin it on a computer, with one. */
async function drawOnComputer(site: RunningDemoSite): Promise<void> {
    const { id: attemptid } = await getAttempt(site);
    // The user's number is needed for the context in the address of the draft file. It is taken
    // from the attempt, so the picture belongs to whoever sits the exam.
    const { user } = attemptsOf(site.control['site'].state).find(({ id }) => id === attemptid)!;
    const [, field] = /name="(q\d+:\d+_answer)"/.exec(await read(site, 1))!;
    const draft = site.control.fillDraft('student', {
        '/my map.svg': '<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"/>',
    });
    // The file is stored as "my map.svg", and the address has the space as %20. The expected text
    // further down keeps that spelling.
    const picture = `${site.url}/draftfile.php/${context.user(user)}/user/draft/${draft}/my%20map.svg`;
    // With a field q12:3_answer the names are q12:3_answer, q12:3_answerformat,
    // q12:3_answer:itemid and q12:3_:sequencecheck. The item id ties the text to the draft that
    // holds its picture.
    const answers = {
        [`${field}`]: `<p>Out. <img src="${picture}" alt="My map"></p>`,
        [`${field}format`]: 1,
        [`${field}:itemid`]: draft,
        [field.replace('answer', ':sequencecheck')]: 1,
    };
    const data = Object.entries(answers).map(([name, value]) => ({ name, value: String(value) }));
    await site.control.act('student', 'mod_quiz_process_attempt', { attemptid, data, preflightdata: [] });
}

for (const [what, photos, isOpened] of [
    ['the last words of an essay with a picture in its text leave as the app starts', [], false],
    ['the photo of an essay with a picture in its text leaves as the app starts', ['chart.jpg'], false],
    ['an essay with a picture in its text opens with its photo and the last words', ['chart.jpg'], true],
] as const) {
    test(what, async ({ app, site }) => {
        const [first, [essay]] = harbour[EXAM];
        // The essay is copied with another format, so the shared exam that other tests use stays
        // as it is.
        const questions = [first, [{ ...essay, format: 'editorfilepicker' }]];
        site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 1, questions } });
        await logInAs(app, site);
        await openExam(app, site, 'Start the quiz');
        // This happens while the app is still on the first page, so the app meets the text with
        // the picture when it turns to the second.
        await drawOnComputer(site);
        await player(app).getByRole('button', { name: 'Next' }).click();
        const editor = (page: Page) => player(page).locator('[contenteditable=true]');
        const write = async (words: string) => {
            // Each piece goes in front of what is there: "Out." becomes "North. Out." and later
            // "Then North. Out.", which tells the online and the offline part apart.
            await editor(app).press('ControlOrMeta+Home');
            await editor(app).pressSequentially(words);
        };
        await expect(editor(app).getByAltText('My map')).toBeVisible();
        site.control.fail('silence', UPLOAD);
        for (const photo of photos) {
            await addPhoto(app, photo);
        }
        await write('North. ');
        // The first words have to reach the site even while a photo hangs. What comes after this
        // is typed without a line.
        await expect.poll(() => readEssay(site).text).toContain('North. Out.');
        await app.evaluate(() => void (appProvider.forceOffline = true));
        await write('Then ');
        await expect(player(app)).toContainText('not saved yet');
        const again = await closeApp(app);
        site.control.forgetRequests();
        // Where the exam is to be opened during the upload, the failure has to outlast the start,
        // and goOnDuringUpload lifts it.
        if (!isOpened) {
            site.control.behave();
        }
        await start(again);
        if (isOpened) {
            await goOnDuringUpload(again, site);
            await expect(player(again).getByText('chart.jpg')).toBeVisible();
            await expect(editor(again)).toContainText('Then North. Out.');
            await expect(editor(again).getByAltText('My map')).toBeVisible();
        }
        // The picture must be stored with the placeholder in place of the draft address, which
        // shows that the text was sent along with its draft and not as bare HTML.
        await expect
            .poll(() => readEssay(site))
            .toEqual({
                text: expect.stringMatching(/Then North\. Out\. <img src="@@PLUGINFILE@@\/my%20map\.svg"/),
                photos,
            });
        await expect(refused(again).locator('section')).toHaveCount(0);
    });
}

test('who goes on with an exam while its photo waits reads which answer had to give way', async ({ app, site }) => {
    // Flattening puts the questions on one page, so the text answer and the essay's photo are
    // waiting together. There is then more than one text box, hence the first() below.
    const questions = [harbour[EXAM].flat()];
    site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 1, questions } });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    site.control.fail('silence', UPLOAD);
    await addPhoto(app, 'chart.jpg');
    await app.evaluate(() => void (appProvider.forceOffline = true));
    await player(app).getByRole('textbox').first().fill('Reef knot');
    await expect(player(app)).toContainText('not saved yet');
    await answerElsewhere(site, 'process');
    const again = await closeApp(app);
    site.control.forgetRequests();
    await start(again);
    await goOnDuringUpload(again, site);
    await expect(player(again).locator('core-refused-work')).toContainText('Reef knot');
    // The newer answer stands in the field, and the photo of the other question must still arrive:
    // one refused answer may not hold up the rest of the page.
    await expect(player(again).getByRole('textbox').first()).toHaveValue('Bowline, twice');
    await expect.poll(() => readEssay(site).photos).toEqual(['chart.jpg']);
});
