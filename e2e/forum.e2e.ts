/*
 * Plays through a forum as students and teachers use it: reading, replying, starting discussions,
 * rating, editing and sorting, with a connection, without one and with a site that fails or is
 * slow. Most tests log in, open a forum by its name and work on the list and on the discussion
 * opened from it. Where it matters what reached the site, they read the demo site's record of
 * calls, and a few fill the forum through the site's own functions before the app opens it.
 */
import { expect, followLink, goOffline, logInAs, openActivity, test, UNSENT } from './support.ts';

test('people read a forum, write in it offline, change that, and the site gets it once', async ({ app, site, context }) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    const row = (text: string) => forum.locator('addon-mod-forum-index ion-item', { hasText: text });
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const send = (page: string) => app.locator(page).getByRole('button', { name: 'Send', exact: true }).click();
    const write = async (page: string, text: string) => {
        await app.locator(`${page} [contenteditable=true]`).click();
        await app.keyboard.type(text);
    };

    await row('A crab without a shell').click();
    await expect(discussion.getByText('Two or three days.')).toBeVisible();
    await expect(discussion.locator('ion-title')).toBeFocused();
    await expect(app).toHaveTitle(/^A crab without a shell/);
    await goOffline(app);
    // Takes the place of a post on the page, where 0 is the one that began the discussion.
    const answer = (place: number) =>
        discussion.locator('addon-mod-forum-post').nth(place).getByRole('button', { name: 'Reply' }).click();
    await answer(0);
    // The keys typed next go to whatever has the focus, so this wait also makes sure that they
    // land in the editor.
    await expect(discussion.locator('[contenteditable=true]')).toBeFocused();
    await app.keyboard.type('I saw one too.');
    // A turn of the phone shows the list beside it, and takes nothing away.
    await app.setViewportSize({ width: 844, height: 390 });
    await expect(forum.getByRole('button', { name: 'Start a discussion' })).toBeVisible();
    await app.setViewportSize({ width: 390, height: 844 });
    // What was begun below one post goes along to another, and nothing of it stays behind.
    await answer(1);
    // Sends from below the second post what was typed below the first, without typing it again.
    await send('page-addon-mod-forum-discussion');
    const reply = discussion.locator('addon-mod-forum-post', { hasText: 'I saw one too.' });
    await expect(reply).toContainText('Waits to be sent');
    await answer(0);
    // The text has been sent from the other post, so the editor must open empty here and not offer
    // it a second time.
    await expect(discussion.locator('[contenteditable=true]')).toHaveText('');
    await discussion.getByRole('button', { name: 'Cancel' }).click();
    await discussion.getByRole('button', { name: 'Back' }).click();

    const form = 'page-addon-mod-forum-new-discussion';
    await forum.getByRole('button', { name: 'Start a discussion' }).click();
    await app.locator(form).getByLabel('Subject').fill('Written in a tunnel');
    await write(form, 'No network here.');
    await send(form);
    // A discussion that still waits opens in the form it was written in, not as a page of posts,
    // so its subject can still be changed.
    await row('Written in a tunnel').click();
    await app.locator(form).getByLabel('Subject').fill('Written in a long tunnel');
    await send(form);
    await expect(row('Written in a long tunnel')).toContainText('Waits to be sent');

    // From here the waiting texts go out by themselves; nothing below presses a button for it.
    await context.setOffline(false);
    await expect(row('Written in a long tunnel')).toContainText('Amara Okafor');
    await expect(row('A crab without a shell')).toContainText('6 replies');
    // Exactly one call of each kind may be there, so the changed subject must not have made a
    // second discussion. Sorting makes the check independent of which of the two went first.
    const writes = site.control.calls().filter((name) => name.startsWith('mod_forum_add'));
    expect(writes.sort()).toEqual(['mod_forum_add_discussion', 'mod_forum_add_discussion_post']);

    // Without a connection the discussion has to come from the device, which shows that the stored
    // copy already holds the reply as sent.
    await goOffline(app);
    await row('A crab without a shell').click();
    await expect(reply).toBeVisible();
    await expect(reply).not.toContainText(UNSENT);
});

