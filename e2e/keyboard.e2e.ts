/*
 * Walks through the app with key presses and checks after each step where the focus is. Most ways
 * are built from stepTo(), which presses a key until a control has the focus, and press(), which
 * then uses that control. Each step therefore starts from where the one before left the focus, and
 * the order within a test matters. The tests cover pages that open and close, the order of fields
 * and buttons in a form, input methods, and controls that vanish after they are pressed.
 */
import type { Locator, Page } from '@playwright/test';

import { computer, phone } from './devices.ts';
import {
    addFile,
    addSite,
    demoPassword,
    dialog,
    expect,
    fillIn,
    launch,
    logInAs,
    openActivity,
    screen,
    test,
} from './support.ts';

// In a small window, where pages cover each other.
test.use({ ...computer, viewport: phone.viewport });

/** Steps on until a control has the focus, as people do who cannot point at it. */
async function stepTo(app: Page, control: Locator, key = 'Tab'): Promise<void> {
    // A control that is not there yet would use up the steps while the page is still loading, so
    // its appearance is awaited first.
    await expect(control).toBeVisible();
    // Focus inside the control counts as well, because components such as ion-item may hold the
    // real button within them.
    const hasFocus = () => control.evaluate((element) => element.matches(':focus, :focus-within'));
    // The focus is checked before the first key, so a control that already has it costs no step.
    // The limit of 120 ends the test with the name of the control if it cannot be reached, instead
    // of going round for good.
    for (let steps = 0; !(await hasFocus()); steps++) {
        expect(steps, `steps to ${control}`).toBeLessThan(120);
        await app.keyboard.press(key);
    }
}

/**
 * The two keys have different tasks: step moves the focus to the control, and key is pressed once
 * it is there. For what lies before the current place, step is Shift+Tab.
 */
async function press(app: Page, control: Locator, key = 'Enter', step = 'Tab'): Promise<void> {
    await stepTo(app, control, step);
    await app.keyboard.press(key);
}

/** The page on top has the focus at its title, which is a heading, so that the next step leads into it. */
async function expectOpened(app: Page, page: Locator, name: string): Promise<void> {
    const title = page.locator('ion-title, h1').first();
    await expect(title).toBeFocused();
    await expect(title).toHaveRole('heading');
    // The title of the window has to follow the page too, with its name before that of the app.
    await expect(app).toHaveTitle(`${name} – Quenlark`);
}

