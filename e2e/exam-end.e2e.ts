// What stands on the screen when the time is up is what the site has, whatever happened before.
import type { Page } from '@playwright/test';

import { allKinds } from '../demo-site/quiz/all-kinds.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';
import { awaitQuiet, EXAM, EXAM_TIME, getAttempt, letTimeEnd, player, readAttempt } from './exams.ts';
import { expect, followLink, logInAs, openActivity, screen, test } from './support.ts';

const MINUTE = 70;

const questions = [
    [
        { type: 'multichoice', text: '<p>What floats?</p>', choices: ['Cork', 'Lead', 'Ice'], right: [0, 2] },
        { type: 'shortanswer', text: '<p>What joins two ropes?</p>', right: ['reef knot'] },
        { type: 'shortanswer', text: '<p>What holds on a pole?</p>', right: ['clove hitch'] },
        { type: 'shortanswer', text: '<p>How long is a rope of \\(2a\\)?</p>', right: ['long'] },
        allKinds.flat().find(({ type }) => type === 'ddimageortext')!,
    ],
];

async function open(app: Page, site: RunningDemoSite, button: string, begin?: () => unknown): Promise<void> {
    const quiz = await openActivity(app, site, EXAM);
    await quiz.getByRole('button', { name: button }).click();
    const form = app
        .locator('page-addon-mod-quiz-preflight-modal')
        .getByRole('button', { name: /^(Download|Start the attempt)$/ });
    await expect(form.or(player(app).getByRole('timer')).first()).toBeVisible();
    if (await form.isVisible()) {
        // What leads to the attempt is there by now.
        begin?.();
        await form.click();
    }
    await expect(player(app).getByRole('timer')).toBeVisible();
    await expect(player(app).getByLabel('Cork')).toBeVisible();
}

/** Starts an exam that the site abandons if it is not handed in, on a phone whose clock can be set. */
async function start(app: Page, site: RunningDemoSite, isOffline: boolean, begin?: () => unknown): Promise<void> {
    const settings = { questions, timelimit: EXAM_TIME, overduehandling: 'autoabandon', allowofflineattempts: isOffline };
    site.control.changeModule(site.control.findModule(EXAM), { settings });
    await app.clock.install();
    await app.goto('/');
    await app.getByRole('button', { name: 'Skip' }).click();
    await logInAs(app, site);
    await open(app, site, 'Start the quiz', begin);
}

/** Goes on with the exam after the app was loaded again. */
async function startAnew(app: Page, site: RunningDemoSite): Promise<void> {
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await open(app, site, 'Go on with your attempt');
}

/** Which answers the site has once the attempt is over. */
async function getAnswers(site: RunningDemoSite): Promise<string[]> {
    const { id: attemptid, state } = await getAttempt(site);
    if (state !== 'finished') {
        return [state];
    }
    const review = (await site.control.act('student', 'mod_quiz_get_attempt_review', { attemptid })) as {
        questions: { html: string }[];
    };

    return review.questions.flatMap(({ html }) => [
        ...[...html.matchAll(/ checked[^>]*>\s*<label[^>]*>([^<]*)</g)].map(([, label]) => label),
        ...[...html.matchAll(/type="text"[^>]*value="([^"]*)"/g)].map(([, text]) => text),
    ]);
}

const [ROPES, POLE] = [0, 1];
const write = (app: Page, field: number, text: string) => player(app).getByRole('textbox').nth(field).fill(text);

async function readSomething(app: Page, site: RunningDemoSite): Promise<void> {
    const name = 'Why there are tides';
    const reading = screen(app, 'course-module-index').filter({ has: app.locator('ion-title', { hasText: name }) });
    await followLink(app, site.control.findAddress(name), reading);
    await reading.getByRole('button', { name: 'Back' }).click();
    await screen(app, 'course-section').getByRole('button', { name: 'Back' }).click();
    await expect(player(app).getByLabel('Lead')).toBeVisible();
}

function holdBack(site: RunningDemoSite): void {
    site.control.fail('silence', 'slope.svg');
    site.control.fail('silence', 'core_filters_get_available_in_context');
}

/** Lets a minute pass here and there: what is written is saved. */
async function waitForSaving(app: Page, site: RunningDemoSite): Promise<void> {
    site.control.setClock(MINUTE);
    await app.clock.runFor(MINUTE * 1000);
}

