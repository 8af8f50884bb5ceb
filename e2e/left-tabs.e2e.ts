/*
 * Plays people turning from one browser tab to another and back, and checks that the app carries
 * on where it was. A script put into each page replaces what the document says about being
 * visible; look switches that by an event, and leave also waits until the lock on the stored data
 * is free. The tests then come back to a half-written reply, a running exam and a window that
 * cannot store files.
 */
import type { Page } from '@playwright/test';

import { iPhone } from './devices.ts';
import { openExam, player } from './exams.ts';
import { expect, logInAs, openActivity, refuseFiles, screen, test, useHere } from './support.ts';

/** What the app offers to programs that drive it. */
declare const appProvider: { getDB(): { countRecords(table: string): Promise<number> } };

test.use(iPhone);

// The script belongs to the context, so the second tab that a test opens gets it too, before the
// app's own code runs.
test.beforeEach(({ context }) =>
    context.addInitScript(() => {
        // Each page has its own flag, and each load starts as visible again.
        let isHidden = false;
        Object.defineProperty(document, 'hidden', { get: () => isHidden });
        Object.defineProperty(document, 'visibilityState', { get: () => (isHidden ? 'hidden' : 'visible') });
        addEventListener('look', ({ detail }: CustomEventInit<boolean>) => {
            // The flag changes before the event goes out, because listeners read document.hidden
            // while they handle it.
            isHidden = !detail;
            document.dispatchEvent(new Event('visibilitychange'));
        });
    }),
);

/** Browsers that are driven by programs show all tabs. */
const look = (tab: Page, isSeen: boolean) =>
    tab.evaluate((detail) => void dispatchEvent(new CustomEvent('look', { detail })), isSeen);

/**
 * Locks are shared by the tabs of one origin, so this tells whether any of them holds the store,
 * not just the given one. Without a list of held locks, the answer is true.
 */
const isFree = (tab: Page) =>
    tab.evaluate(async () => !(await navigator.locks.query()).held?.some(({ name }) => name === 'quenlark-store'));

/** Goes to another tab. This one lets go of the data then. */
async function leave(tab: Page): Promise<void> {
    await look(tab, false);
    // Hiding the tab only sets off the release, so the lock is polled until it has gone.
    await expect.poll(() => isFree(tab)).toBe(true);
}

const countSites = (tab: Page) => tab.evaluate(() => appProvider.getDB().countRecords('sites_2'));

test('whichever tab people turn to on an iPhone goes on by itself, with what they had begun there', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();
    const discussion = screen(app, 'addon-mod-forum-discussion');
    await discussion.locator('addon-mod-forum-post').first().getByRole('button', { name: 'Reply' }).click();
    const field = discussion.locator('[contenteditable=true]');
    await field.fill('It was blue.');
    await leave(app);
    // What goes on while nobody looks has the data as long as nobody else needs them.
    expect(await countSites(app)).toBe(1);

    const other = await context.newPage();
    await other.goto('/');
    await expect(other.locator('.core-course-open').first()).toBeVisible();
    // The question is put to the hidden tab while the other is in front, and is not awaited yet.
    // Its answer is checked after the return, so a question asked meanwhile must not be lost.
    const late = countSites(app);
    await leave(other);

    await look(app, true);
    expect(await late).toBe(1);
    await expect(useHere(app)).toBeHidden();
    await expect(field).toHaveText('It was blue.');
    await discussion.getByRole('button', { name: 'Send', exact: true }).click();
    await expect(discussion.locator('addon-mod-forum-post', { hasText: 'It was blue.' })).toHaveCount(1);
});

test('an exam goes on after a look at another page, and no other attempt begins', async ({ app, site }) => {
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await player(app).getByLabel('Bowline').check();
    await player(app).getByPlaceholder('Answer').fill('Sheet bend');

    await leave(app);
    // The wait for the load is set up before the tab is shown, or a quick reload could be over
    // before anybody listens.
    const start = app.waitForEvent('load');
    await look(app, true);
    // A pageshow event with persisted set is how browsers report a page brought back from the
    // back/forward cache. The app answers with a fresh load, so the answers below cannot come from
    // the old fields.
    await app.evaluate(() => void dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true })));
    await start;
    // What an attempt begins with is asked for, even if it has ended meanwhile.
    await app.getByRole('button', { name: 'Go on' }).click();
    await expect(player(app).getByPlaceholder('Answer')).toHaveValue('Sheet bend');
    await expect(player(app).getByLabel('Bowline')).toBeChecked();
});

test('a private window, which keeps nothing, still has everything after a look at another tab', async ({ app, site }) => {
    await refuseFiles(app, 'SecurityError');
    await app.reload();
    await app.getByRole('button', { name: 'Skip' }).click();
    await logInAs(app, site);
    // Here look is used instead of leave, so nothing waits for the lock to be released.
    await look(app, false);
    // Nothing tells that it does nothing.
    await app.waitForTimeout(3000);
    await look(app, true);
    // The one site from the login is still counted, although no files could be used.
    expect(await countSites(app)).toBe(1);
});
