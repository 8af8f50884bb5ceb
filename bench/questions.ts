// A page of 50 questions, from the moment when the site has sent it.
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

/** When people can answer the questions on screen, and when the last one of the page is there too, in milliseconds since 1970. */
function watch(page: Page): Promise<{ begun: number; done: number }> {
    return page.evaluate(
        (count) =>
            new Promise<{ begun: number; done: number }>((resolve) => {
                let begun = 0;
                // After each frame is painted: what is drawn within a frame would else seem to come with the next one.
                const { port1, port2 } = new MessageChannel();
                const waitForFrame = () => requestAnimationFrame(() => port2.postMessage(undefined));
                port1.onmessage = (): void => {
                    const places = [
                        ...document.querySelectorAll('page-addon-mod-quiz-player addon-mod-quiz-questions > section'),
                    ];
                    const isThere = (place: Element) =>
                        !!place.querySelector('core-question core-format-text')?.getClientRects().length &&
                        !place.querySelector('core-format-text.opacity-hide');
                    const isInSight = (place: Element) => place.getBoundingClientRect().top < innerHeight;
                    const now = performance.timeOrigin + performance.now();
                    if (places.length === count && (begun || places.filter(isInSight).every(isThere))) {
                        begun ||= now;
                        if (places.every(isThere)) {
                            resolve({ begun, done: now });

                            return;
                        }
                    }
                    waitForFrame();
                };
                waitForFrame();
            }),
        questions.length,
    );
}

/**
 * When the page had the answer of a request, in milliseconds since 1970. The app drops a request as soon as it has read all of it,
 * which the browser then tells others as a failure at times. All requests have one address, so their start tells them apart.
 */
function findArrival(page: Page, request: Request): Promise<number> {
    return page.evaluate(
        ([url, start]) => {
            const { timeOrigin } = performance;
            const distance = (entry: PerformanceEntry) => Math.abs(timeOrigin + entry.startTime - start);
            const entries = performance.getEntriesByName(url) as PerformanceResourceTiming[];
            const [answered] = entries.toSorted((a, b) => distance(a) - distance(b));

            return timeOrigin + answered.responseEnd;
        },
        [request.url(), request.timing().startTime] as const,
    );
}

/** Puts the same questions into an empty page, as their site wrote them, until they are painted. */
function insert(page: Page, html: string): Promise<number> {
    return page.evaluate(
        (text) =>
            new Promise<number>((resolve) => {
                const start = performance.now();
                document.body.innerHTML = text;
                const { port1, port2 } = new MessageChannel();
                port1.onmessage = () => resolve(performance.now() - start);
                requestAnimationFrame(() => port2.postMessage(undefined));
            }),
        html,
    );
}

export const benchQuestions: Benchmark = async ({ page, url, runs }) => {
    const demo = await startDemoSite({ port: 0, quiet: true });
    const plain = await page.context().newPage();
    const beginning: Sample[] = [];
    const ending: Sample[] = [];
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
            const asked = page.waitForRequest((request) => !!request.postData()?.includes('mod_quiz_get_attempt_data'));
            await start.click();
            const { begun, done } = await watch(page);
            const arrival = await findArrival(page, await asked);
            await slowDown(1);
            if (run >= 0) {
                beginning.push({ app: begun - arrival, baseline });
                ending.push({ app: done - arrival, baseline });
            }
        }
    } finally {
        await plain.close();
        await demo.close();
    }

    const baseline = 'a plain insert of the same HTML';

    return [
        {
            name: 'A page of 50 questions, from its arrival until those on screen can be answered',
            baseline,
            limit: 2,
            samples: beginning,
        },
        { name: 'The same until all 50 can be answered', baseline, samples: ending },
    ];
};
