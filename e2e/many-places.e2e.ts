// One person with several conversations, accounts and forms at once, led to and fro by notifications and links.
import type { BrowserContext, Locator, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { addPhoto, EXAM, letTimeEnd, openExam, player as players, readAttempt } from './exams.ts';
import { offerServices } from './services.ts';
import {
    beforeAnswer,
    courseButton,
    dialog,
    expect,
    followLink,
    launchWithToken,
    logInAs,
    openActivity,
    openTab,
    screen,
    test,
    useHere,
} from './support.ts';

/**
 * User ids on the demo site, as its message calls and the pushes expect them.
 */
const STUDENT = 2;
const TEACHER = 3;
const MATEO = 11;
const YUKI = 12;

/**
 * Several conversations can be in the document at once, left open in other tabs, so this takes one
 * by the name in its title and only where it is visible.
 */
const talk = (app: Page, name: string) =>
    screen(app, 'addon-messages-discussion').filter({ has: app.locator('ion-title', { hasText: name }), visible: true });

const field = (app: Page, name: string) => talk(app, name).getByRole('textbox');

/** Until the tab has come, another one is on screen, which may show the same. */
async function switchTo(app: Page, tab: string): Promise<void> {
    await openTab(app, tab);
    await expect(app.getByRole('tabpanel', { name: tab })).toBeVisible();
}

/**
 * The part of the app's account service that `tapPush` needs to turn a person's name into the id
 * of an account.
 */
interface Accounts {
    getSites(): Promise<{ id: string; fullName?: string }[]>;
}

/** Taps a message that was pushed to an account. */
const tapPush = (app: Page, to: string, from: number) =>
    app.evaluate(
        async ({ name, userfromid }) => {
            // This runs inside the page, so the name and the sender come in as an argument.
            // `findService` looks a service up by a method that it has. An unknown name makes
            // `find` return undefined, and the tap fails here.
            const accounts = await findService<Accounts>('getSites').getSites();
            const site = accounts.find(({ fullName }) => fullName === name)!.id;
            const pushes = findService<{ notificationClicked(data: object): Promise<void> }>('notificationClicked');
            await pushes.notificationClicked({ site, userfromid, notif: 0 });
        },
        { name: to, userfromid: from },
    );

/**
 * Goes straight to the site and past the app, so the app has to find out about the message by
 * itself.
 */
const write = (site: RunningDemoSite, from: 'teacher' | 'student', to: number, text: string) =>
    site.control.act(from, 'core_message_send_instant_messages', { messages: [{ touserid: to, text }] });

/** What two people said to each other last, as the site has it. */
async function readLast(site: RunningDemoSite, userId: number): Promise<string> {
    // Asked as the student. With the newest first and a limit of 1, the single message that comes
    // back is the last one.
    const { messages } = (await site.control.act('student', 'core_message_get_conversation_between_users', {
        userid: STUDENT,
        otheruserid: userId,
        includecontactrequests: false,
        includeprivacyinfo: false,
        messagelimit: 1,
        newestmessagesfirst: true,
    })) as { messages: { text: string }[] };

    return messages[0].text;
}

test('whoever is led between conversations, forms and accounts finds each text where it was', async ({ app, site }) => {
    // `tapPush` needs `findService` in the page, so this and a fresh start come before the login.
    await offerServices(app);
    await app.reload();
    await logInAs(app, site);

    // The same push leads to the same person again, whoever was talked to since.
    await tapPush(app, 'Amara Okafor', MATEO);
    // Typed and not sent. The texts for the three people stay unsent until the end, where each has
    // to be found under its own name.
    await field(app, 'Mateo').fill('For Mateo');
    await tapPush(app, 'Amara Okafor', YUKI);
    await field(app, 'Yuki').fill('For Yuki');
    await talk(app, 'Yuki').getByRole('button', { name: 'Back' }).click();
    // This time the list leads to the conversation and not a push, and it has to show the same
    // text.
    await app.locator('addon-messages-row', { hasText: 'Mateo' }).click();
    await expect(field(app, 'Mateo')).toHaveValue('For Mateo');
    await tapPush(app, 'Amara Okafor', YUKI);
    await expect(field(app, 'Yuki')).toHaveValue('For Yuki');

    // What comes while another tab is shown is not read.
    const countMarks = () => site.control.calls().filter((name) => name.includes('mark_all')).length;
    // The conversations opened above have marked messages too, so the count starts anew for this
    // one.
    site.control.forgetRequests();
    await tapPush(app, 'Amara Okafor', TEACHER);
    await field(app, 'Jonas').fill('For Jonas');
    await expect.poll(countMarks).toBeGreaterThan(0);
    await openTab(app, 'Home');
    // From here until the count is checked below, the conversation is out of sight and nothing may
    // be marked as read.
    site.control.forgetRequests();
    await write(site, 'teacher', STUDENT, 'Are you there?');
    // Browsers send this event when a page is hidden or shown again. It gives the hidden
    // conversation an occasion to mark the new message, which it must not use.
    await app.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));

    // A form in a tab, and one that a link has opened, which has no tab.
    await courseButton(app).click();
    await app.getByRole('button', { name: /^What did you find/ }).click();
    // Stands for two forms, the one under Home and the one behind the notification. It finds
    // whichever is visible, so the right tab has to be open first.
    const form = screen(app, 'addon-mod-forum-new-discussion').filter({ visible: true });
    await app.getByRole('button', { name: 'Start a discussion' }).click();
    await form.getByLabel('Subject').fill('In a tab');
    const entry = screen(app, 'addon-mod-glossary-edit').filter({ visible: true });
    await followLink(app, site.control.findAddress('A glossary'), app.getByRole('button', { name: 'Add an entry' }));
    await app.getByRole('button', { name: 'Add an entry' }).click();
    await entry.getByLabel('Word or phrase').fill('In no tab');
    const event = screen(app, 'addon-calendar-edit-event').filter({ visible: true });
    await openTab(app, 'Calendar');
    await app.getByRole('button', { name: 'New event' }).filter({ visible: true }).first().click();
    await event.locator('#addon-calendar-name').fill('In the calendar');
    // And one behind a notification.
    site.control.notify('student', { subject: 'Say hello', text: 'Hello?', about: 'A forum' });
    await openTab(app, 'Notifications');
    await app.getByRole('article').filter({ hasText: 'Say hello' }).getByRole('button', { name: 'View' }).click();
    await app.getByRole('button', { name: 'Start a discussion' }).filter({ visible: true }).click();
    await form.getByLabel('Subject').fill('Behind a notification');
    // A message has come and several tabs were visited since the count was cleared, so 0 means
    // that none of this counted as reading.
    expect(countMarks()).toBe(0);

    await openTab(app, 'Messages');
    await expect(talk(app, 'Jonas')).toContainText('Are you there?');
    await expect(field(app, 'Jonas')).toHaveValue('For Jonas');
    // Now the conversation is on screen, so the message is marked.
    await expect.poll(countMarks).toBeGreaterThan(0);
    await openTab(app, 'Home');
    await expect(form.getByLabel('Subject')).toHaveValue('In a tab');
    // The form that a link opened has a tab of its own, named after its title, and this is the way
    // back to it.
    await app.getByRole('tab', { name: 'Add an entry' }).click();
    await expect(entry.getByLabel('Word or phrase')).toHaveValue('In no tab');

    await openTab(app, 'Calendar');
    await expect(event.locator('#addon-calendar-name')).toHaveValue('In the calendar');
    await openTab(app, 'Notifications');
    await expect(form.getByLabel('Subject')).toHaveValue('Behind a notification');

    // Another account of the same site opens.
    await launchWithToken(app, site, 'teacher');
    await dialog(app).getByRole('button', { name: 'Yes' }).click();
    // The change of account takes a moment, and the tab may still show the person before, so
    // opening and looking are repeated together.
    await expect(async () => {
        await openTab(app, 'More');
        await expect(screen(app, 'mainmenu-more')).toContainText('Jonas Lindqvist', { timeout: 3000 });
    }).toPass();
    await tapPush(app, 'Jonas Lindqvist', STUDENT);
    await field(app, 'Amara').fill('From Jonas');

    for (const [id, name] of [
        [MATEO, 'Mateo'],
        [YUKI, 'Yuki'],
        [TEACHER, 'Jonas'],
    ] as const) {
        // The teacher's account is open here, and the first of these pushes has to lead back into
        // the student's. The texts were written before that change and must have outlasted it.
        await tapPush(app, 'Amara Okafor', id);
        await expect(field(app, name)).toHaveValue(`For ${name}`);
        await talk(app, name).getByRole('button', { name: 'Send' }).click();
        // Read from the site and not from the screen, to see that the text went to the person it
        // was meant for.
        await expect.poll(() => readLast(site, id)).toContain(`For ${name}`);
    }

    // Her forms are where they were begun, and nobody else's.
    for (const [name, text] of [
        ['What did you find?', 'In a tab'],
        ['A forum', 'Behind a notification'],
    ]) {
        const forum = await openActivity(app, site, name);
        await forum.getByRole('button', { name: 'Start a discussion' }).click();
        // Both forums use the same kind of form, so each text must be kept for its own forum: 'In
        // a tab' for one and 'Behind a notification' for the other.
        await expect(form.getByLabel('Subject')).toHaveValue(text);
    }
    await openTab(app, 'Calendar');
    await app.getByRole('button', { name: 'New event' }).filter({ visible: true }).first().click();
    await expect(event.locator('#addon-calendar-name')).toHaveValue('In the calendar');
    const glossary = await openActivity(app, site, 'A glossary');
    await glossary.getByRole('button', { name: 'Add an entry' }).click();
    await expect(entry.getByLabel('Word or phrase')).toHaveValue('In no tab');

    await tapPush(app, 'Jonas Lindqvist', STUDENT);
    await expect(field(app, 'Amara')).toHaveValue('From Jonas');
});