interface Story {
    /** Before the attempt. */
    begin?(site: RunningDemoSite, isOffline: boolean): unknown;
    /** When a box is ticked by mistake, and half a word is written. */
    goOn?(app: Page, site: RunningDemoSite): Promise<void>;
}

/** What happens before the end. */
const stories: Record<string, Story> = {
    'the app was started anew': {
        async goOn(app, site) {
            // What is on the device is there at once, and the site has it within a minute.
            await waitForSaving(app, site);
            await expect(player(app).getByRole('progressbar')).toHaveCount(0);
            await startAnew(app, site);
            await expect(player(app).getByLabel('Lead')).toBeChecked();
        },
    },
    'a link led to a reading and back': { goOn: readSomething },
    'a reply got lost': {
        async goOn(app, site) {
            site.control.fail('truncated', 'mod_quiz_save_attempt', 1);
            site.control.fail('truncated', 'mod_quiz_process_attempt', 1);
            await waitForSaving(app, site);
        },
    },
    'the phone was locked': {
        async goOn(app, site) {
            const asks = () =>
                site.control.requests().filter(({ functions }) => functions.includes('mod_quiz_process_attempt')).length;
            const before = asks();
            const now = await app.evaluate(() => Date.now());
            // While it sleeps nothing runs but its clock.
            site.control.setClock(Math.round((now - Date.now()) / 1000) + 600);
            await app.clock.setSystemTime(now + 600_000);
            await app.evaluate(() => dispatchEvent(new Event('focus')));
            await expect.poll(asks).toBeGreaterThan(before);
        },
    },
    'a picture never came': {
        // What is answered offline was downloaded before, and is read again once the site has the answers.
        begin: (site, isOffline) => isOffline || holdBack(site),
        async goOn(app, site) {
            holdBack(site);
            await readSomething(app, site);
        },
    },
};

for (const isOffline of [false, true]) {
    for (const [name, { begin, goOn }] of Object.entries(stories)) {
        test(`what was on the screen counts when ${name} (${isOffline ? 'answers stay on the device' : 'online'})`, async ({
            page,
            site,
        }) => {
            await start(page, site, isOffline, () => begin?.(site, isOffline));
            await player(page).getByLabel('Lead').check();
            await write(page, ROPES, 'Reef');
            await goOn?.(page, site);
            await player(page).getByLabel('Lead').uncheck();
            await write(page, ROPES, 'Reef knot');
            await write(page, POLE, 'Clove hitch');

            await letTimeEnd(page, site);
            await expect(player(page)).toHaveCount(0);
            await expect.poll(() => getAnswers(site)).toEqual(['Reef knot', 'Clove hitch', '']);
        });
    }
}

/** Why nobody can tell when the phone wakes whether it slept, or its clock was set. Gives by how many seconds its clock is wrong. */
const doubts: Record<string, (app: Page, site: RunningDemoSite) => Promise<number>> = {
    'the site told its time only before the app was started anew': async (app, site) => {
        site.control.fail('error500', 'mod_quiz_process_attempt');
        await startAnew(app, site);
        await awaitQuiet(site);
        site.control.behave();
        // Nor does it with its answers.
        site.control.header('Access-Control-Expose-Headers', 'Retry-After');

        return 0;
    },
    'its clock was set wrong': async (app, site) => {
        const lead = 600;
        const wrong = readAttempt(site).started + EXAM_TIME - 8 - lead - Date.now() / 1000;
        site.control.setClock(lead);
        await app.clock.setSystemTime(Date.now() + (lead + wrong) * 1000);
        // By that clock the time runs out in some seconds, but nobody loses any.
        await expect(player(app).getByRole('timer')).toContainText(/00:4[89]:/);

        return wrong;
    },
};

for (const isOffline of [false, true]) {
    for (const [doubt, begin] of Object.entries(doubts)) {
        test(`an exam counts when the phone wakes just after the end, though ${doubt} (${isOffline ? 'answers stay on the device' : 'online'})`, async ({
            page,
            site,
        }) => {
            await start(page, site, isOffline);
            const wrong = await begin(page, site);
            await write(page, ROPES, 'Reef knot');

            await awaitQuiet(site);
            const lead = Math.round(readAttempt(site).started + EXAM_TIME + 10 - Date.now() / 1000);
            site.control.setClock(lead);
            await page.clock.setSystemTime(Date.now() + (lead + wrong) * 1000);
            await expect(player(page)).toHaveCount(0);
            expect(readAttempt(site)).toMatchObject({ state: 'finished', answers: expect.arrayContaining(['Reef knot']) });
        });
    }
}
