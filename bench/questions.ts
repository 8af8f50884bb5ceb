// A page of 50 questions, from the moment when it is there until all of them can be answered.
import type { Page, Request } from 'playwright-core';

import { allKinds } from '../demo-site/quiz/all-kinds.ts';
import { bank } from '../demo-site/quiz/bank.ts';
import { startDemoSite } from '../demo-site/server.ts';
import { logIn } from './log-in.ts';
import type { Benchmark, Sample } from './measure.ts';

/** The bank of the demo site gets them for it. */
const QUIZ = 'Do you know the tides?';

/** As a phone of some years ago compares with this machine. */
const SLOWDOWN = 4;

/** What quizzes ask most: things to tick, to choose and to type. */
const usual = allKinds.slice(0, 2).flat();
const questions = Array.from({ length: 50 }, (_, index) => usual[index % usual.length]);

/** When all questions of the page on screen can be answered, in milliseconds since 1970. */
function whenReady(page: Page, question: string): Promise<number> {
    return page.evaluate(
        ([selector, count]) =>
            new Promise<number>((resolve) => {
                const look = (): void => {
                    const shown = [...document.querySelectorAll(selector)].filter(
                        (element) =>
                            element
                                .querySelector('input:not([type=hidden]), select, .qtext, core-format-text:not(:empty)')
                                ?.getClientRects().length,
                    );
                    requestAnimationFrame(
                        shown.length === count ? () => resolve(performance.timeOrigin + performance.now()) : look,
                    );
                };
                look();
            }),
        [question, questions.length] as const,
    );
}

/** Puts the same questions into an empty page, as their site wrote them. */
function insert(page: Page, html: string): Promise<number> {
    return page.evaluate(
        (text) =>
            new Promise<number>((resolve) => {
                const start = performance.now();
                document.body.innerHTML = text;
                document.body.getBoundingClientRect();
                requestAnimationFrame(() => resolve(performance.now() - start));
            }),
        html,
    );
}

export const benchQuestions: Benchmark = async ({ page, url, runs }) => {
    const demo = await startDemoSite({ port: 0, quiet: true });
    const plain = await page.context().newPage();
    const samples: Sample[] = [];
    try {
        bank[QUIZ] = [questions];
        await logIn(page, url, demo.url, 'student');
        const { quizzes } = (await demo.control.act('student', 'mod_quiz_get_quizzes_by_courses')) as {
            quizzes: { id: number; name: string }[];
        };
        const quizid = quizzes.find(({ name }) => name === QUIZ)!.id;
        const { attempt } = (await demo.control.act('student', 'mod_quiz_start_attempt', { quizid })) as {
            attempt: { id: number };
        };
        const data = (await demo.control.act('student', 'mod_quiz_get_attempt_data', { attemptid: attempt.id, page: 0 })) as {
            questions: { html: string }[];
        };
        const html = data.questions.map((question) => question.html).join('');
        const sessions = await Promise.all([page, plain].map((target) => target.context().newCDPSession(target)));
        const slowDown = (rate: number) =>
            Promise.all(sessions.map((session) => session.send('Emulation.setCPUThrottlingRate', { rate })));

        for (let run = -1; run < runs; run++) {
            await plain.bringToFront();
            await plain.goto('about:blank');
            await slowDown(SLOWDOWN);
            const baseline = await insert(plain, html);
            await slowDown(1);
            await page.bringToFront();
            await page.goto(url);
            await page.locator('core-nav .ion-page').first().waitFor();
            await page.evaluate(
                (address) => window.handleOpenURL!(`quenlarkapp://link=${address}`),
                demo.control.findAddress(QUIZ),
            );
            const start = page.getByRole('button', { name: 'Go on with your attempt' });
            await start.waitFor();
            await slowDown(SLOWDOWN);
            const arrival = page.waitForEvent(
                'requestfinished',
                (request: Request) => !!request.postData()?.includes('mod_quiz_get_attempt_data'),
            );
            await start.click();
            const ready = await whenReady(page, 'page-addon-mod-quiz-player core-question');
            const { startTime, responseEnd } = (await arrival).timing();
            await slowDown(1);
            if (run >= 0) {
                samples.push({ app: ready - startTime - responseEnd, baseline });
            }
        }
    } finally {
        await plain.close();
        await demo.close();
    }

    return [
        {
            name: 'A page of 50 questions, from the arrival of its page until it can be answered',
            baseline: 'a plain insert of the same HTML',
            limit: 2,
            samples,
        },
    ];
};