test('the first tap on a button right above the keyboard counts', { tag: '@chromium' }, async ({ app, site }) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.getByText('A crab without a shell').click();
    const discussion = app.locator('page-addon-mod-forum-discussion');
    await discussion.getByRole('button', { name: 'Reply' }).first().click();
    // No real keyboard appears in the test, so the window shrinks from 844 to 480 as it would
    // above one. The main menu has to make room while somebody writes.
    await app.setViewportSize({ width: 390, height: 480 });
    await discussion.locator('[contenteditable=true]').fill('It lives in a tin now.');
    const tabs = app.getByRole('tablist', { name: 'Main menu' });
    await expect(tabs).not.toBeInViewport();

    const send = discussion.getByRole('button', { name: 'Send', exact: true });
    // Brings the button to the lower edge, the place right above where the keyboard would begin.
    await send.evaluate((button) => button.scrollIntoView({ block: 'end' }));
    // A touch and not a mouse click. The menu returns as a result, although the window is still
    // 480 high, and the tap must reach the button in spite of that change.
    await send.tap();
    await expect(tabs).toBeInViewport();
    await expect(discussion.locator('addon-mod-forum-post', { hasText: 'in a tin' })).toBeVisible();
});

test('a reply whose answer got lost is corrected while the site is silent, and stands there once', async ({ app, site }) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.getByText('A crab without a shell').click();
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const posts = discussion.locator('addon-mod-forum-post');
    const editor = discussion.locator('[contenteditable=true]');
    const send = () => discussion.getByRole('button', { name: 'Send', exact: true }).click();
    // The text stops before the last letters, so it fits both "shel." and "shell." and follows the
    // reply through its correction.
    const reply = posts.filter({ hasText: 'It found a shel' });
    const countAsked = () => site.control.calls().filter((name) => name === 'mod_forum_get_discussion_posts').length;

    await posts.first().getByRole('button', { name: 'Reply' }).click();
    await editor.fill('It found a shel.');
    // The answer to the reply comes back cut short, once, and whatever is asked after it meets
    // silence. The app thus cannot know whether its reply arrived, which is the state this test
    // needs; both must be set before sending.
    site.control.fail('truncated', 'mod_forum_add_discussion_post', 1);
    site.control.fail('silence');
    await send();
    await expect(reply).toContainText('Waits to be sent');
    // The app has begun to ask what became of it.
    const asked = countAsked();
    // Counts on from a number taken after the reply was marked as waiting, so a new question must
    // have gone out. The correction is then made while that question has no answer.
    await expect.poll(countAsked).toBeGreaterThan(asked);
    await reply.getByRole('button', { name: 'Options of the post' }).click();
    await app.getByRole('menuitem', { name: 'Edit' }).click();
    await editor.fill('It found a shell.');
    await send();
    await expect(reply).toContainText('It found a shell.');

    // The site answers again, and the app has to find out by itself that the first text arrived
    // and that the second one replaces it.
    site.control.behave();
    // Waits until nothing is marked as unsent before counting, since the count could otherwise be
    // right for a moment while a second copy is still on its way.
    await expect(reply.filter({ hasText: UNSENT })).toHaveCount(0);
    await expect(reply).toHaveCount(1);
    await expect(reply).toContainText('It found a shell.');
});

test('an answer can be changed as soon as it was sent, also on a slow site', async ({ app, site }) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.getByText('A crab without a shell').click();
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const posts = discussion.locator('addon-mod-forum-post');
    await posts.first().getByRole('button', { name: 'Reply' }).click();
    await discussion.locator('[contenteditable=true]').fill('It found a shell.');
    // Set only now, so that opening the forum and the discussion is not slowed down as well.
    site.control.slow(4000);
    await discussion.getByRole('button', { name: 'Send', exact: true }).click();
    const reply = posts.filter({ hasText: 'It found a shell.' });
    await expect(reply).toHaveCount(1);
    // Waits until the reply counts as sent, and then opens its menu at once, while the site is
    // still slow.
    await expect(reply.filter({ hasText: UNSENT })).toHaveCount(0);
    await reply.getByRole('button', { name: 'Options of the post' }).click();
    // A list of texts demands exactly these entries in this order, so a missing "Edit" fails as
    // much as an additional entry.
    await expect(app.getByRole('menuitem')).toHaveText(['Edit', 'Delete', 'Open in a browser']);
});

