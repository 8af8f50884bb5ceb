// Files that people add: recorded in the browser, kept without a network, sent later, and their own files on the site.
import type { Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import {
    dialog,
    expect,
    expectNames,
    followLink,
    goOffline,
    logInAs,
    openActivity,
    openTab,
    screen,
    test,
    UNSENT,
} from './support.ts';

/** The one before it may still be fading: its file is there already. */
const sheet = (app: Page) => app.locator('ion-action-sheet').last();

/**
 * The sheet with the button must already be opening when this is called. The content defaults to
 * the name, so notes.txt is a text file of nine bytes that holds "notes.txt"; the tests with size
 * limits and with a picture build on that.
 */
async function chooseFile(app: Page, name: string, content = name): Promise<void> {
    // The wait starts before the click, as the browser opens its chooser during the click and the
    // event would be missed by a later listener. It is awaited once the click is done.
    const choosing = app.waitForEvent('filechooser');
    const choice = sheet(app).getByRole('button', { name: 'Choose a file' });
    await expect(choice).toBeVisible();
    // It may stand where the button was that has opened the sheet.
    await app.evaluate(() => void document.dispatchEvent(new Event('input')));
    await choice.click();
    await (await choosing).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(content) });
}

async function openWriting(app: Page): Promise<void> {
    await openTab(app, 'More');
    await app.getByRole('button', { name: 'Parts of the interface' }).click();
    await app.getByRole('button', { name: 'Writing' }).click();
}

/** The site's other menu entries decide whether it has a tab of its own. */
async function openFiles(app: Page): Promise<void> {
    await openTab(app, 'More');
    // Without exact, the search would take any entry that merely contains the word, in upper or
    // lower case.
    await screen(app, 'mainmenu-more').getByText('Files', { exact: true }).click();
}

