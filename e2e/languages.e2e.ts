// The way from the first screen to a quiz handed in, in other languages than English.
import type { Page } from '@playwright/test';

import { demoPassword } from '../demo-site/accounts.ts';
import { mergeLanguages } from '../tools/lang.ts';
import { expect, launch, screen, test, typeInto } from './support.ts';

/** `E2E_LANGUAGES=de,ar,ja,hi,ru,fi` takes others, or `all`; `E2E_PICTURES=folder` photographs each screen. */
const wanted = process.env['E2E_LANGUAGES'] ?? 'ar,de';
const pictures = process.env['E2E_PICTURES'];

const tables = mergeLanguages();
const { en } = tables;
const languages = wanted === 'all' ? Object.keys(tables).filter((language) => !language.startsWith('en')) : wanted.split(',');

/** How devices call languages for which the app has names of its own. */
const tags: Record<string, string> = { 'de-du': 'de', 'sr-cr': 'sr-Cyrl-RS', 'sr-lt': 'sr-Latn-RS' };

/** What the demo site says in its own words, which are English for everybody. */
const SITE_WORDS = ['Answer saved', 'Not yet answered', 'Correct', 'Incorrect', 'Not answered', 'Partially correct', 'View'];

/** Texts on screen that are English, that something cuts off, or that stand beyond the edge. */
const findFaults = (app: Page, english: string[]): Promise<string[]> =>
    app.evaluate((texts) => {
        const faults: string[] = [];
        const page = [...document.querySelectorAll('.ion-page:not(.ion-page-hidden), ion-alert')].at(-1)!;
        const walker = document.createTreeWalker(page, NodeFilter.SHOW_TEXT);
        while (walker.nextNode()) {
            const node = walker.currentNode as Text;
            const text = node.data.trim();
            const element = node.parentElement!;
            const range = document.createRange();
            range.selectNodeContents(node);
            const { left, right, width } = range.getBoundingClientRect();
            // What only screen readers are to find is a pixel wide.
            if (!text || !element.checkVisibility() || element.closest('core-format-text, option') || element.clientWidth === 1) {
                continue;
            }
            if (texts.includes(text)) {
                faults.push(`English: ${text}`);
            }
            // Up to what scrolls, whatever leaves its frame cannot be seen.
            const frames: HTMLElement[] = [];
            for (let frame: HTMLElement | null = element; frame; frame = frame.parentElement) {
                const { overflowX } = getComputedStyle(frame);
                if (['auto', 'scroll'].includes(overflowX)) {
                    break;
                }
                if (overflowX !== 'visible' || frame === document.documentElement) {
                    frames.push(frame);
                }
            }
            const isCut = frames.some((frame) => {
                const box = frame.getBoundingClientRect();

                return left < box.left - 2 || right > box.right + 2;
            });
            if (width && isCut) {
                faults.push(`Cut off: ${text}`);
            }
        }

        return faults;
    }, english);

for (const language of languages) {
    test.describe(() => {
        test.use({ locale: tags[language] ?? language });

        test(`people log in and hand in a quiz in their own language (${language})`, async ({ page: app, site, context }) => {
            const parent = tables[String(tables[language]['core.parentlanguage'])];
            const texts = { ...en, ...parent, ...tables[language] };
            const say = (key: string) => String(texts[key]);
            const own = new Set(Object.values(texts));
            const english = Object.entries(en)
                .filter(([key]) => !key.endsWith('.modulenameplural'))
                .map(([, text]) => text)
                .filter((text) => typeof text === 'string')
                .filter((text) => text.length > 3 && !own.has(text) && !SITE_WORDS.includes(text));
            const button = (key: string) => app.getByRole('button', { name: say(key), exact: true }).last();
            const ok = app.locator('ion-alert').getByRole('button', { name: say('core.ok'), exact: true });
            let count = 0;
            const look = async (name: string) => {
                await expect(app.locator('ion-spinner:visible, .core-loading-container:visible')).toHaveCount(0);
                await expect.poll(() => findFaults(app, english), name).toEqual([]);
                if (pictures) {
                    await app.screenshot({ path: `${pictures}/${language}-${++count}-${name}.png`, animations: 'disabled' });
                }
            };

            // Driven browsers get English, whatever they are set to.
            await context.addInitScript(() => Object.defineProperty(navigator, 'webdriver', { value: false }));
            await app.goto('/');
            await expect(button('core.login.onboardingimalearner')).toBeVisible();
            await look('welcome');
            await button('core.skip').click();
            const address = app.getByLabel(say('core.login.address'));
            await expect(address).toBeVisible();
            await look('site');
            await typeInto(address, site.url);
            await button('core.login.connect').click();
            await expect(button('core.login.login')).toBeVisible();
            await look('login');
            await typeInto(app.getByLabel(say('core.login.username'), { exact: true }), 'student');
            await app.getByLabel(say('core.login.password'), { exact: true }).fill(demoPassword);
            await button('core.login.login').click();

            const course = screen(app, 'mainmenu').getByRole('button', { name: 'Life on the shore', exact: true });
            await expect(course).toBeVisible();
            await look('dashboard');
            await course.click();
            await expect(screen(app, 'course-section').getByRole('button', { name: /^Who lives where/ })).toBeVisible();
            await look('course');
            await launch(app, site.control.findAddress('Do you know the tides?'));
            await expect(ok.or(button('addon.mod_quiz.attemptquiznow'))).toBeVisible();
            if (await ok.isVisible()) {
                await ok.click();
            }
            await expect(button('addon.mod_quiz.attemptquiznow')).toBeVisible();
            await look('quiz');

            await button('addon.mod_quiz.attemptquiznow').click();
            const player = app.locator('page-addon-mod-quiz-player');
            const next = player.getByRole('button', { name: say('core.next'), exact: true });
            const handIn = player.getByRole('button', { name: say('addon.mod_quiz.submitallandfinish'), exact: true });
            await player.getByLabel('Two').check();
            await look('questions');
            await next.click();
            await expect(player.getByText('At new moon')).toBeVisible();
            // From right to left it would look like "2-", and people would correct it.
            const number = player.getByRole('textbox').last();
            await typeInto(number, '-2');
            await expect(number).toHaveCSS('direction', 'ltr');
            await look('questions');
            await next.click();
            await expect(player.getByText('Who lives where?')).toBeVisible();
            await look('questions');
            await next.click();
            await expect(handIn).toBeVisible();
            await look('answers');
            await handIn.click();
            await expect(ok).toBeVisible();
            await look('confirmation');
            await ok.click();
            const review = app.locator('page-addon-mod-quiz-review');
            await expect(review).toContainText('Two');
            const handedIn = review.getByRole('textbox').last();
            await expect(handedIn).toHaveValue('-2');
            await expect(handedIn).toHaveCSS('direction', 'ltr');
            await look('review');
            await review.getByRole('button', { name: say('core.back'), exact: true }).click();
            await expect(button('addon.mod_quiz.reattemptquiz')).toBeVisible();
            await look('attempts');
        });
    });
}