test('a discussion is starred in the list, and what others answered to a riddle shows after the own answer', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'Riddle of the week');
    // Has no text to filter by, unlike in other tests: a click needs a single match, so this works
    // as long as the list holds one discussion.
    const row = forum.locator('addon-mod-forum-index ion-item');
    await forum.getByRole('button', { name: /^Options: Who carries a house/ }).click();
    await app.getByRole('menuitem', { name: 'Star this discussion' }).click();
    await expect(row.getByRole('img', { name: 'Starred' })).toBeVisible();

    await row.click();
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const posts = discussion.locator('addon-mod-forum-post');
    // Before the own answer there is the riddle alone. Afterwards there are four posts: the
    // riddle, the own answer and two more that were held back until then.
    await expect(posts).toHaveCount(1);
    await posts.getByRole('button', { name: 'Reply' }).click();
    await discussion.locator('[contenteditable=true]').click();
    await app.keyboard.type('A snail?');
    await discussion.getByRole('button', { name: 'Send', exact: true }).click();
    await expect(posts).toHaveCount(4);
    await expect(posts.nth(1)).toContainText('The hermit crab!');
});

test('a teacher rates a post offline, and sees what that makes of it once the site has it', async ({ app, site, context }) => {
    await logInAs(app, site, 'teacher');
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();
    const post = app.locator('page-addon-mod-forum-discussion addon-mod-forum-post').first();
    // The dash stands for an average without any ratings, which makes the later "4 (1)" a real
    // change.
    await expect(post).toContainText('Average of ratings: -');
    await goOffline(app);
    await post.getByRole('button', { name: 'Rating: None' }).click();
    await app.getByRole('menuitemradio', { name: '4' }).click();
    // The own rating shows at once from the device, while the average has to wait for the site.
    await expect(post.getByRole('button', { name: 'Rating: 4' })).toBeVisible();
    await expect(app.locator('page-addon-mod-forum-discussion').getByText('is still on this device')).toBeVisible();

    await context.setOffline(false);
    // One rating of 4 gives an average of 4, with the number of ratings in brackets.
    await expect(post).toContainText('Average of ratings: 4 (1)');
    await post.getByRole('button', { name: 'Average of ratings' }).click();
    await expect(app.locator('page-core-rating-ratings')).toContainText('Jonas Lindqvist');
});

test('a teacher corrects a post in the form that it opens', async ({ app, site }) => {
    await logInAs(app, site, 'teacher');
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();
    const post = app.locator('page-addon-mod-forum-discussion addon-mod-forum-post').first();
    await post.getByRole('button', { name: 'Options of the post' }).click();
    // With the keyboard: the menu gives the focus back while the form opens, which must not begin at "Cancel".
    await app.getByRole('menuitem', { name: 'Edit' }).press('Enter');
    const form = app.locator('page-addon-mod-forum-edit-post');
    await expect(form.locator('[contenteditable=true]')).toContainText('It sat under the third stone');
    // The keys of the menu and the opening of the form compete for the focus, so this waits until
    // it has settled in the text.
    await expect(form.locator('[contenteditable=true]')).toBeFocused();
    await form.getByLabel('Subject').fill('A crab that has moulted');
    await form.getByRole('button', { name: 'Save' }).click();
    // The form must be gone first, so that the checks below speak of the discussion as the reader
    // sees it after saving.
    await expect(form).toBeHidden();
    await expect(post).toContainText('A crab that has moulted');
    // Only the subject was filled in, so the old text must have been sent back unchanged with it.
    await expect(post).toContainText('Is it ill?');
});