test('a photo, a recording and a video are added offline, and sent with their text later', async ({ app, site, context }) => {
    await logInAs(app, site);
    await openWriting(app);
    const page = screen(app, 'examples-writing');
    const capture = screen(app, 'platform-capture-media');
    // The page has to be there before the network goes, so that what follows tests the adding of
    // files and not the loading of the page.
    await expect(page.getByRole('button', { name: 'Add file' })).toBeVisible();
    await goOffline(app);

    // Each text names two buttons: the one in the sheet that leads to the capture screen, and the
    // one on that screen that takes the photo or starts the recording.
    for (const kind of ['Take a photo', 'Record sound', 'Record a video']) {
        await page.getByRole('button', { name: 'Add file' }).click();
        await sheet(app).getByRole('button', { name: kind }).click();
        await capture.getByRole('button', { name: kind }).click();
        await expectNames(app);
        // A photo is there at once and has no Stop. For sound and video, recording ends first, and
        // then leaving is tried.
        if (kind !== 'Take a photo') {
            // A second tap comes before the app has drawn anything.
            await capture.getByRole('button', { name: 'Stop' }).evaluate((button) => {
                // Both clicks run in one call within the page, so nothing can be drawn between
                // them. Two clicks by Playwright would each wait for the button to be ready and
                // leave the app time to remove it.
                (button as HTMLElement).click();
                (button as HTMLElement).click();
            });
            // Nobody loses a recording by a touch of the wrong button.
            await expect(capture.getByRole('button', { name: 'Use it' })).toBeVisible();
            // The first Cancel wants to leave the capture screen and brings up a question. The
            // second one answers that question with no, so the recording is still there for "Use
            // it" below.
            await capture.getByRole('button', { name: 'Cancel' }).click();
            await dialog(app).getByRole('button', { name: 'Cancel' }).click();
        }
        await capture.getByRole('button', { name: 'Use it' }).click();
        // The next round looks for the last sheet on the page, so this one has to be gone before
        // another opens.
        await expect(sheet(app)).toHaveCount(0);
    }
    await page.getByRole('button', { name: 'Save' }).click();
    // A locator is looked up anew at each use. This one therefore serves before the reload, after
    // it, and again for the refused file further down.
    const waits = page.getByText('Saved on this device');
    await expect(waits).toBeVisible();

    // The files outlive the app, and an upload that breaks off.
    await app.reload();
    await openWriting(app);
    await expect(page.getByRole('button', { name: /^(image|audio|video)_\d{14}\./ })).toHaveCount(3);
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(waits).toBeVisible();
    // The failure is set while the browser is still offline, because sending may begin as soon as
    // the network returns. The count of 1 lets a later attempt through, without which the notice
    // below would never go.
    site.control.fail('cut', '/webservice/upload.php', 1);
    await context.setOffline(false);
    // The first attempt breaks off, so the time has to cover the wait for another one as well as
    // the sending itself.
    await expect(waits).toBeHidden({ timeout: 60_000 });

    const names = page.getByRole('button', { name: /^(image|audio|video)_\d{14}\.(jpeg|weba|webm)/ });
    // The array demands exactly three entries, each with a size that is not zero: "12.5 KB"
    // passes, "0 bytes" does not. An empty recording would be found out here.
    await expect(names).toHaveText(Array(3).fill(/[1-9][\d.]* (bytes|KB)/));

    // What is on the site is added to, and taken from, like what is new.
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    await page.getByRole('button', { name: /^Delete: audio/ }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await page.getByRole('button', { name: 'Add file' }).click();
    await chooseFile(app, 'notes.txt');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(page.getByRole('button', { name: 'Edit', exact: true })).toBeVisible();
    // Three files were there, one was deleted and one added, which makes three again. The count
    // alone would not tell which one went, so the next line asks for the audio by its name.
    await expect(page.getByRole('button', { name: /notes\.txt|^(image|audio|video)_/ })).toHaveCount(3);
    await expect(page.getByRole('button', { name: /^audio_/ })).toHaveCount(0);

    // The site refuses what waited: the user finds the file again beside the reason.
    await goOffline(app);
    await page.getByRole('button', { name: 'Edit', exact: true }).click();
    await page.getByRole('button', { name: 'Add file' }).click();
    await chooseFile(app, 'essay.txt');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect(waits).toBeVisible();
    // The nine bytes of essay.txt exceed a limit of one byte. The limit comes after the file was
    // accepted on the device, so the refusal can come only when it is sent.
    site.control.limitUploads(1);
    await context.setOffline(false);
    const refused = page.locator('core-refused-work');
    await expect(refused).toContainText('is too large', { timeout: 60_000 });
    await expect(refused.getByRole('button', { name: 'essay.txt' })).toBeVisible();
    // Dismissing would drop the user's work, so it is asked about first. The element itself stays
    // on the page, and the end of the matter shows in its being empty.
    await refused.getByRole('button', { name: 'Dismiss' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(refused).toBeEmpty();
});

test('a file waits while its uploads break off, though the site is there, and people hear of it', async ({ app, site }) => {
    await logInAs(app, site);
    await openWriting(app);
    const page = screen(app, 'examples-writing');
    // Without a count the failure goes on for every upload until behave() is called further down.
    site.control.fail('cut', '/webservice/upload.php');
    await page.getByRole('button', { name: 'Add file' }).click();
    await chooseFile(app, 'essay.txt');
    await page.getByRole('button', { name: 'Save' }).click();
    const waits = page.getByText('Saved on this device');
    await expect(waits).toBeVisible();

    // Imitates the return of the user to the app by the event alone. The test uses it to prompt
    // another attempt without waiting for the app's own time.
    const comeBack = () => app.evaluate(() => void document.dispatchEvent(new Event('visibilitychange')));
    const notice = page.locator('core-refused-work');
    // One return may not be enough for the notice, so each round sends the event again. The short
    // timeout matters: with a long one, a round would spend its time looking and not prompt the
    // next attempt.
    await expect(async () => {
        await comeBack();
        await expect(notice).toContainText('The file could not be uploaded.', { timeout: 1000 });
    }).toPass();
    await expect(notice).toContainText('They stay on this device and are sent later.');

    // The site has to behave before the event, or the attempt that it prompts would break off too.
    site.control.behave();
    await comeBack();
    await expect(waits).toBeHidden();
    await expect(page.getByRole('button', { name: 'essay.txt' })).toBeVisible();
    await expect(notice).toBeEmpty();
});

test('whoever sees that the wrong file is going up takes another one, and only that is handed in', async ({ app, site }) => {
    await logInAs(app, site);
    // Inside this test, this list takes the place of the one declared further down for the whole
    // module. It also has the assignment, which has no title field.
    const places = [
        { name: 'A letter to the harbour master', form: 'assign-edit', begin: 'Add your work', again: 'Edit your work' },
        { name: 'What did you find?', form: 'forum-new-discussion', begin: 'Start a discussion', title: 'Subject' },
        { name: 'A glossary', form: 'glossary-edit', begin: 'Add an entry', title: 'Word or phrase' },
    ];
    // Where no "again" is given, the entry is found by the title typed below, Whelk. The
    // assignment has no such entry and is opened by its own button.
    for (const { name, form, begin, title, again = /^Whelk/ } of places) {
        const page = await openActivity(app, site, name);
        const writing = screen(app, `addon-mod-${form}`);
        const save = writing.getByRole('button', { name: /^(Save|Send)$/ });
        await page.getByRole('button', { name: begin }).click();
        if (title) {
            await writing.getByLabel(title).fill('Whelk');
            await writing.locator('[contenteditable=true]').fill('Look!');
        }
        await writing.getByRole('button', { name: 'Add file' }).click();
        await chooseFile(app, 'wrong.txt');
        // Set between choosing and saving, it meets the upload of wrong.txt. The count of 1 leaves
        // that of right.txt alone.
        site.control.fail('silence', '/webservice/upload.php', 1);
        await save.click();
        // Of the three, only the assignment, the one without a title, asks for a confirmation on
        // saving. The same holds for the second save.
        if (!title) {
            await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
        }
        const waits = page.getByText(UNSENT).first();
        await expect(waits).toBeVisible();

        await page.getByRole('button', { name: again }).first().click();
        await writing.getByRole('button', { name: /^Delete: wrong/ }).click();
        await dialog(app).getByRole('button', { name: 'Delete' }).click();
        await writing.getByRole('button', { name: 'Add file' }).click();
        await chooseFile(app, 'right.txt');
        // The new file has to be listed before the save, which would otherwise run without it.
        await expect(writing.getByText('right.txt')).toBeVisible();
        await save.click();
        if (!title) {
            await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
        }
        await expect(writing).toBeHidden();
        await expect(page).toBeVisible();
        await expect(waits).toBeHidden();
    }
    const saves = ['mod_assign_save_submission', 'mod_forum_add_discussion', 'mod_glossary_add_entry'];
    // The filter keeps order and repetitions, so each place must have saved once, in the order of
    // the list. Had the work with wrong.txt been handed in as well, its call would stand there
    // twice and the comparison would fail.
    expect(site.control.calls().filter((call) => saves.includes(call))).toEqual(saves);
});

/** Where people write something that can be opened again while it is on its way. */
const places = [
    { name: 'What did you find?', form: 'forum-new-discussion', begin: 'Start a discussion', title: 'Subject' },
    { name: 'A glossary', form: 'glossary-edit', begin: 'Add an entry', title: 'Word or phrase' },
];

test('whoever only looks at what is going up does not stop it', async ({ app, site, context }) => {
    await logInAs(app, site);
    for (const { name, form, begin, title } of places) {
        const page = await openActivity(app, site, name);
        const writing = screen(app, `addon-mod-${form}`);
        await page.getByRole('button', { name: begin }).click();
        await writing.getByLabel(title).fill('Whelk');
        await writing.locator('[contenteditable=true]').fill('Look!');
        await writing.getByRole('button', { name: 'Add file' }).click();
        await chooseFile(app, 'whelk.txt');
        // A gate that the test opens itself. The upload stays under way for as long as the entry
        // is being looked at, whatever the speed of the machine.
        const arrival = Promise.withResolvers<void>();
        let uploads = 0;
        await context.route(/\/webservice\/upload\.php/, async (route) => {
            // Counted before the wait, so that an upload that is held back or given up counts as
            // well.
            uploads++;
            await arrival.promise;
            await route.continue();
        });
        await writing.getByRole('button', { name: /^(Save|Send)$/ }).click();
        const waits = page.getByText(UNSENT).first();
        await expect(waits).toBeVisible();

        await page
            .getByRole('button', { name: /^Whelk/ })
            .first()
            .click();
        await expect(writing.getByLabel(title)).toHaveValue('Whelk');
        await expect(writing.getByText('whelk.txt')).toBeVisible();
        arrival.resolve();
        // There is nothing to change any more.
        await expect(writing).toBeHidden();
        await expect(waits).toBeHidden();
        // Two would mean that opening the entry had stopped the upload and begun another.
        expect(uploads).toBe(1);
        // Gate and counter belong to one round, so the handler goes with them before the next
        // place sets up its own.
        await context.unrouteAll();
    }
});

test('whoever begins to change what has just left is asked nothing, and finds the change again', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    for (const { name, form, begin, title } of places) {
        const page = await openActivity(app, site, name);
        const writing = screen(app, `addon-mod-${form}`);
        const text = writing.locator('[contenteditable=true]');
        await page.getByRole('button', { name: begin }).click();
        await writing.getByLabel(title).fill('Whelk');
        await text.fill('Look!');
        const arrival = Promise.withResolvers<void>();
        await context.route(/webservice/, async (route) => {
            // The file has no part here: what is held back is the call that creates the entry,
            // known by its name in the body. Other requests pass at once, and one without a body
            // counts as an empty text.
            if (/mod_(forum_add_discussion|glossary_add_entry)/.test(route.request().postData() ?? '')) {
                await arrival.promise;
            }
            await route.continue();
        });
        await writing.getByRole('button', { name: /^(Save|Send)$/ }).click();
        const item = page.getByRole('button', { name: /^Whelk/ }).first();
        await item.click();
        await expect(writing.getByLabel(title)).toHaveValue('Whelk');
        // The caret goes to the end and the key is added there, so "Look!" becomes "Look!x", the
        // text looked for below. Calling fill would replace the content instead of typing into it.
        await text.press('End');
        await text.pressSequentially('x');
        await expect(app.locator('ion-loading')).toBeVisible();
        // Drafts are stored a second later, or when people turn to another window.
        await app.evaluate(() => void window.dispatchEvent(new Event('blur')));
        // The gate opens after the change has been typed and the blur has been sent. The other way
        // round, the form could close before there was a draft to find again.
        arrival.resolve();
        await expect(writing).toBeHidden();
        await expect(dialog(app)).toHaveCount(0);
        await expect(page.locator('core-refused-work')).toContainText('Look!x');
        await context.unrouteAll();
    }
});

test('a reply whose photo never gets through holds back no other, and says so itself', async ({ app, site }) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    await forum.getByText('A crab without a shell').click();
    const discussion = app.locator('page-addon-mod-forum-discussion');
    const posts = discussion.locator('addon-mod-forum-post');
    // Answers the opening post and gives back a locator, not a fixed element. The reply is found
    // by its text each time, so the same value follows it from waiting to sent.
    const write = async (text: string, file?: string) => {
        await posts.first().getByRole('button', { name: 'Reply' }).click();
        await discussion.locator('[contenteditable=true]').click();
        // The keys go to whatever has the focus, which is why the editor is clicked first.
        await app.keyboard.type(text);
        if (file) {
            await discussion.getByRole('button', { name: 'Add file' }).click();
            await chooseFile(app, file);
        }
        await discussion.getByRole('button', { name: 'Send', exact: true }).click();

        return posts.filter({ hasText: text });
    };

    site.control.fail('cut', '/webservice/upload.php');
    const stuck = await write('This is how it looked.', 'crab.txt');
    await expect(stuck).toContainText('Waits to be sent');
    const plain = await write('It has found a shell by now.');
    await expect(async () => {
        await app.evaluate(() => void document.dispatchEvent(new Event('visibilitychange')));
        await expect(stuck).toContainText('The file could not be uploaded.', { timeout: 1000 });
    }).toPass();
    // This reply was written after the one that is stuck, so it must have overtaken it.
    await expect(plain).not.toContainText(UNSENT);
    await expect(stuck).toContainText('Waits to be sent');
});

test('photos and recordings fit what the site takes, and nobody loses a recording by one touch', async ({ app, site }) => {
    // 40,000 bytes divided by 1,024 are 39.0625, which the message below shows as 39.06 KB.
    site.control.limitUploads(40_000);
    await logInAs(app, site);
    await openWriting(app);
    const page = screen(app, 'examples-writing');
    const capture = screen(app, 'platform-capture-media');
    await page.getByRole('button', { name: 'Add file' }).click();
    await sheet(app).getByRole('button', { name: 'Take a photo' }).click();
    await capture.getByRole('button', { name: 'Take a photo' }).click();
    await capture.getByRole('button', { name: 'Use it' }).click();
    await expect(page.getByRole('button', { name: /^image_/ }).first()).toBeVisible();

    await page.getByRole('button', { name: 'Add file' }).click();
    await sheet(app).getByRole('button', { name: 'Record sound' }).click();
    await capture.getByRole('button', { name: 'Record sound' }).click();
    // Nobody has tapped Stop: the recording ends by itself at the limit, and what was recorded up
    // to there can still be used.
    await expect(dialog(app)).toContainText('Maximum size for new files: 39.06 KB');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // Recording again would discard what is there, so it is asked about. Cancel keeps it for the
    // next line.
    await capture.getByRole('button', { name: 'Again' }).click();
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await capture.getByRole('button', { name: 'Use it' }).click();
    await expect(page.getByRole('button', { name: /^audio_/ }).first()).toBeVisible();
    await expect(sheet(app)).toHaveCount(0);

    // Some browsers offer to record a film, and then give nothing.
    await app.evaluate(() => Object.defineProperty(MediaRecorder.prototype, 'ondataavailable', { set() {} }));
    // Installed only now, as the recordings above need real time. From here on the clock can be
    // moved, and the ten seconds below pass at once.
    await app.clock.install();
    await page.getByRole('button', { name: 'Add file' }).click();
    await sheet(app).getByRole('button', { name: 'Record a video' }).click();
    await capture.getByRole('button', { name: 'Record a video' }).click();
    await capture.getByRole('button', { name: 'Stop' }).click();
    await app.clock.fastForward(10_000);
    await expect(dialog(app)).toContainText('The video could not be recorded.');
    await dialog(app).getByRole('button', { name: 'OK' }).click();

    // From here on, each request for a camera or microphone on this page fails with the error that
    // browsers give for a device in use.
    await app.evaluate(() => {
        const error = new DOMException('Could not start video source', 'NotReadableError');
        navigator.mediaDevices.getUserMedia = () => Promise.reject(error);
    });
    await sheet(app).getByRole('button', { name: 'Take a photo' }).click();
    await expect(dialog(app)).toContainText('Another program is using the camera');
});

test('a picture that the site refuses is told of in words', async ({ app, site }) => {
    await logInAs(app, site);
    const profile = screen(app, 'user-profile');
    // The site itself is asked for the student's id, which the address of the profile needs.
    const { userid } = (await site.control.act('student', 'core_webservice_get_site_info')) as { userid: number };
    await followLink(app, `${site.url}/user/profile.php?id=${userid}`, profile);
    await profile.getByRole('button', { name: 'New picture' }).click();
    // Its name says that it is one.
    await chooseFile(app, 'me.png');
    // No failure is set for this upload. The file holds the six letters of its own name and is no
    // picture, and that is what the site refuses.
    await expect(dialog(app)).toContainText('The file could not be uploaded.');
});

test('private files are listed, opened and added, and without a network what was there before', async ({ app, site }) => {
    await logInAs(app, site);
    await openFiles(app);
    const list = screen(app, 'addon-files-list');
    await expect(list.getByText('of 100 MB used')).toBeVisible();

    // A failed upload says so, and is tried again.
    await list.getByRole('button', { name: 'Upload a file' }).click();
    // The count of 1 makes the first upload fail and lets "Try again" succeed.
    site.control.fail('error500', '/webservice/upload.php', 1);
    await chooseFile(app, 'notes.txt');
    await dialog(app).getByRole('button', { name: 'Try again' }).click();
    await expect(list.getByText('notes.txt')).toBeVisible();
    // A second one of that name does not take the place of the first.
    await list.getByRole('button', { name: 'Upload a file' }).click();
    await chooseFile(app, 'notes.txt');
    // The array checks number and order too: both files are there, and the second has got a new
    // name.
    await expect(list.getByText(/^notes.*\.txt$/)).toHaveText(['notes.txt', 'notes(1).txt']);

    await list.getByRole('button', { name: 'Download' }).first().click();
    // The folder is opened while there is a network, so that its content is known when it is
    // opened again offline below.
    await list.getByRole('button', { name: 'Shore' }).click();
    await expect(list.getByText('Postcards')).toBeVisible();
    await list.getByRole('button', { name: 'Back' }).last().click();
    await list.locator('ion-select').click();
    await app.getByRole('radio', { name: 'Site files' }).click();
    await expect(list.getByText('House rules.pdf')).toBeVisible();

    await goOffline(app);
    await app.reload();
    await openFiles(app);
    // Site files were shown last, yet after the new start the private files are listed again, from
    // what the device has kept.
    await expect(list.getByText('notes.txt')).toBeVisible();
    await list.getByRole('button', { name: 'Shore' }).click();
    await expect(list.getByText('Postcards')).toBeVisible();
    await list.getByRole('button', { name: 'Back' }).last().click();
    await list.getByRole('button', { name: 'Upload a file' }).click();
    await expect(dialog(app)).toContainText('You have to be online to upload files.');
});

/** Saves a file that the site takes its time for. Gives what the browser asks from then on. */
async function sendSlowly(app: Page, { control }: RunningDemoSite, time: number) {
    await openWriting(app);
    const page = screen(app, 'examples-writing');
    const asked: string[] = [];
    // Once a listener is there, the page stands still until it answers. Dismissing the question on
    // closing means staying, so the page lives on and the test can go on with it.
    app.on('dialog', (question) => {
        asked.push(question.type());
        void question.dismiss();
    });
    // A request that has no status yet has not been answered, so the upload is still running.
    const isUnderWay = () => control.requests().some(({ path, status }) => path.endsWith('/upload.php') && !status);
    control.slow(time, '/webservice/upload.php');
    await page.getByRole('button', { name: 'Add file' }).click();
    await chooseFile(app, 'film.txt');
    await page.getByRole('button', { name: 'Save' }).click();
    await expect.poll(isUnderWay).toBe(true);
    // Whoever does not want to wait for it is let go.
    await expect(app.locator('ion-loading')).toHaveCount(0);
    // Asked a second time, because the loading box could also have gone by the end of the upload.
    // Here it went before that.
    expect(isUnderWay()).toBe(true);

    return { page, asked };
}

test('the browser asks before it closes on a file that is still going up, and not after that', async ({ app, site }) => {
    await logInAs(app, site);
    const { page, asked } = await sendSlowly(app, site, 15_000);
    // Closing in this way runs the page's own handlers and returns without waiting for the page to
    // close, so the question is polled for.
    await app.close({ runBeforeUnload: true });
    await expect.poll(() => asked).toEqual(['beforeunload']);

    await expect(page.getByText('Saved on this device')).toHaveCount(0);
    // The upload is over, and the page must now really close. The wait for that stands first, so
    // that the event cannot be missed.
    await Promise.all([app.waitForEvent('close'), app.close({ runBeforeUnload: true })]);
    expect(asked).toHaveLength(1);
});

test('whoever leaves an account while a file goes up is not held on its page', async ({ app, site }) => {
    // Only a new start rids the app of them.
    site.control.installPlugins(['local_canteen']);
    await logInAs(app, site);
    await openTab(app, 'More');
    const more = screen(app, 'mainmenu-more');
    await expect(more.getByText('Canteen', { exact: true })).toBeVisible();
    // A minute is long enough for the upload to be still under way when the account is left.
    const { asked } = await sendSlowly(app, site, 60_000);
    await openTab(app, 'More');
    await dialog(app).getByRole('button', { name: 'OK', exact: true }).click();
    // A new document has to load. Had the browser asked, the listener would have dismissed the
    // question, the page would have stayed, and this wait would fail.
    await Promise.all([app.waitForEvent('domcontentloaded'), more.getByText('Change site', { exact: true }).click()]);
    expect(asked).toEqual([]);
});