test('what was written under a notification and sent through the course is not sent again', async ({ app, site }) => {
    const find = (name: string) => screen(app, name).filter({ visible: true });
    const press = (place: Locator, name: string) => place.getByRole('button', { name, exact: true }).first().click();
    // Compares the whole name of the call, so that each thing sent counts exactly once.
    const count = (call: string) => site.control.calls().filter((name) => name === call).length;
    const write = async (form: Locator, text: string) => {
        // The long text stands in an editable element and not in an input, so it is found by that
        // attribute.
        const field = form.locator('[contenteditable=true]');
        await expect(field).toBeVisible();
        await field.fill(text);
        // Otherwise the draft is stored a second later.
        await app.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    };
    // What differs between a forum and a database, so that one loop can test both. `call` is the
    // function of the site by which the loop counts what was sent.
    const places = [
        {
            about: 'A forum',
            begin: 'Start a discussion',
            page: 'addon-mod-forum-new-discussion',
            name: 'Subject',
            send: 'Send',
            call: 'mod_forum_add_discussion',
        },
        {
            about: 'Plants of the shore',
            begin: 'Add an entry',
            page: 'addon-mod-data-edit',
            name: 'Name',
            send: 'Save',
            call: 'mod_data_add_entry',
        },
    ];
    for (const { about } of places) {
        site.control.notify('student', { subject: `See ${about}`, text: 'Hello?', about });
    }
    await logInAs(app, site);
    await openTab(app, 'Notifications');
    for (const { about, begin, page, name, send, call } of places) {
        const form = find(page);
        const list = find('course-module-index').last();
        // Opens the same activity a second time, beside the one under the notification. No form
        // may be visible before the button is pressed, or the checks that follow could look at the
        // first form.
        const openThroughCourse = async () => {
            await followLink(app, site.control.findAddress(about), list);
            await expect(form).toHaveCount(0);
            await press(list, begin);
        };
        const notice = app.getByRole('article').filter({ hasText: `See ${about}` });
        await notice.getByRole('button', { name: 'View' }).click();
        await press(list, begin);
        await form.getByLabel(name, { exact: true }).fill('Oarweed');
        await write(form, 'Like a hand');

        await openThroughCourse();
        await expect(form.getByLabel(name, { exact: true })).toHaveValue('Oarweed');
        await expect(form.locator('[contenteditable=true]')).toHaveText('Like a hand');
        // Adds to the text in the second place alone, so the form under the notification now has
        // an older one.
        await write(form, 'Like a hand with fingers');
        await press(form, send);
        await expect(form).toHaveCount(0);
        await switchTo(app, 'Notifications');
        // The older form holds 'Like a hand', all of which is in the 'Like a hand with fingers'
        // that was sent. It has to be gone, or the same entry could be sent twice.
        await expect(form).toHaveCount(0);
        await expect(list.getByText('Oarweed').first()).toBeVisible();
        expect(count(call)).toBe(1);

        // What stands in one place alone is for another time.
        await press(list, begin);
        await form.getByLabel(name, { exact: true }).fill('Dulse');
        await write(form, 'Red');
        await openThroughCourse();
        await expect(form.getByLabel(name, { exact: true })).toHaveValue('Dulse');
        // Replaces 'Red' with other words, unlike the round before. What is sent now does not
        // contain 'Red', so the form under the notification has to stay and keep it.
        await write(form, 'Is it ripe?');
        await press(form, send);
        await expect(form).toHaveCount(0);
        await switchTo(app, 'Notifications');
        await expect(form.locator('[contenteditable=true]')).toHaveText('Red');
        await press(form, send);
        // One from the first text, one from the question and one from 'Red' make 3.
        await expect.poll(() => count(call)).toBe(3);
        await expect(form).toHaveCount(0);
        // Leaves the activity, so that the list of notifications is there for the next round.
        await press(list, 'Back');
    }
});

