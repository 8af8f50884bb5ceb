/*
 * Writes replies and discussions, crashes the tab at varying moments while they are sent, and goes
 * on in a new tab with what the app had stored. Each text is noted in order as it is written, and
 * at the end the site's own lists must equal those notes. Even rounds write offline and then let
 * the sending start, odd ones send with a connection.
 */
import type { Page } from '@playwright/test';

import { expect, launch, logInAs, screen, test } from './support.ts';

/** What the app offers to programs that drive it. */
declare const appProvider: { forceOffline: boolean };

/**
 * The part that posts and discussions share in the site's answers; each reader adds the number by
 * which it sorts.
 */
interface Entry {
    subject: string;
    message: string;
}

/** How often the app is killed; 50 times take ten minutes. */
const rounds = Number(process.env['E2E_KILLS'] ?? 4);

// Killing a tab takes the worker with it, and programs that drive a browser then wait for that one forever.
test.use({ serviceWorkers: 'block' });

test(
    'however often the app is killed while posts are sent, the site gets each of them once, in order',
    { tag: '@chromium' },
    async ({ app, site, context }) => {
        // Ten minutes and one more for each round, so the usual four rounds may take fourteen.
        test.setTimeout(600_000 + rounds * 60_000);
        await logInAs(app, site);
        const forum = (
            (await site.control.act('student', 'mod_forum_get_forums_by_courses')) as { id: number; name: string }[]
        ).find(({ name }) => name === 'What did you find?')!;
        // Sorted by number, lowest first, so the result follows the order of creation and can be
        // compared with the order of writing.
        const readDiscussions = async () =>
            (
                (await site.control.act('student', 'mod_forum_get_forum_discussions', { forumid: forum.id })) as {
                    discussions: (Entry & { discussion: number })[];
                }
            ).discussions.sort((a, b) => a.discussion - b.discussion);
        // Read before anything is written, so this is a discussion the site already had, and every
        // round replies in it.
        const discussionid = (await readDiscussions())[0].discussion;
        const readPosts = async () =>
            (
                (await site.control.act('student', 'mod_forum_get_discussion_posts', { discussionid })) as {
                    posts: (Entry & { id: number })[];
                }
            ).posts.sort((a, b) => a.id - b.id);
        // Slower answers leave a span in which a post is under way, so that a crash can fall into
        // it.
        ['mod_forum_add_discussion', 'mod_forum_add_discussion_post'].forEach((name) => site.control.slow(50, name));

        const open = (tab: Page, path: string) => launch(tab, `${site.url}/mod/forum/${path}`);
        // Sets the app's own switch and leaves the browser's connection alone.
        const setOffline = (tab: Page, isOffline: boolean) =>
            tab.evaluate((value) => void (appProvider.forceOffline = value), isOffline);
        const typeAndSend = async (tab: Page, page: string, text: string) => {
            await tab.locator(`${page} [contenteditable=true]`).click();
            // The draft of what was on its way when the app was killed may be there again.
            await tab.keyboard.press('ControlOrMeta+A');
            await tab.keyboard.type(text);
            await tab.locator(page).getByRole('button', { name: 'Send', exact: true }).click();
        };
        // Filled before the text is sent. The order in these lists is the order that the site must
        // show in the end.
        const written = { replies: [] as string[], discussions: [] as string[] };
        const reply = async (tab: Page, text: string) => {
            const page = 'page-addon-mod-forum-discussion';
            written.replies.push(text);
            await tab.locator(`${page} addon-mod-forum-post`).first().getByRole('button', { name: 'Reply' }).click();
            await typeAndSend(tab, page, text);
        };
        const discuss = async (tab: Page, subject: string) => {
            const page = 'page-addon-mod-forum-new-discussion';
            written.discussions.push(subject);
            await tab.getByRole('button', { name: 'Start a discussion' }).click();
            await tab.locator(page).getByLabel('Subject').fill(subject);
            await typeAndSend(tab, page, 'Who knows more?');
        };

        // What the forum and its form ask the site is known offline from then on.
        await open(app, `view.php?f=${forum.id}`);
        await app.getByRole('button', { name: 'Start a discussion' }).click();
        const form = app.locator('page-addon-mod-forum-new-discussion');
        await expect(form.getByLabel('Subject')).toBeVisible();
        await form.getByRole('button', { name: 'Back' }).click();

        let tab = app;
        for (let round = 0; round < rounds; round++) {
            // What was stopped before may be on its way too.
            const isOfRound = new RegExp(`(?:Reply|Discussion) ${round}\\D`);
            // The character after the number must not be a digit: in round 1, "Reply 1, with"
            // counts but "Reply 10a" does not. Letters may follow, so "Reply 0a" belongs to round
            // 0.
            const sent = () => site.control.requests().filter(({ params }) => isOfRound.test(JSON.stringify(params)));
            await open(tab, `discuss.php?d=${discussionid}`);
            await expect(tab.locator('page-addon-mod-forum-discussion addon-mod-forum-post').first()).toBeVisible();
            // Odd rounds have one reply to send; even ones pile up two replies and two discussions
            // before the connection returns.
            if (round % 2) {
                await reply(tab, `Reply ${round}, with a connection`);
            } else {
                await setOffline(tab, true);
                for (const part of ['a', 'b']) {
                    await reply(tab, `Reply ${round}${part}, without one`);
                    await expect(tab.locator('addon-mod-forum-post', { hasText: `Reply ${round}${part}` })).toBeVisible();
                }
                await open(tab, `view.php?f=${forum.id}`);
                for (const part of ['a', 'b']) {
                    await discuss(tab, `Discussion ${round}${part}`);
                    const row = tab.locator('addon-mod-forum-index ion-item', { hasText: `Discussion ${round}${part}` });
                    await expect(row.filter({ visible: true })).toBeVisible();
                }
                await setOffline(tab, false);
                // Not awaited, because the crash is meant to come while this runs. The call then
                // fails along with the tab, which is expected and ignored.
                void tab.evaluate(() => cronProvider.forceCronHandlerExecution('CoreWaitingWork')).catch(() => undefined);
            }
            // While the site works on something, once it has answered, or at any moment after that.
            await expect.poll(() => sent().some(({ status }) => round % 3 === 1 || status), { intervals: [1] }).toBe(true);
            // The remainder by three picks the moment: 1 crashes as soon as a request is recorded,
            // 2 once one has a status, and 0 up to 300 milliseconds later still.
            if (round % 3 === 0) {
                await new Promise((resolve) => setTimeout(resolve, Math.random() * 300));
            }
            // This address crashes the tab, so the navigation cannot end normally and its error is
            // dropped.
            await tab.goto('chrome://crash').catch(() => undefined);

            // A page of the same context shares its storage, so the app starts with whatever the
            // crashed tab had saved.
            const next = await context.newPage();
            await next.goto('/');
            await expect(screen(next, 'mainmenu')).toBeVisible();
            await tab.close();
            tab = next;
        }

        await tab.evaluate(() => cronProvider.forceCronHandlerExecution('CoreWaitingWork'));
        // The app may have begun to send by itself, and goes on with that.
        const readSent = async () => ({
            replies: (await readPosts())
                .map(({ message }) => message.replace(/<[^>]+>/g, ''))
                .filter((text) => text.startsWith('Reply ')),
            discussions: (await readDiscussions())
                .map(({ subject }) => subject)
                .filter((subject) => subject.startsWith('Discussion ')),
        });
        // Compares number and order, so a lost, doubled or swapped post fails. Four rounds make
        // the replies 0a, 0b, 1, 2a, 2b and 3, and the discussions 0a, 0b, 2a and 2b. The filters
        // above leave out what the forum held before.
        await expect.poll(readSent).toEqual(written);
    },
);
