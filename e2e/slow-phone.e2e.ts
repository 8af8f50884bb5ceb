/*
 * Checks on a processor slowed down six times that the app starts and that a quiz page with 50
 * questions stays usable. The slowing goes through a DevTools session, which only Chromium offers,
 * hence the tag on each test. The quiz tests hand their steps to `takeLongQuiz`, which logs in and
 * opens the quiz at full speed, then slows the page and runs them. It swaps an entry of the shared
 * `bank` meanwhile, so nothing else in the same process should use that quiz at the time.
 */
import type { Locator, Page } from '@playwright/test';

import { allKinds } from '../demo-site/quiz/all-kinds.ts';
import { bank } from '../demo-site/quiz/bank.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';
import { expect, logInAs, openActivity, screen, test } from './support.ts';

/** How often the app is opened for the first time, and again with an account; 20 times of each take some minutes. */
const starts = Number(process.env['E2E_STARTS'] ?? 2);

/**
 * Holds for the given page and is not repeated after a reload: the restarts below rely on one
 * call, while each new page needs its own.
 */
async function slowDown(page: Page): Promise<void> {
    const session = await page.context().newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: 6 });
}

test(
    'the app comes up on a phone that is six times as slow, for the first time and with an account',
    { tag: '@chromium' },
    async ({ app, site, browser, baseURL }) => {
        // Ten minutes and two more for each round: the usual 2 rounds get 14 minutes, 20 get 50.
        test.setTimeout(600_000 + starts * 120_000);
        for (let start = 0; start < starts; start++) {
            // A new context has empty storage, which makes every round a first start.
            const context = await browser.newContext({ baseURL });
            const page = await context.newPage();
            await slowDown(page);
            await page.goto('/');
            await expect(screen(page, 'login-site'), `first start ${start}`).toBeVisible();
            await context.close();
        }

        // The login runs at full speed, since only the restarts after it are of interest.
        await logInAs(app, site);
        await slowDown(app);
        for (let start = 0; start < starts; start++) {
            await app.reload();
            await expect(app.locator('.core-course-open').first(), `restart ${start}`).toBeVisible();
        }
    },
);

/** Does something in a quiz with 50 questions on its page, on a slow phone. */
async function takeLongQuiz(app: Page, site: RunningDemoSite, take: (quiz: Locator) => Promise<void>): Promise<void> {
    const name = 'Do you know the tides?';
    const short = bank[name];
    const usual = allKinds.slice(0, 2).flat();
    // One page with 50 questions, taken in turn from the first two groups and starting over at
    // their end: with 8 of them, index 8 would be the first again.
    bank[name] = [Array.from({ length: 50 }, (_, index) => usual[index % usual.length])];
    try {
        await logInAs(app, site);
        const quiz = await openActivity(app, site, name);
        await slowDown(app);
        await take(quiz);
    } finally {
        // Also runs when a step fails, so that later tests in this process get the short quiz
        // back.
        bank[name] = short;
    }
}

test(
    'a long page of questions is ready first where one scrolls to, and stays there',
    { tag: '@chromium' },
    async ({ app, site }) => {
        await takeLongQuiz(app, site, async (quiz) => {
            // Scrolls as soon as there is something to scroll, and tells how many questions are not begun when the one there is ready.
            const scrolling = app.evaluate(async () => {
                // Counts on the page itself; `state` narrows the selector, so that '[aria-busy]'
                // leaves only the questions not yet ready.
                const find = (state = '') => document.querySelectorAll(`addon-mod-quiz-questions > section${state}`);
                while (find().length < 50) {
                    await new Promise(requestAnimationFrame);
                }
                // Not every browser keeps the place by itself.
                const content = find()[30].closest('ion-content')!.shadowRoot!;
                content.querySelector<HTMLElement>('[part~="scroll"]')!.style.setProperty('overflow-anchor', 'none');
                // As people do, between what is drawn: an observer that came last is told when the page has settled for this frame.
                await new Promise<void>((resolve) => {
                    const settled = new ResizeObserver(() => {
                        settled.disconnect();
                        find()[30].scrollIntoView();
                        resolve();
                    });
                    settled.observe(find()[30]);
                });
                while (!find()[30].querySelector('core-format-text:not(.opacity-hide)')) {
                    await new Promise(requestAnimationFrame);
                }

                return find('[aria-busy]').length;
            });
            // The script above is already waiting in the page. Awaiting `scrolling` before this
            // click would never end, as the questions appear only after it.
            await quiz.getByRole('button', { name: 'Start the quiz' }).click();
            // Index 30 is the 31st question. Done from top to bottom, at most 19 would be left
            // when it is ready, so more than 30 shows that it was taken out of turn.
            expect(await scrolling).toBeGreaterThan(30);

            const sections = app.locator('addon-mod-quiz-questions > section');
            const getPlace = () => sections.nth(30).evaluate((section) => section.getBoundingClientRect().top);
            // Measures only when all are ready, because the questions above can change their
            // height until then and push this one away.
            await expect(sections.and(app.locator('[aria-busy]'))).toHaveCount(0);
            await expect.poll(getPlace).toBeGreaterThan(0);
            await expect.poll(getPlace).toBeLessThan(100);
        });
    },
);

test(
    'a button below a long page of questions stays on screen as long as it has the focus',
    { tag: '@chromium' },
    async ({ app, site }) => {
        await takeLongQuiz(app, site, async (quiz) => {
            await quiz.getByRole('button', { name: 'Start the quiz' }).click();
            const next = app.locator('page-addon-mod-quiz-player').getByRole('button', { name: 'Next' });
            const sections = app.locator('addon-mod-quiz-questions > section');
            // Waits for just the first question, so that the button gets the focus while others
            // can still grow and move it.
            await sections.first().locator('core-format-text:not(.opacity-hide)').first().waitFor();
            await next.focus();
            await expect(sections.and(app.locator('[aria-busy]'))).toHaveCount(0);
            await expect(sections.locator('core-format-text.opacity-hide')).toHaveCount(0);
            // At least nine tenths of the button must be visible, so a mere edge on screen does
            // not count.
            await expect(next).toBeInViewport({ ratio: 0.9 });
        });
    },
);