test('a conversation that was left while it still came in is not read', { tag: '@chromium' }, async ({ app, site }) => {
    await write(site, 'teacher', STUDENT, 'Hello?');
    await logInAs(app, site);
    await openTab(app, 'Messages');
    await app.getByRole('button', { name: /^Starred/ }).click();
    // Such a session exists in Chromium alone, hence the tag of this test.
    const browser = await app.context().newCDPSession(app);
    await browser.send('Animation.enable');
    // At 0.02 animations take fifty times as long: one of 0.3 seconds lasts 15, which leaves time
    // to go away while the conversation still slides in.
    await browser.send('Animation.setPlaybackRate', { playbackRate: 0.02 });
    const count = (name: string) => site.control.calls().filter((call) => call.includes(name)).length;
    await app.locator('addon-messages-row', { hasText: 'Jonas' }).click();
    // The conversation marks its message before it has come to rest. From that moment on it must
    // also notice that it is left.
    await expect.poll(() => count('mark_all')).toBeGreaterThan(0);
    await expect(talk(app, 'Jonas')).toContainText('Hello?');
    // Whoever waits for the tab to stand still would wait for the page as well.
    await app.getByRole('tab', { name: 'Home' }).dispatchEvent('click');
    await expect(courseButton(app)).toBeVisible();
    // The speed is restored once Home is on screen, for at normal speed the conversation would
    // have arrived before it was left.
    await browser.send('Animation.setPlaybackRate', { playbackRate: 1 });

    site.control.forgetRequests();
    await write(site, 'teacher', STUDENT, 'Are you there?');
    await app.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await courseButton(app).click();
    await expect(app.getByRole('button', { name: /^What did you find/ })).toBeVisible();
    // Opening the course above has given a hidden conversation time to mark the message. A single
    // look is enough here, as polling for 0 would succeed at once.
    expect(count('mark_all')).toBe(0);
    await openTab(app, 'Messages');
    await expect(talk(app, 'Jonas')).toContainText('Are you there?');
    await expect.poll(() => count('mark_all')).toBeGreaterThan(0);
});

