/*
 * Follows a student's work on an assignment from the form to the site and back, through restarts,
 * lost connections, a refusal and a deadline that passes. The first test goes through handing in,
 * changing offline and being refused; the second moves the deadline back and forth to see where a
 * draft goes. Both change the site behind the app's back through its control, and a reload makes
 * the app start anew. What is unfinished must turn up either in the form or in the box for refused
 * work.
 */
import { addFile, dialog, expect, goOffline, logInAs, openActivity, test, UNSENT } from './support.ts';

/**
 * In seconds, like the cutoff date of the site: 86400.
 */
const DAY = 24 * 60 * 60;

test('a student hands in a text and a file, changes them offline, and the site gets it all', async ({ app, site, context }) => {
    await logInAs(app, site);
    const name = 'A letter to the harbour master';
    const assignment = await openActivity(app, site, name);
    const form = app.locator('page-addon-mod-assign-edit');
    const text = form.locator('[contenteditable="true"]');
    // Ends with the confirmation and does not wait for the result, because the callers expect
    // different ones: work on the page, work not sent yet, or a refusal.
    const save = async () => {
        await form.getByRole('button', { name: 'Save', exact: true }).click();
        await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    };

    await assignment.getByRole('button', { name: 'Add your work' }).click();
    await text.click();
    await app.keyboard.type('There is a stone.');
    await addFile(form, 'stone.txt', { buffer: Buffer.from('stone') });

    // The app is stopped. Both come back, and whoever is quick sends both.
    await app.reload();
    await openActivity(app, site, name);
    // The label may be that for adding or that for editing, and either will do.
    await assignment.getByRole('button', { name: /your work/ }).click();
    await expect(text).toContainText('There is a stone.');
    await save();
    await expect(assignment.getByText('stone.txt')).toBeVisible();
    await expect(assignment.getByText('Draft, not submitted')).toBeVisible();
    await expect(assignment.getByText('There is a stone.')).toBeVisible();

    await goOffline(app);
    await assignment.getByRole('button', { name: 'Edit your work' }).click();
    await text.click();
    // A click may put the cursor anywhere in the text. End moves it behind the last word, so the
    // sentence is added and does not split the first one.
    await app.keyboard.press('End');
    await app.keyboard.type(' It moved.');
    // Whoever goes back is asked.
    await form.getByRole('button', { name: 'Back' }).click();
    // Cancel stays in the form with the text, which is then saved.
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await save();
    await expect(assignment.getByText('Not sent yet')).toBeVisible();
    await expect(assignment.getByText('There is a stone. It moved.')).toBeVisible();

    await context.setOffline(false);
    // Once no mark of unsent work is left, the lines below are about what the site has received.
    await expect(assignment.getByText(UNSENT)).toHaveCount(0);
    await expect(assignment.getByText('There is a stone. It moved.')).toBeVisible();
    await expect(assignment.getByText('stone.txt')).toBeVisible();

    // What the site refuses stays in the form.
    await assignment.getByRole('button', { name: 'Edit your work' }).click();
    await expect(text).toContainText('It moved.');
    // Lowered while the form is already open. With "Again." the text has seven words, four more
    // than the site now takes.
    site.control.changeModule(site.control.findModule(name), { settings: { wordlimit: 3 } });
    await text.click();
    await app.keyboard.press('End');
    await app.keyboard.type(' Again.');
    await save();
    await expect(dialog(app)).toContainText('At most 3 words are allowed.');
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    // The refusal must not cost the text: it stays in the form, and after going back it is shown
    // on the page of the assignment.
    await expect(text).toContainText('It moved. Again.');
    await form.getByRole('button', { name: 'Back' }).click();
    await expect(assignment.locator('core-refused-work')).toContainText('There is a stone. It moved. Again.');
});

test('what was begun can be read and copied once it is too late, and comes back into the form if there is more time', async ({
    app,
    site,
    context,
}) => {
    const name = 'Your square metre';
    // Clears the activity first, so that the button for adding work is offered.
    site.control.emptyActivity(name);
    // Moves the cutoff date relative to now, in whole seconds: -DAY puts it a day back, DAY a day
    // ahead.
    const endIn = (seconds: number) => {
        const cutoffdate = Math.floor(Date.now() / 1000) + seconds;
        site.control.changeModule(site.control.findModule(name), { settings: { cutoffdate } });
    };
    await logInAs(app, site);
    const assignment = await openActivity(app, site, name);
    const form = app.locator('page-addon-mod-assign-edit');
    const text = form.locator('[contenteditable="true"]');
    await assignment.getByRole('button', { name: 'Add your work' }).click();
    await addFile(form, 'limpets.txt');
    await text.click();
    await app.keyboard.type('Eleven limpets.');
    // The time runs out while text and file are only in the form, before anything was saved.
    endIn(-DAY);
    await app.reload();

    await openActivity(app, site, name);
    const begun = assignment.locator('core-refused-work section');
    await expect(begun).toContainText('Eleven limpets.');
    await expect(begun).toContainText('limpets.txt');
    await expect(begun.getByRole('button', { name: 'Copy text' })).toBeVisible();
    // It belongs to this assignment only.
    const other = await openActivity(app, site, 'Last year’s report');
    // Waiting for this text first makes sure that the page is filled. On an empty page the absence
    // below would prove nothing.
    await expect(other.getByText('Your work has arrived.')).toBeVisible();
    await expect(other.locator('core-refused-work section')).toHaveCount(0);

    // With time left again, the draft has to return to the form with both its text and its file.
    endIn(DAY);
    await app.reload();
    await openActivity(app, site, name);
    await assignment.getByRole('button', { name: 'Add your work' }).click();
    await expect(text).toContainText('Eleven limpets.');
    await expect(form.getByText('limpets.txt')).toBeVisible();

    endIn(-DAY);
    await app.reload();
    await openActivity(app, site, name);
    await expect(begun).toBeVisible();
    // Dismissing has to work without a connection too, as the draft is on the device.
    await goOffline(app);
    await begun.getByRole('button', { name: 'Dismiss' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(begun).toHaveCount(0);
    await context.setOffline(false);
    endIn(DAY);
    await app.reload();
    await openActivity(app, site, name);
    await assignment.getByRole('button', { name: 'Add your work' }).click();
    // The button shows that the form is ready. Only then does an empty text mean that the draft is
    // really gone, and not just hidden from the page of the assignment.
    await expect(form.getByRole('button', { name: 'Add file' })).toBeVisible();
    await expect(text).toHaveText('');
    await expect(form.getByText('limpets.txt')).toHaveCount(0);
});
