// What the flows about exams share.
import { expect, type Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { attemptsOf } from '../demo-site/ws/mod_quiz/attempts.ts';
import { addFile, openActivity } from './support.ts';

export const EXAM = 'The skipper’s exam';
/** Seconds. */
export const EXAM_TIME = 3600;

export async function getAttempt(site: RunningDemoSite): Promise<{ id: number; state: string; timestart: number }> {
    const { quizzes } = (await site.control.act('student', 'mod_quiz_get_quizzes_by_courses')) as {
        quizzes: { id: number; name: string }[];
    };
    const quizid = quizzes.find(({ name }) => name === EXAM)!.id;
    const { attempts } = (await site.control.act('student', 'mod_quiz_get_user_attempts', { quizid, status: 'all' })) as {
        attempts: { id: number; state: string; timestart: number }[];
    };

    return attempts[0];
}

/** Completes when the app has asked the site for nothing for a while, and waits for nothing that a quiz has to say. */
export async function awaitQuiet(site: RunningDemoSite): Promise<void> {
    let heard = -1;
    const isQuiet = () => {
        const before = heard;
        const requests = site.control.requests();
        heard = requests.length;
        const isOnItsWay = requests.some(
            ({ functions, status }) => !status && functions.length && functions.every((name) => name.startsWith('mod_quiz_')),
        );

        return heard === before && !isOnItsWay;
    };
    await expect.poll(isQuiet, { intervals: [2000] }).toBe(true);
}

/**
 * Moves the clocks of app and site to just after the end of an attempt. The site takes what was on its way for a minute, and closes what
 * it is asked anything about.
 */
export async function letTimeEnd(app: Page, site: RunningDemoSite): Promise<void> {
    // What left long before the end comes before it, and not, as the clocks jump, after it.
    await awaitQuiet(site);
    const { timestart } = await getAttempt(site);
    const lead = await app.evaluate((now) => Date.now() - now, Date.now());
    const left = Math.ceil(timestart + EXAM_TIME + 2 - (Date.now() + lead) / 1000);
    site.control.setClock(Math.round(lead / 1000) + left);
    await app.clock.fastForward(left * 1000);
}

/** What the site has of the last attempt. To ask it would close one whose time is up. */
export function readAttempt({ control }: RunningDemoSite): { state: string; started: number; answers: string[] } {
    const { state, started, slots } = attemptsOf(control['site'].state)
        .filter(({ module }) => module === control.findModule(EXAM))
        .at(-1)!;

    return { state, started, answers: slots.flatMap(({ answers, saved }) => Object.values(saved ?? answers)) };
}

export const player = (app: Page) => app.locator('page-addon-mod-quiz-player');

/** Opens the exam with one of the buttons of its page. */
export async function openExam(app: Page, site: RunningDemoSite, button: string): Promise<void> {
    const quiz = await openActivity(app, site, EXAM);
    await quiz.getByRole('button', { name: button }).click();
    // A time limit is a thing to agree to.
    const form = app
        .locator('page-addon-mod-quiz-preflight-modal')
        .getByRole('button', { name: /^(Download|Start the attempt)$/ });
    await expect(form.or(player(app).getByRole('timer')).first()).toBeVisible();
    if (await form.isVisible()) {
        await form.click();
    }
    await expect(player(app).getByRole('timer')).toBeVisible();
}

/** Has people look at another app, or come back from it. */
export const turnAway = (app: Page, isAway = true) =>
    app.evaluate((value) => {
        Object.defineProperty(document, 'hidden', { value, configurable: true });
        document.dispatchEvent(new Event('visibilitychange'));
    }, isAway);

/** Adds a photo to the essay on screen. */
export const addPhoto = (app: Page, name: string) =>
    addFile(player(app), name, { mimeType: 'image/jpeg', buffer: Buffer.alloc(300_000, name) });