// Both ways out of the first page have to keep the answers, going on to the next page and leaving
// the exam.
for (const way of ['Next', 'Back']) {
    test(`an exam that is open in two tabs has what was answered last, left by "${way}"`, async ({ app, site }) => {
        // The exam is open in two tabs of the app, so there can be two players, and the visible
        // one is meant.
        const player = players(app).filter({ visible: true });
        const answer = async (knot: string, choice: string) => {
            await player.getByRole('textbox').fill(knot);
            await player.getByLabel(choice).check();
        };
        const open = () => app.getByRole('button', { name: 'Go on with your attempt' }).click();
        /** Wherever the exam was left. */
        const goOn = async () => {
            const button = app.getByRole('button', { name: 'Go on with your attempt' }).filter({ visible: true });
            // Depending on how the exam was left, the button is there or the player is still open,
            // so it presses the button only where it can be seen.
            await expect(async () => {
                if (await button.isVisible()) {
                    await button.click();
                }
                await expect(player.getByRole('textbox')).toBeVisible({ timeout: 3000 });
            }).toPass();
            // The exam may come back on its second page. The choice 'Bowline' is on the first, so
            // it goes back there, and callers can count on that page.
            const previous = player.getByRole('button', { name: 'Previous' });
            if (await previous.isVisible()) {
                await previous.click();
            }
            await expect(player.getByLabel('Bowline')).toBeVisible();
        };
        await logInAs(app, site);
        site.control.notify('student', { subject: 'The exam is open', text: 'Good luck', about: EXAM });
        await openTab(app, 'Notifications');
        // This opens the exam under Notifications, and the attempt begins there. The steps through
        // Home below lead to the same attempt a second time.
        await app.getByRole('article').filter({ hasText: 'The exam is open' }).getByRole('button', { name: 'View' }).click();
        await app.getByRole('button', { name: 'Start the quiz' }).click();
        await app.locator('page-addon-mod-quiz-preflight-modal').getByRole('button', { name: 'Start the attempt' }).click();
        await answer('Granny knot', 'Clove hitch');

        await openTab(app, 'Home');
        await courseButton(app).click();
        await app.getByRole('button', { name: 'Between the tides' }).click();
        await app.locator('ion-modal').getByText('Quizzes for the harbour', { exact: true }).click();
        await app.getByRole('button', { name: new RegExp(`^${EXAM}`) }).click();
        // Whoever does not wait for a slow site, and writes on, is not disturbed when it answers.
        await beforeAnswer(site, 'mod_quiz_get_attempt_data', open, () => openTab(app, 'Notifications'));
        await player.getByRole('textbox').press('End');
        await player.getByRole('textbox').pressSequentially(', I think', { delay: 200 });
        await switchTo(app, 'Home');
        await goOn();
        // The other tab has to show the whole text, with what was typed while the site was slow.
        await expect(player.getByRole('textbox')).toHaveValue('Granny knot, I think');
        await answer('Reef knot', 'Bowline');
        await player.getByRole('button', { name: way, exact: true }).click();
        await expect(player.getByLabel('Bowline')).toHaveCount(0);

        await switchTo(app, 'Notifications');
        await goOn();
        // Going on from here hands in what this tab holds. Had it kept its older text, that would
        // now replace the newer one on the site.
        await player.getByRole('button', { name: 'Next' }).click();
        await expect(player.getByText('Draw your course')).toBeVisible();
        // The choice is stored as a number and the text as it was typed: 'Bowline' is '0' here,
        // and 'Reef knot' is '1' further down.
        expect(readAttempt(site).answers).toEqual(['0', 'Reef knot']);

        // And the other way round.
        await goOn();
        // Here 'Reef knot' is the choice and no longer the text, so the two answers cannot be
        // mistaken for the ones before.
        await answer('Sheet bend', 'Reef knot');
        await switchTo(app, 'Home');
        await goOn();
        await player.getByRole('button', { name: 'Next' }).click();
        await expect(player.getByText('Draw your course')).toBeVisible();
        expect(readAttempt(site).answers).toEqual(['1', 'Sheet bend']);

        // Nor is a photo lost that was added meanwhile, and has not arrived.
        await openTab(app, 'Notifications');
        // The tab under Notifications asks for the attempt and is left before the answer comes.
        // The photo is then added under Home, so that late answer knows nothing of it.
        await beforeAnswer(site, 'mod_quiz_get_attempt_data', open, () => openTab(app, 'Home'));
        site.control.fail('silence', '/webservice/upload.php', 1);
        await addPhoto(app, 'chart.jpg');
        await openTab(app, 'Notifications');
        await open();
        // The photo shows in the other tab although its upload got no answer. The failure is set
        // for 1 time, so a later try can bring it to the site.
        await expect(player.getByText('chart.jpg')).toBeVisible();
        await expect.poll(() => readAttempt(site).answers.join()).toContain('chart.jpg');
        await expect(dialog(app)).toHaveCount(0);
    });
}