test('an old discussion that opens at the second try can be locked, pinned and starred', async ({ app, site }) => {
    const { control } = site;
    const forums = (await control.act('teacher', 'mod_forum_get_forums_by_courses')) as { id: number; name: string }[];
    const forumid = forums.find(({ name }) => name === 'What did you find?')!.id;
    const list = 'mod_forum_get_forum_discussions';
    // Read before the new discussions are added, so that its last entry is an old one, which they
    // then push down.
    const { discussions } = (await control.act('teacher', list, { forumid })) as { discussions: { discussion: number }[] };
    // Forty-five newer discussions put the old one far down the list, so it can be missing from
    // the part that is read first.
    for (let count = 0; count < 45; count++) {
        const subject = `Find ${count}`;
        await control.act('teacher', 'mod_forum_add_discussion', { forumid, subject, message: '<p>Look!</p>' });
    }

    await logInAs(app, site, 'teacher');
    // Makes the first opening fail, so that what the menu offers is tested on a page that
    // recovered by "Try again".
    control.fail('error500', 'mod_forum_get_discussion_posts');
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const retry = discussion.getByRole('button', { name: 'Try again' });
    await followLink(app, `${site.url}/mod/forum/discuss.php?d=${discussions.at(-1)!.discussion}`, retry);
    control.behave();
    await retry.click();
    await expect(discussion.locator('addon-mod-forum-post').first()).toBeVisible();
    // Empties the record after the posts are shown, so a call for the list that is found below was
    // made for the menu.
    control.forgetRequests();
    await discussion.getByRole('button', { name: 'Options', exact: true }).click();
    await expect(app.getByRole('menuitem')).toHaveText(['Lock this discussion', 'Pin this discussion', 'Star this discussion']);
    // It stands far down the list, which those who only read need not wait for.
    expect(control.calls()).toContain(list);
});

test('a reply lives on when the discussion is put in another order, and is brought into view once sent', async ({
    app,
    site,
}) => {
    const forums = (await site.control.act('student', 'mod_forum_get_forums_by_courses')) as { id: number; name: string }[];
    const forumid = forums.find(({ name }) => name === 'What did you find?')!.id;
    const { discussions } = (await site.control.act('student', 'mod_forum_get_forum_discussions', { forumid })) as {
        discussions: { discussion: number; name: string }[];
    };
    const discussionid = discussions.find(({ name }) => name === 'A crab without a shell')!.discussion;
    const readPosts = async () =>
        ((await site.control.act('student', 'mod_forum_get_discussion_posts', { discussionid })) as { posts: { id: number }[] })
            .posts;
    // The lowest number belongs to the oldest post, the one that began the discussion; the added
    // posts all answer it.
    const postid = Math.min(...(await readPosts()).map(({ id }) => id));
    // Long lists are drawn in steps, and this one ends with a step.
    for (let count = (await readPosts()).length; count < 24; count++) {
        const post = { postid, subject: 'Re: A crab', message: `<p>Number ${count}</p>` };
        await site.control.act('teacher', 'mod_forum_add_discussion_post', post);
    }

    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const posts = discussion.locator('addon-mod-forum-post');
    const text = discussion.locator('[contenteditable=true]');
    // The choices are radio items of the same menu as the other options, so it has to be opened
    // anew for each change.
    const order = async (name: string) => {
        await discussion.getByRole('button', { name: 'Options', exact: true }).click();
        await app.getByRole('menuitemradio', { name }).click();
    };
    // Waits for the whole list, since the post to be answered is drawn in one of the later steps.
    await expect(posts).toHaveCount(24);
    await posts.filter({ hasText: 'Number 20' }).getByRole('button', { name: 'Reply' }).click();
    await expect(text).toBeFocused();
    await app.keyboard.type('Mine has one again.');
    await order('newest first');
    // One of the added posts in second place shows that the new order has taken effect; until
    // then, the checks of the editor would prove nothing.
    await expect(posts.nth(1)).toContainText('Number');
    await expect(text).toHaveText('Mine has one again.');
    await expect(text).toBeInViewport();
    // Finds the row by the editor inside it, so this tells to which post the editor belongs after
    // the move, and not merely that it still exists.
    await expect(discussion.locator('.addon-mod-forum-row', { has: app.locator('[contenteditable=true]') })).toContainText(
        'Number 20',
    );

    // Back in this order a new reply belongs at the very end, away from the post it answers, so
    // the view has to move to show it.
    await order('oldest first');
    await discussion.getByRole('button', { name: 'Send', exact: true }).click();
    await expect(posts.last()).toContainText('Mine has one again.');
    // Being in the list is not enough: in a list of this length the last post is out of view
    // unless the app scrolls to it.
    await expect(posts.last()).toBeInViewport();
});
