/*
 * Plays a package for some rounds, kills the whole browser after a random number of taps in each,
 * starts it again with the same profile and compares what the site then knows with the commits
 * noted before. The last commit must have arrived, or the one before it if the player still held
 * something unsaved just before the kill. The number of the attempt goes on from round to round,
 * as a passed one is followed by a new one.
 */
import { readdirSync, readFileSync } from 'node:fs';

import { chromium, type BrowserContext, type Page } from '@playwright/test';

import { packageName, played, readAttempt } from './scorm-packages.ts';
import { expect, followLink, logInAs, packagesPlay, screen, test, useDemoSite } from './support.ts';

/** How often the whole browser is killed; 100 times take a quarter of an hour. */
const rounds = Number(process.env['E2E_KILLS'] ?? 4);

test.use(packagesPlay);

/** Kills a browser with all that belongs to it, as a phone does with an app. */
function kill(folder: string): void {
    // `/proc` parts the words of a command by zero bytes and gives the process group third after
    // the name: `812 (chrome) S 790 812` yields '812'. The browser is the process that leads its
    // own group, has this profile and bears no `--type=`, as its helpers do.
    const isBrowser = (id: string) => {
        try {
            const words = readFileSync(`/proc/${id}/cmdline`, 'utf8').split('\0');
            // Each part of it that just starts still has the words of the whole.
            const [, , group] = readFileSync(`/proc/${id}/stat`, 'utf8').split(') ')[1].split(' ');

            return (
                group === id && words.includes(`--user-data-dir=${folder}`) && !words.some((word) => word.startsWith('--type='))
            );
        } catch {
            return false;
        }
    };
    const id = readdirSync('/proc').find((name) => /^\d+$/.test(name) && isBrowser(name));
    // A negative id reaches the whole group, and nothing can catch `SIGKILL`, so no page gets to
    // say a last word. If no browser was found, the id is not a number and the call throws.
    process.kill(-Number(id), 'SIGKILL');
}

test(
    'whenever the browser is killed, the page and the score of a package are those of its last commit',
    { tag: '@chromium' },
    async ({ site, launchOptions, baseURL, viewport }) => {
        // Four rounds may take 720,000 ms, which is 12 minutes, and 100 rounds an hour.
        test.setTimeout(600_000 + rounds * 30_000);
        const folder = test.info().outputPath('browser');
        const start = async (): Promise<[BrowserContext, Page]> => {
            const context = await chromium.launchPersistentContext(folder, {
                ...launchOptions,
                baseURL,
                viewport,
                locale: 'en-GB',
            });
            await useDemoSite(context, site);
            const [app] = context.pages();
            await app.goto('/');

            return [context, app];
        };
        // `open` reads this variable whenever it is called, so it must be set anew after each
        // start, or its locators would belong to the killed browser.
        let [, app] = await start();
        await app.getByRole('button', { name: 'Skip' }).click();
        await logInAs(app, site);

        const open = () =>
            screen(app, 'course-module-index').getByRole('button', { name: /^(Start|Continue|Start a new attempt)$/ });
        await followLink(app, site.control.findAddress(packageName), open());

        let attempt = 1;
        let late = 0;
        for (let round = 0; round < rounds; round++) {
            await open().click();
            const lesson = played(app);
            const place = lesson.getByText(/^(Page \d of 3|The question)$/);
            await expect(place).toBeVisible();

            // Each tap commits.
            const commits: Record<string, string>[] = [{}];
            const taps = 1 + Math.floor(Math.random() * 4);
            for (let tap = 0; tap < taps && !commits.at(-1)!['score_raw']; tap++) {
                const shown = (await place.textContent())!;
                const number = shown.startsWith('Page') ? Number(shown[5]) : 4;
                const next = ['Page 2 of 3', 'Page 3 of 3', 'The question', 'That is right.'][number - 1];
                // A retry taps only while the old page still shows. A tap that was merely slow is
                // thus not repeated, which would skip a page and put the list of commits out of
                // step.
                await expect(async () => {
                    // Browsers drop a tap on a frame that has only just come to its place.
                    if ((await place.textContent()) === shown) {
                        await lesson.getByRole('button', { name: number < 4 ? 'Next' : /^Go back/, exact: number < 4 }).click();
                    }
                    await expect(lesson.getByText(next)).toBeVisible({ timeout: 1000 });
                }).toPass();
                commits.push(
                    number < 4 ? { 'cmi.core.lesson_location': String(number) } : { score_raw: '100', status: 'passed' },
                );
                await new Promise((resolve) => setTimeout(resolve, Math.random() * 300));
            }
            // Some milliseconds go by until the app has it from the player.
            const isOnTheWay = await lesson
                .locator('body')
                .evaluate(() => Object.keys(localStorage).some((key) => key.startsWith('unsaved')));
            kill(folder);

            [, app] = await start();
            await expect(screen(app, 'mainmenu')).toBeVisible();
            // The activity shows itself once everything was sent.
            await followLink(app, site.control.findAddress(packageName), open());
            const known = (await readAttempt(site, packageName, attempt))[1];
            const has = (values: Record<string, string>) =>
                Object.entries(values).every(([name, value]) => known[name] === value);
            const isLast = has(commits.at(-1)!);
            // After two taps from page 1 the list holds `{}`, '1' and '2'. A known '2' passes, and
            // a '1' passes only if something was on its way. The empty entry fits whatever is
            // known, so it also covers a single tap that came late.
            expect(isLast || (isOnTheWay && has(commits.at(-2)!)), `${JSON.stringify({ round, commits, known })}`).toBe(true);
            late += isLast ? 0 : 1;
            // The number stays when a passing commit was late, as the next round then goes on with
            // the same attempt.
            attempt += known['status'] === 'passed' ? 1 : 0;
        }
        test.info().annotations.push({ type: 'late', description: `${late} of ${rounds} last commits were on their way` });
        await app.context().close();
    },
);