test('the keyboard alone leads through the main ways, and each page has the focus', async ({ app, site }) => {
    // Nothing is clicked first: the address field must have the focus by itself, or the typed
    // address would go nowhere.
    await expect(app.getByLabel('Site address')).toBeFocused();
    await app.keyboard.type(site.url);
    await app.keyboard.press('Enter');
    await expect(app.getByLabel('Username')).toBeFocused();
    await app.keyboard.type('student');
    await stepTo(app, app.getByLabel('Password', { exact: true }));
    await app.keyboard.type(demoPassword);
    await app.keyboard.press('Enter');
    // Pages can be nested, and an outer one contains the titles of those inside it. Only a page
    // with a header directly beneath it is taken, so that the title is its own.
    const home = app
        .locator('.ion-page:not(.ion-page-hidden)')
        .filter({ has: app.locator('> ion-header ion-title') })
        .first();
    await expect(home.locator('ion-title').first()).toBeFocused();

    const course = app.getByRole('button', { name: 'Life on the shore', exact: true });
    await press(app, course);
    const section = screen(app, 'course-section');
    await expectOpened(app, section, 'Life on the shore');

    // A row's label may go on after the name, so only its beginning is compared. The question mark
    // is escaped, since in a pattern it would make the letter before it optional: 'What did you
    // find?' becomes '^What did you find\?'.
    const open = (name: string) => section.getByRole('button', { name: new RegExp(`^${name.replace('?', '\\?')}`) }).first();
    // All activities open in the same kind of page, so the title tells which one is meant.
    const activity = (name: string) =>
        screen(app, 'course-module-index').filter({ has: app.locator('ion-title', { hasText: name }) });
    /** Back to the row that led here, from which people go on. */
    const back = async (page: Locator, row: Locator) => {
        // The Back button lies before the content, so it is reached backwards.
        await press(app, page.getByRole('button', { name: 'Back', exact: true }), 'Enter', 'Shift+Tab');
        await expect(row).toBeFocused();
    };

    await test.step('hand in', async () => {
        const name = 'Your square metre';
        await press(app, open(name));
        await expectOpened(app, activity(name), name);
        await press(app, activity(name).getByRole('button', { name: 'Add your work' }).first());
        const form = app.locator('page-addon-mod-assign-edit');
        await expect(form.locator('ion-title')).toBeFocused();
        await stepTo(app, form.locator('[contenteditable=true]'));
        await app.keyboard.type('Dear harbour master');
        // Save is reached backwards from the text.
        await stepTo(app, form.getByRole('button', { name: 'Save', exact: true }), 'Shift+Tab');
        await app.keyboard.press('Enter');
        await expect(activity(name)).toContainText('Dear harbour master');
        // The form is gone, and the focus must be somewhere in the page below. If it were lost,
        // the way back would have to start from nowhere.
        await expect(activity(name).locator(':focus')).toHaveCount(1);
        await back(activity(name), open(name));
    });

    await test.step('reply', async () => {
        const name = 'What did you find?';
        await press(app, open(name));
        await expectOpened(app, activity(name), name);
        const row = activity(name).locator('addon-mod-forum-index ion-item', { hasText: 'A crab without a shell' });
        await press(app, row);
        const discussion = app.locator('page-addon-mod-forum-discussion');
        await expectOpened(app, discussion, 'A crab without a shell');
        await press(app, discussion.getByRole('button', { name: 'Reply' }).first());
        await expect(discussion.locator('[contenteditable=true]')).toBeFocused();
        await app.keyboard.type('I saw one too.');
        await press(app, discussion.getByRole('button', { name: 'Send', exact: true }));
        await expect(discussion).toContainText('I saw one too.');
        await expect(discussion.locator(':focus')).toHaveCount(1);
        // There are two levels to leave, the discussion and then the forum, and each must give the
        // focus back to the row that opened it.
        await back(discussion, row);
        await back(activity(name), open(name));
    });

    await test.step('answer a quiz', async () => {
        const name = 'Do you know the tides?';
        // The next section begins at its name, and not at the arrow below the last one.
        await press(app, section.getByRole('button', { name: /^Previous/ }));
        await expect(section.locator('#core-course-section-button')).toBeFocused();
        await press(app, open(name));
        await expectOpened(app, activity(name), name);
        await press(app, activity(name).getByRole('button', { name: 'Start the quiz' }));
        const player = app.locator('page-addon-mod-quiz-player');
        await expectOpened(app, player, name);
        // Within a group, arrows lead on.
        await press(app, player.getByLabel('One'), 'ArrowDown');
        await expect(player.getByLabel('Two')).toBeChecked();
        await press(app, player.getByRole('button', { name: 'Next' }));
        // The next question appears within the same page, so the focus goes to the form and not to
        // the title.
        await expect(player.locator('form')).toBeFocused();
        await press(app, player.getByLabel('True'), 'Space');
        // The button that led here said 'Start the quiz'. With an attempt begun it is another one,
        // and the focus has to find that instead.
        await back(player, activity(name).getByRole('button', { name: 'Go on with your attempt' }));
        await back(activity(name), open(name));
    });
});

test('the Tab key leads from a subject into the text, and from there back to its buttons', async ({ app, site }) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.getByRole('button', { name: 'Start a discussion' }).click();
    const form = screen(app, 'addon-mod-forum-new-discussion');
    const subject = form.getByLabel('Subject');
    const text = form.getByRole('textbox', { name: 'Message' });
    // The editor has to be ready before Tab is pressed, as the focus would otherwise pass it by.
    await expect(text).toBeEditable();
    await subject.focus();
    await app.keyboard.type('Trip');
    await app.keyboard.press('Tab');
    await app.keyboard.type('Bring your boots.');
    await expect(text).toHaveText('Bring your boots.');
    // Going forwards, Tab must skip the buttons of the editor. Neither the focus nor the typed
    // space may have set off Bold on the way.
    await expect(text.locator('strong, b')).toHaveCount(0);
    // Backwards the buttons are within reach: from the text to Bold, and from there to the
    // subject. Forwards again, the way goes straight to the text.
    await app.keyboard.press('Shift+Tab');
    await expect(form.getByRole('button', { name: 'Bold' })).toBeFocused();
    await app.keyboard.press('Shift+Tab');
    await expect(subject).toBeFocused();
    await app.keyboard.press('Tab');
    await expect(text).toBeFocused();
});

test('Return that only ends a word, as in Japanese, does not leave the field', async ({ app, site }) => {
    // Playwright's own keyboard has no composition, so the events are sent through the DevTools
    // protocol, which only Chromium offers.
    const devtools = await app.context().newCDPSession(app);
    await addSite(app, site.url);
    const name = app.getByLabel('Username');
    await name.focus();
    // As an input method on a Mac does it.
    await devtools.send('Input.imeSetComposition', { text: '山田', selectionStart: 2, selectionEnd: 2 });
    // 229 is the key code that browsers report while an input method handles the key. The key is
    // still named Enter, so code that looks at the name alone would take it for the end of the
    // field.
    await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key: 'Enter', windowsVirtualKeyCode: 229 });
    await devtools.send('Input.insertText', { text: '山田' });
    await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', key: 'Enter' });
    await expect(name).toHaveValue('山田');
    // An Enter that counted would have moved the focus on to the password.
    await expect(name).toBeFocused();
    await fillIn(app, 'teacher');
    await expect(screen(app, 'mainmenu')).toBeVisible();
});

