// Whoever goes back before a page has come pays nothing for it, and neither do others.
import type { Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { packageName } from './scorm-packages.ts';
import { type DemoAccount, expect, followLink, logInAs, packagesPlay, test } from './support.ts';

test.use(packagesPlay);

declare const appProvider: { backButtonAction(): Promise<void> };

type Button = string | RegExp;

/** Where people write or play: an activity or another place of the site, the page that does it, and the buttons that lead there. */
const ways: Record<string, { who: DemoAccount; pages: [place: string, page: string, ...buttons: Button[]][] }> = {
    'forms in which people write': {
        who: 'student',
        pages: [
            ['All about the harbour', 'addon-mod-wiki-edit', 'Edit'],
            ['What did you find?', 'addon-mod-forum-new-discussion', 'Start a discussion'],
            ['A glossary', 'addon-mod-glossary-edit', 'Add an entry'],
            ['Plants of the shore', 'addon-mod-data-edit', 'Add an entry'],
            ['Your square metre', 'addon-mod-assign-edit', 'Add your work'],
            ['Explain an idea with pebbles', 'addon-mod-workshop-edit-submission', 'Hand in your work'],
            ['A feedback form', 'addon-mod-feedback-form', /Answer the questions|Go on answering/],
            ['/calendar/view.php?view=day', 'addon-calendar-edit-event', 'New event'],
            ['/blog/index.php?entryid=2', 'core-comments-add', 'Comments: 2', 'Add a comment'],
            ['/mod/choice/index.php?id=2', 'core-course-module-index', /^Which beach shall we clean/],
            ['/mod/survey/index.php?id=2', 'core-course-module-index', /^What do you expect of the trips/],
        ],
    },
    'what people play': {
        who: 'student',
        pages: [
            ['Do you know the tides?', 'addon-mod-quiz-player', 'Start the quiz'],
            ['Into the harbour at night', 'addon-mod-lesson-player', 'Start'],
            [packageName, 'addon-mod-scorm-player', 'Start'],
            ['A chat', 'addon-mod-chat-chat', 'Enter the chat'],
            ['/mod/h5pactivity/index.php?id=2', 'core-course-module-index', /^What pulls the water/],
        ],
    },
    'the work that teachers mark': {
        who: 'teacher',
        pages: [
            ['Sketches of a stone', 'addon-mod-assign-submission-review', /^Needs grading/, /Hanna Virtanen/],
            ['/user/view.php?id=2&course=2', 'addon-notes-add', 'Notes', 'Add a note'],
            [
                'Sketches of a stone',
                'addon-mod-assign-edit-feedback-modal',
                /^Needs grading/,
                /Hanna Virtanen/,
                'Grade',
                /Add|Edit/,
            ],
        ],
    },
};

/** How long the site takes to answer, in milliseconds: longer than people stay, and not so long that the app goes on with what it has. */
const SLOW = 2500;

/** What makes others wait, or begins something whose time runs. */
const BEGINNINGS = /start_attempt|launch_attempt|page_for_editing|insert_scorm_tracks/;

interface Blocks {
    blockOperation(): void;
    blocks: Map<string, Map<string, Set<string>>>;
}

/** Lets a flow count the clocks that run in the page. */
async function countClocks(app: Page): Promise<void> {
    await app.addInitScript(() => {
        const running = new Set<unknown>();
        const { setInterval, clearInterval } = window;
        Object.assign(window, {
            runningClocks: running,
            setInterval: (...params: Parameters<typeof setInterval>) => {
                const clock = setInterval(...params);
                running.add(clock);

                return clock;
            },
            clearInterval: (clock: number) => {
                running.delete(clock);
                clearInterval(clock);
            },
        });
    });
}

/** What runs on in the app, whatever it shows. */
const findRunning = (app: Page): Promise<{ clocks: number; held: string[] }> =>
    app.evaluate(() => ({
        clocks: (window as unknown as { runningClocks: Set<unknown> }).runningClocks.size,
        held: [...findService<Blocks>('blockOperation').blocks.values()].flatMap((items) =>
            [...items].flatMap(([item, operations]) => (operations.size ? [item] : [])),
        ),
    }));

/** Completes when all that was asked is answered, and nothing has come of the answers that asks more. */
function watchRequests(app: Page): () => Promise<void> {
    const underWay = new Set<unknown>();
    app.on('request', (request) => underWay.add(request));
    for (const event of ['requestfinished', 'requestfailed'] as const) {
        app.on(event as 'requestfinished', (request) => underWay.delete(request));
    }

    return async () => {
        for (let quiet = 0; quiet < 3; quiet++) {
            await app.evaluate(() => new Promise((resolve) => requestIdleCallback(resolve)));
            if (underWay.size) {
                quiet = -1;
                await expect.poll(() => underWay.size).toBe(0);
            }
        }
    };
}

for (const [what, { who, pages }] of Object.entries(ways)) {
    test(`nothing is left behind when people go back at once: ${what}`, async ({ app, site }) => {
        await offerServices(app);
        await countClocks(app);
        await app.reload();
        await logInAs(app, site, who);
        const settle = watchRequests(app);
        const find = (name: Button) => {
            const shown = app.locator('.ion-page:not(.ion-page-hidden)');
            const options = { name, exact: typeof name === 'string' };

            return shown.getByRole('button', options).or(shown.getByRole('tab', options)).filter({ visible: true }).last();
        };
        for (const [name, page, ...buttons] of pages) {
            await test.step(name, async () => {
                const address = name.startsWith('/') ? site.url + name : site.control.findAddress(name);
                await followLink(app, address, find(buttons[0]));
                const start = find(buttons.pop()!);
                for (const button of buttons) {
                    await find(button).click();
                }
                await expect(start).toBeVisible();
                await settle();
                const before = await findRunning(app);
                site.control.forgetRequests();
                site.control.slow(SLOW);
                await start.click();
                const opened = app.locator(`page-${page}`);
                await opened.waitFor({ state: 'attached' });
                await app.evaluate(() => history.back());
                await expect(opened).toHaveCount(0);
                site.control.behave();
                await settle();
                const findLeft = async () => {
                    const { clocks, held } = await findRunning(app);

                    // One that ran before may have been that of a loading sign.
                    return { held, clocks: Math.max(clocks, before.clocks) };
                };
                await expect.poll(findLeft, name).toEqual(before);
                expect(site.control.calls().filter((called) => BEGINNINGS.test(called))).toEqual([]);
                // The next activity may have a button of the same name.
                await app.evaluate(() => history.back());
                await expect(start).toHaveCount(0);
            });
        }
    });
}

test('who goes back before the form that they have asked for is there is where they were', async ({ app, site }) => {
    await logInAs(app, site);
    const find = (name: string) => app.getByRole('button', { name }).filter({ visible: true }).last();
    await followLink(app, `${site.url}/blog/index.php?entryid=2`, find('Comments: 2'));
    await find('Comments: 2').click();
    const add = find('Add a comment');
    await expect(add).toBeVisible();
    await add.evaluate((button: HTMLElement) => {
        document.addEventListener('ionModalDidDismiss', () => document.body.classList.add('form-has-gone'), { once: true });
        button.click();
        // As on phones: a browser may tell of a press only when the form is there.
        void appProvider.backButtonAction();
    });
    await expect(app.locator('.form-has-gone')).toBeAttached();
    await expect(app.locator('page-core-comments-add')).toHaveCount(0);
    // The next step leads to the page before, and no further.
    await app.evaluate(() => history.back());
    await expect(add).toHaveCount(0);
    await expect(find('Comments: 2')).toBeVisible();
});