/** Has a tab of the browser take the data from the one that had them. */
async function turnTo(app: Page): Promise<void> {
    // The button shows in a tab that does not have the data, and it goes once the tab has taken
    // them.
    await useHere(app).click();
    await expect(useHere(app)).toBeHidden();
}

/**
 * Returns a further tab of the same browser, which has taken the data over from the one before. To
 * go on in an older tab, a test has to call `turnTo` for it first.
 */
async function openBrowserTab(context: BrowserContext): Promise<Page> {
    for (const other of context.pages()) {
        // As it is for people, who see one tab at a time. Then the app keeps at once what was typed last.
        await other.evaluate(() => {
            // Defined on the document itself, this hides the browser's own value. It is deleted
            // after the event, so the page reads the real value again.
            Object.defineProperty(document, 'hidden', { value: true, configurable: true });
            document.dispatchEvent(new Event('visibilitychange'));
            Reflect.deleteProperty(document, 'hidden');
        });
    }
    const app = await context.newPage();
    await app.goto('/');
    await turnTo(app);
    // Inside without a login, because the tabs of one context share what the app has stored.
    await expect(screen(app, 'mainmenu')).toBeVisible();

    return app;
}

/**
 * Takes the page as an argument, since these tests have two with the same exam.
 */
const knot = (app: Page) => players(app).getByRole('textbox');
const goOn = (app: Page) => app.getByRole('button', { name: 'Go on with your attempt' });

