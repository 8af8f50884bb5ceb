/*
 * Runs two stories on remarks that are written partly without a network. On a blog entry, comments
 * and a deletion wait on the device and arrive once, and a refused comment is kept apart from the
 * list. On a person's notes, a form that was begun survives a reload, and a note deleted before it
 * was sent leaves nothing behind. The counts at the end rest on the remarks that the earlier steps
 * left, so the order of the steps matters.
 */
import { dialog, expect, goOffline, launch, logInAs, screen, test, UNSENT } from './support.ts';

test('people comment on a blog offline, the site gets it once, and a refused comment stays at hand', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    const open = (path: string) => launch(app, site.url + path);
    await open('/blog/index.php?entryid=2');
    const counter = app.locator('core-comments').first();
    await counter.getByRole('button', { name: 'Comments: 2' }).click();
    const page = app.locator('page-core-comments-viewer');
    const comment = (text: string) => page.locator('core-remark', { hasText: text });
    await expect(comment('five of the old piles')).toBeVisible();
    const write = async (text: string) => {
        await page.getByRole('button', { name: 'Add a comment' }).click();
        const form = app.locator('page-core-comments-add');
        await form.getByRole('textbox').fill(text);
        await form.getByRole('button', { name: 'Save comment' }).click();
        // Until the form has gone, the step that follows could act on the wrong screen.
        await expect(form).toHaveCount(0);
    };

    await write('I took a picture.');
    await goOffline(app);
    await write('On the train');
    // Takes the place of the comment written just before it, so only this one is sent; the counts
    // below rest on that. What looks like a tag has to show as typed.
    await write('On the train, with <a lot> of time');
    await expect(comment('with <a lot> of time')).toContainText('Waits to be sent');
    await page.getByRole('button', { name: 'Delete comments' }).click();
    await comment('I took a picture.').getByRole('button', { name: 'Delete' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    // The site already has this one, so it stays in the list and is marked until the deletion can
    // be sent.
    await expect(comment('I took a picture.')).toContainText('Will be deleted');

    await context.setOffline(false);
    await expect(comment('I took a picture.')).toHaveCount(0);
    await expect(comment('with <a lot> of time').filter({ hasText: UNSENT })).toHaveCount(0);

    await goOffline(app);
    await write('Some spam');
    await context.setOffline(false);
    await expect(page.locator('core-refused-work')).toContainText('Some spam');
    // Two at the start, plus the picture and the later one from the train, less the picture: 2 + 2
    // - 1 = 3. The spam is not among them.
    await expect(page.locator('core-remark')).toHaveCount(3);
    const writes = site.control.calls().filter((name) => /comment_(add|del)/.test(name));
    // Sorted, because the order of the calls does not matter here. The adds are the picture, the
    // later comment from the train and the spam; sending one again would make a fourth.
    expect(writes.sort()).toEqual([...Array(3).fill('core_comment_add_comments'), 'core_comment_delete_comments']);

    await page.getByRole('button', { name: 'Back' }).click();
    await expect(counter).toContainText('Comments: 3');
});

test('a teacher writes notes about somebody, also offline, and finds them in the course', async ({ app, site, context }) => {
    await logInAs(app, site, 'teacher');
    const open = (path: string) => launch(app, site.url + path);
    await open('/user/view.php?id=2&course=2');
    await screen(app, 'user-profile').getByText('Notes', { exact: true }).click();
    const list = app.locator('page-addon-notes-list-page');
    const note = (text: string) => list.locator('core-remark', { hasText: text });
    const write = async (text: string) => {
        await list.getByRole('button', { name: 'Add a note' }).click();
        const form = app.locator('page-addon-notes-add');
        await form.getByRole('textbox').fill(text);
        await form.getByRole('button', { name: 'Add a note' }).click();
        await expect(form).toHaveCount(0);
    };

    // Begun, and still there with who may read it when the app was stopped.
    await list.getByRole('button', { name: 'Add a note' }).click();
    const begun = app.locator('page-addon-notes-add');
    await begun.getByRole('textbox').fill('Sings while counting');
    await begun.getByRole('combobox').selectOption('site');
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await open('/user/view.php?id=2&course=2');
    await screen(app, 'user-profile').getByText('Notes', { exact: true }).click();
    await list.getByRole('button', { name: 'Add a note' }).click();
    await expect(begun.getByRole('textbox')).toHaveValue('Sings while counting');
    await expect(begun.getByRole('combobox')).toHaveValue('site');
    await begun.getByRole('button', { name: 'Close' }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    await expect(begun).toHaveCount(0);

    await write('Knows every bird.');
    await expect(note('Knows every bird.')).toBeVisible();
    await goOffline(app);
    // The entity has to show as typed and not as a plain ampersand.
    await write('Typed &amp; deleted');
    await write('Wants to give a talk.');
    await expect(note('Wants to give a talk.')).toContainText('Waits to be sent');
    await list.getByRole('button', { name: 'Delete notes' }).click();
    await note('Typed &amp; deleted').getByRole('button', { name: 'Delete' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    // It was never sent, so it goes at once, still offline, instead of being marked.
    await expect(note('Typed &amp; deleted')).toHaveCount(0);

    await context.setOffline(false);
    await expect(note('Wants to give a talk.')).not.toContainText(UNSENT);
    await expect(list.locator('core-remark')).toHaveCount(2);
});
