/*
 * On a device whose storage has been filled, these tests go through the app in Chromium: one posts
 * in a forum and writes messages, the other takes a quiz, opens a document and logs out. Both log
 * in, wait until the app has put its pieces into the browser's private file system, and only then
 * fill the device. They fill it again before later stages, so that each of those starts from a
 * full device too.
 */
import type { Page } from '@playwright/test';

import {
    addFile,
    dialog,
    documentArrives,
    expect,
    fillDevice,
    followLink,
    logInAs,
    openActivity,
    openTab,
    screen,
    test,
    typePassword,
} from './support.ts';

test.use({ isPrivate: true });

/** Until the app keeps what it needs then. It does so once it has nothing else to do. */
async function isPrepared(app: Page): Promise<void> {
    const countPieces = () =>
        app.evaluate(async () => {
            const root = await navigator.storage.getDirectory();
            // Without the create option this rejects as long as the folder does not exist. The
            // catch makes that undefined, so the loop below gets an empty list and the count is 0
            // instead of an error.
            const folder = await root.getDirectoryHandle('.quenlark-reserve').catch(() => undefined);
            const pieces: string[] = [];
            for await (const name of folder?.keys() ?? []) {
                pieces.push(name);
            }

            return pieces.length;
        });
    // The number is exact: with seven pieces, or nine, the poll goes on until it times out.
    await expect.poll(countPieces).toBe(8);
}

test('on a full device people read, post and write messages as ever', { tag: '@chromium' }, async ({ app, site }) => {
    await logInAs(app, site);
    await isPrepared(app);
    await fillDevice(app);

    const forum = await openActivity(app, site, 'What did you find?');
    await forum.locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' }).click();
    const discussion = app.locator('page-addon-mod-forum-discussion');
    await discussion.locator('addon-mod-forum-post').first().getByRole('button', { name: 'Reply' }).click();
    // The keyboard types into whatever has the focus, so keys sent before the editor has it would
    // be lost.
    await expect(discussion.locator('[contenteditable=true]')).toBeFocused();
    await app.keyboard.type('I saw one too.');
    await addFile(discussion, 'crab.jpg', { mimeType: 'image/jpeg', buffer: Buffer.alloc(400_000, 'crab') });
    await discussion.getByRole('button', { name: 'Send', exact: true }).click();
    const post = discussion.locator('addon-mod-forum-post', { hasText: 'I saw one too.' });
    await expect(post.getByRole('img', { name: 'crab.jpg' })).toBeVisible();

    await fillDevice(app);
    // Pages that lie below the current one stay in the document and are told by ion-page-hidden.
    // Locators are looked up anew at each use, which is why field can be made before any
    // conversation is open.
    const page = (name: string) => app.locator(`page-addon-messages-${name}:not(.ion-page-hidden)`).last();
    const openConversation = async () => {
        await openTab(app, 'Messages');
        const lists = page('group-conversations');
        const row = lists.locator('addon-messages-row').filter({ hasText: 'Mateo Quispe' });
        // The list that it is in opens by itself only as long as it is unread.
        await expect(async () => {
            // Each round looks again, as the row may have come up in the meantime. The limit of
            // five seconds ends a click that finds nothing, so that toPass can start over.
            if (!(await row.isVisible())) {
                await lists.getByRole('button', { name: 'Private' }).click({ timeout: 5000 });
            }
            await row.click({ timeout: 5000 });
        }).toPass();
    };
    const field = page('discussion').getByRole('textbox');
    await openConversation();
    await field.fill('Is it raining?');
    await page('discussion').getByRole('button', { name: 'Send' }).click();
    await expect(field).toHaveValue('');
    await expect(page('discussion')).toContainText('Is it raining?');
    await field.fill('And tomorrow?');
    await page('discussion').getByRole('button', { name: 'Back' }).click();
    await openConversation();
    // Now it is stored.
    await expect(field).toHaveValue('And tomorrow?');
    // A reload drops what the page holds in memory, so the draft can only come back from storage.
    await app.reload();
    await openConversation();
    await expect(field).toHaveValue('And tomorrow?');
    await expect(app.locator('ion-alert')).toHaveCount(0);
});

test('on a full device people take a quiz, read a document and log out as ever', { tag: '@chromium' }, async ({ app, site }) => {
    site.control.forceLogout();
    await logInAs(app, site);
    await isPrepared(app);
    await fillDevice(app);

    const quiz = await openActivity(app, site, 'Lights and buoys');
    const player = app.locator('page-addon-mod-quiz-player');
    const next = player.getByRole('button', { name: 'Next' });
    await quiz.getByRole('button', { name: 'Start the quiz' }).click();
    await player.getByLabel('Port').check();
    await next.click();
    await player.getByLabel('False').check();
    await next.click();
    await player.getByRole('button', { name: 'Hand in' }).click();
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    await expect(app.locator('page-addon-mod-quiz-review')).toContainText(/Question 1\s*Correct/);

    await fillDevice(app);
    // No reserve is made for one like this.
    site.control.changeFile('A file', 'content/0/tide-calendar.pdf', Buffer.alloc(15_000_000, '%PDF-1.4 '));
    const file = await openActivity(app, site, 'A file');
    // The wait starts before the click, so that a quick arrival is not missed. Awaiting it here
    // already would block the click that causes it.
    const arrives = documentArrives(app.context(), 'tide-calendar.pdf');
    await file.getByRole('button', { name: 'Open' }).first().click();
    await arrives;
    await expect(app.locator('ion-alert')).toHaveCount(0);

    await fillDevice(app);
    await openTab(app, 'More');
    await app.getByText('Log out', { exact: true }).click();
    await expect(screen(app, 'login-sites')).toBeVisible();
    await app.reload();
    // The link is followed once only: after the password the app must go on to its target by
    // itself.
    await followLink(app, site.control.findAddress('Why there are tides'), screen(app, 'login-reconnect'));
    await typePassword(app);
    await expect(screen(app, 'course-module-index').getByText('Why there are tides').first()).toBeVisible();
});
