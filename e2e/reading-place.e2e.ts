/*
 * Fills a forum discussion with twenty long replies, brings one of them to the middle of the
 * screen and measures how far it moves when two more are posted above it. Posts are written
 * through the site's web services and read in the app, whose clock is faked so that minutes pass
 * at once. At the end the reply form is opened under one post and then under a later one, and has
 * to be focused and in view both times.
 */
import { expect, logInAs, openActivity, test } from './support.ts';

const LONG = `<p>${'What lives between two tides has to bear both. '.repeat(12)}</p>`.repeat(3);

test('a post stays where somebody reads it while others reply further up, and a reply opens in view', async ({ page, site }) => {
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    const forum = await openActivity(page, site, 'What did you find?');
    const forums = (await site.control.act('teacher', 'mod_forum_get_forums_by_courses')) as Array<{ id: number; name: string }>;
    const { id: forumid } = forums.find(({ name }) => name === 'What did you find?')!;
    const { discussions } = (await site.control.act('teacher', 'mod_forum_get_forum_discussions', { forumid })) as {
        discussions: Array<{ id: number; name: string }>;
    };
    const { id: first } = discussions.find(({ name }) => name === 'A crab without a shell')!;
    const reply = async (postid: number, text: string) => {
        const params = { postid, subject: text, message: `${LONG}<p>${text}</p>` };

        return ((await site.control.act('teacher', 'mod_forum_add_discussion_post', params)) as { postid: number }).postid;
    };
    const posts: number[] = [];
    for (let count = 0; count < 20; count++) {
        posts.push(await reply(first, `Reply ${count}.`));
    }
    await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();
    const discussion = page.locator('page-addon-mod-forum-discussion');
    // A reply carries its text both as subject and as the last paragraph of its message. The last
    // match is that paragraph, below the long filler.
    const read = discussion.getByText('Reply 12.', { exact: true }).last();
    await read.evaluate((element) => element.scrollIntoView({ block: 'center' }));
    await page.clock.runFor(5000);
    const getPlace = () => read.evaluate((element) => element.getBoundingClientRect().top);
    const place = await getPlace();

    // In the same block of rows, and in the one before it.
    await reply(posts[10], 'Just now.');
    await reply(posts[2], 'Just before.');
    await page.clock.fastForward(8 * 60 * 1000);
    await page.mouse.move(100, 200);
    await page.mouse.move(120, 220);
    await expect(discussion.getByText('Just now.', { exact: true }).last()).toBeAttached();
    await page.clock.runFor(5000);
    expect(Math.abs((await getPlace()) - place)).toBeLessThan(2);

    // The form leaves its place above for one below.
    const answer = (text: string) =>
        discussion.locator('addon-mod-forum-post', { hasText: text }).getByRole('button', { name: 'Reply', exact: true }).click();
    const form = discussion.locator('addon-mod-forum-writing [contenteditable=true]');
    // The order matters: when the form goes from 11 to 13, the space it took above 13 closes,
    // which would pull 13 and the new form upwards. A second form left open would fail the check
    // for focus, which accepts a single match.
    for (const text of ['Reply 11.', 'Reply 13.']) {
        await answer(text);
        await page.clock.runFor(2000);
        await expect(form).toBeFocused();
        await expect(form).toBeInViewport();
    }
});
