// People close an app to get the line back. What they had typed in an exam by then counts, or stays readable.
import type { Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { EXAM, EXAM_TIME, getAttempt, openExam, player } from './exams.ts';
import { expect, logInAs, openActivity, screen, test } from './support.ts';

/** What the app offers to programs that drive it. */
declare const appProvider: { forceOffline: boolean };

const refused = (app: Page) => app.locator('page-core-course-module-index core-refused-work');

/** What the site shows of the exam: while it is taken, or afterwards. */
async function read(site: RunningDemoSite, page = 0): Promise<string> {
    const { id: attemptid, state } = await getAttempt(site);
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
    site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 1 } });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await app.evaluate(() => void (appProvider.forceOffline = true));
    await player(app).getByRole('textbox').fill('Reef knot');
    await player(app).getByLabel('Bowline').check();
    // By now the app has tried in vain.
    await expect(player(app)).toContainText('not saved yet');
}

async function closeApp(app: Page): Promise<Page> {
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
    await openExam(again, site, 'Go on with your attempt');
    await expect(player(again).getByRole('textbox')).toHaveValue('Reef knot');
    await expect(player(again).getByLabel('Bowline')).toBeChecked();
    await player(again).getByRole('button', { name: 'Next' }).click();
    await expect(player(again).getByText('Draw your course')).toBeVisible();
    await expect(refused(again).locator('section')).toHaveCount(0);
});

test('what was typed without a line counts when the app is back seconds after the end', async ({ app, site }) => {
    await answerWithoutLine(app, site);
    const { timestart } = await getAttempt(site);
    const again = await closeApp(app);
    const lead = Math.ceil(timestart + EXAM_TIME + 10 - Date.now() / 1000);
    site.control.setClock(lead);
    await again.clock.install({ time: Date.now() + lead * 1000 });
    await start(again);
    await expect.poll(() => site.control.calls()).toContain('mod_quiz_process_attempt');
    expect(await read(site)).toContain('Reef knot');
});

test('what was typed without a line stays readable when the exam is over', async ({ app, site }) => {
    await answerWithoutLine(app, site);
    const again = await closeApp(app);
    const timeclose = Math.floor(Date.now() / 1000) - 120;
    site.control.changeModule(site.control.findModule(EXAM), { settings: { timeclose } });
    await start(again);
    await openActivity(again, site, EXAM);
    await expect(refused(again)).toContainText('closed');
    await expect(refused(again)).toContainText('Reef knot');
    await expect(refused(again)).toContainText('Bowline');
});

for (const isOnlySaved of [true, false]) {
    test(`what was ${isOnlySaved ? 'saved' : 'handed in'} on another device since is newer, and the older answer stays readable`, async ({
        app,
        site,
    }) => {
        await answerWithoutLine(app, site);
        const { id: attemptid } = await getAttempt(site);
        const [, name] = /name="(q\d+:\d+_answer)" [^>]*type="text"|type="text"[^>]* name="(q\d+:\d+_answer)"/
            .exec(await read(site))!
            .filter(Boolean);
        const data = [
            { name: name.replace('_answer', '_:sequencecheck'), value: '1' },
            { name, value: 'Bowline, twice' },
        ];
        const call = `mod_quiz_${isOnlySaved ? 'save' : 'process'}_attempt`;
        await site.control.act('student', call, { attemptid, data, preflightdata: [] });
        const again = await closeApp(app);
        await start(again);
        await openActivity(again, site, EXAM);
        await expect(refused(again)).toContainText('answered on another device');
        await expect(refused(again)).toContainText('Reef knot');
        expect(await read(site)).toContain('Bowline, twice');
    });
}

test('a photo on its way up, and the text beside it, are in the essay after the app was closed', async ({ app, site }) => {
    site.control.changeModule(site.control.findModule(EXAM), { settings: { autosaveperiod: 1 } });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await player(app).getByRole('button', { name: 'Next' }).click();
    await expect(player(app).getByText('Draw your course')).toBeVisible();
    site.control.fail('silence', '/webservice/upload.php');
    await player(app).getByRole('button', { name: 'Add file' }).click();
    const choosing = app.waitForEvent('filechooser');
    await app.locator('ion-action-sheet').last().getByRole('button', { name: 'Choose a file' }).click();
    await (await choosing).setFiles({ name: 'chart.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(300_000, 'chart') });
    await expect(player(app).getByText('chart.jpg')).toBeVisible();
    await player(app).getByRole('textbox').fill('North, for the wind.');
    // Answers wait for no file.
    await expect.poll(() => read(site, 1)).toContain('North, for the wind.');
    const again = await closeApp(app);
    site.control.behave();
    await start(again);
    await openExam(again, site, 'Go on with your attempt');
    await expect(player(again).getByText('chart.jpg')).toBeVisible();
    await expect(player(again).getByRole('textbox')).toHaveValue('North, for the wind.');
});