test('who presses what then goes away, or goes grey, goes on beside it', async ({ app, site }) => {
    // Waits until the dialog has taken the focus. Steps made before that would wander through the
    // page behind it.
    const agree = async (name: string) => {
        await expect(dialog(app).locator(':focus')).toHaveCount(1);
        await press(app, dialog(app).getByRole('button', { name, exact: true }));
    };

    await test.step('a wrong password', async () => {
        await expect(app.getByLabel('Site address')).toBeFocused();
        await app.keyboard.type(site.url);
        await app.keyboard.press('Enter');
        await expect(app.getByLabel('Username')).toBeFocused();
        await app.keyboard.type('student');
        const password = app.getByLabel('Password', { exact: true });
        await stepTo(app, password);
        await app.keyboard.type('wrong');
        await app.keyboard.press('Enter');
        await agree('OK');
        // The dialog is gone, and the focus returns to the field that has to be corrected.
        await expect(password).toBeFocused();
        await fillIn(app, 'student');
        await expect(screen(app, 'mainmenu')).toBeVisible();
    });

    await test.step('a reply', async () => {
        await launch(app, site.control.findAddress('What did you find?'));
        await press(app, app.getByRole('button', { name: /^A crab without a shell/ }));
        const discussion = screen(app, 'addon-mod-forum-discussion');
        const reply = discussion.getByRole('button', { name: 'Reply' }).first();
        const field = discussion.locator('[contenteditable=true]');
        await press(app, reply);
        await expect(field).toBeFocused();
        await press(app, discussion.getByRole('button', { name: 'Cancel' }));
        await expect(reply).toBeFocused();
        // Return is pressed without stepping anywhere, which shows that the button not only looks
        // focused but works at once.
        await app.keyboard.press('Enter');
        await expect(field).toBeFocused();
        await app.keyboard.type('I saw one too.');
        await press(app, discussion.getByRole('button', { name: 'Send', exact: true }));
        // The reply has been sent once this message exists. It is only asked to be attached, as a
        // status can be meant for screen readers alone. The focus is checked after it, when the
        // form has made way.
        await expect(app.getByRole('status').filter({ hasText: /^Done$/ })).toBeAttached();
        await expect(reply).toBeFocused();
    });

    await test.step('a message', async () => {
        await launch(app, `${site.url}/message/index.php?id=3`);
        const talk = screen(app, 'addon-messages-discussion');
        const field = talk.getByRole('textbox');
        await stepTo(app, field);
        await app.keyboard.type('Hello');
        await press(app, talk.getByRole('button', { name: 'Send' }));
        // The field is emptied after sending and keeps the focus, so that the next message can be
        // typed straight away.
        await expect(field).toHaveValue('');
        await expect(field).toBeFocused();
    });

    await test.step('files, and work that is handed in', async () => {
        const page = await openActivity(app, site, 'A letter to the harbour master');
        await press(app, page.getByRole('button', { name: 'Add your work' }));
        const form = app.locator('page-addon-mod-assign-edit');
        for (const name of ['a.txt', 'b.txt', 'c.txt']) {
            await addFile(form, name);
            // The sheet for choosing a file must be gone before the next one is added, or the two
            // would get in each other's way.
            await expect(app.locator('ion-action-sheet')).toHaveCount(0);
        }
        // Deleting b.txt leads to c.txt, which moves up into its place. After c.txt nothing
        // follows in the list, so the focus goes on to 'Add file', and not back to a.txt.
        for (const [name, step, next] of [
            ['b.txt', 'Shift+Tab', /^c.txt/],
            ['c.txt', 'Tab', 'Add file'],
        ] as const) {
            await press(app, form.getByRole('button', { name: `Delete: ${name}` }), 'Enter', step);
            await agree('Delete');
            await expect(form.getByRole('button', { name: next })).toBeFocused();
        }
        await press(app, form.getByRole('button', { name: 'Save', exact: true }), 'Enter', 'Shift+Tab');
        await agree('OK');
        await page.getByLabel('This is my own work').check();
        // With the site slowed, the button stays for a while after the press before it goes away.
        // The focus must still be in the content when that is over.
        site.control.slow(500);
        await press(app, page.getByRole('button', { name: 'Submit for grading' }));
        await agree('OK');
        await expect(page.getByRole('button', { name: 'Submit for grading' })).toHaveCount(0);
        await expect(page.locator('ion-content :focus')).toHaveCount(1);
    });
});