for (const isOffline of [false, true]) {
    test(`two tabs of the browser have what was answered last in an exam that is made ${isOffline ? 'offline' : 'online'}`, async ({
        app,
        site,
        context,
    }) => {
        // Waits for the second page, so that the answers of the first have been taken before a
        // test changes tabs.
        const goToSecondPage = async (app: Page) => {
            await players(app).getByRole('button', { name: 'Next' }).click();
            await expect(players(app).getByText('Draw your course')).toBeVisible();
        };
        // Set before the login, so that the app reads the exam with this setting from the start.
        site.control.changeModule(site.control.findModule(EXAM), { settings: { allowofflineattempts: isOffline } });
        await logInAs(app, site);
        await openExam(app, site, 'Start the quiz');
        await knot(app).fill('Granny knot');
        const other = await openBrowserTab(context);
        await openExam(other, site, 'Go on with your attempt');
        // The first tab never left the page with this text. The second has it because
        // openBrowserTab made the first one keep its text.
        await expect(knot(other)).toHaveValue('Granny knot');
        await knot(other).fill('Reef knot');
        await goToSecondPage(other);

        await turnTo(app);
        // The tab that has the data again is no longer in the exam and has to open it anew, which
        // keeps its older 'Granny knot' off the screen.
        await goOn(app).click();
        // The attempt opens on the second page, where the other tab left it, while the text is on
        // the first.
        await players(app).getByRole('button', { name: 'Previous' }).click();
        await expect(knot(app)).toHaveValue('Reef knot');
        await knot(app).fill('Sheet bend');
        await goToSecondPage(app);

        // The other way round.
        await turnTo(other);
        await expect(goOn(other)).toBeVisible();
        // An open player here would still hold 'Reef knot' and could send it over the newer 'Sheet
        // bend', so there must be none.
        await expect(players(other)).toHaveCount(0);
        // The list has one entry because no choice was made in this test. Polling leaves time for
        // an exam made offline to reach the site.
        await expect.poll(() => readAttempt(site).answers).toEqual(['Sheet bend']);
    });
}

for (const isElsewhere of [true, false]) {
    test(`an exam ends as it was left in ${isElsewhere ? 'the last tab' : 'a tab'} of the browser, with ${
        isElsewhere ? 'an older one' : 'something else'
    } open`, async ({ page, site, context }) => {
        // The clock has to be in place before the app loads, or timers of the app would run on the
        // real one. So this test takes the bare `page` and passes the welcome by itself.
        await page.clock.install();
        await page.goto('/');
        await page.getByRole('button', { name: 'Skip' }).click();
        await logInAs(page, site);
        await openExam(page, site, 'Start the quiz');
        await knot(page).fill('Granny knot');
        const other = await openBrowserTab(context);
        // In the other case the second tab stays on the dashboard, and the exam is open in the
        // first tab alone.
        if (isElsewhere) {
            await openExam(other, site, 'Go on with your attempt');
            await knot(other).fill('Reef knot');
        }
        let isOlderSent = false;
        // Listens from here on, since what the first tab sent while the exam was its own does not
        // count. Once true, the value stays true.
        page.on('request', (request) => {
            // Without the exam in the second tab, the first one is the one that has to send, so
            // nothing is recorded then.
            isOlderSent ||= isElsewhere && !!request.postData()?.includes('mod_quiz_process_attempt');
        });
        await letTimeEnd(page, site);
        await expect.poll(() => readAttempt(site).state).toBe('finished');
        expect(isOlderSent).toBe(false);
        // The later text wins where the second tab had the exam, 'Reef knot' over 'Granny knot'.
        // Otherwise the text of the first tab has to arrive, although another tab holds the data
        // when the time ends.
        expect(readAttempt(site).answers).toEqual([isElsewhere ? 'Reef knot' : 'Granny knot']);
    });
}
