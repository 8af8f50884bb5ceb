/*
 * Plays the app against demo sites that behave differently from the usual one, chosen by the
 * habits that the site fixture reads before it starts the server. The first flow takes a timed
 * lesson, then stores one event past the app and one through its form, and looks for the latter
 * before and after a reload. The second walks through the main places as a student and stops at
 * the first complaint on screen.
 */
import { courseButton, expect, logInAs, openActivity, openTab, test } from './support.ts';

test.use({ habits: 'strange' });

test('a site with other habits, another clock and other days keeps nobody from a lesson or the calendar', async ({
    app,
    site,
}) => {
    await logInAs(app, site);
    const name = 'Ten minutes to low tide';
    const lesson = await openActivity(app, site, name);
    await lesson.getByRole('button', { name: 'Start' }).click();
    const player = app.locator('page-addon-mod-lesson-player');
    await expect(player.getByRole('timer')).toContainText('00:09');

    // The app learns that the site counts other days from what is told with a day beside it. On the last day of a month no other may be.
    const yesterday = new Date();
    yesterday.setDate(yesterday.getDate() - 1);
    // setHours changes the date in place and returns milliseconds; with those set to zero, the
    // division gives whole seconds.
    const formdata = new URLSearchParams({
        _qf__core_calendar_local_event_forms_create: '1',
        name: 'Choir',
        eventtype: 'user',
        timestart: String(yesterday.setHours(20, 0, 0, 0) / 1000),
        'description[text]': '',
    });
    // It has to be the account that logInAs takes by default, and the app has to start anew
    // afterwards to meet the event.
    await site.control.act('student', 'core_calendar_submit_create_update_form', { formdata: String(formdata) });
    await app.goto('/');
    await openTab(app, 'Calendar');
    const today = app.locator('page-addon-calendar-index .addon-calendar-day[aria-current="date"]');
    const day = app.locator('page-addon-calendar-day');
    await today.click();
    await day.getByRole('button', { name: 'New event' }).click();
    const form = app.locator('page-addon-calendar-edit-event');
    await form.getByLabel('Name').fill('My supper');
    const date = new Date();
    // toISOString writes UTC, so the offset is taken off first: at UTC+2 it is -120, and 00:30 on
    // the 5th stays the 5th instead of becoming 22:30 on the 4th.
    const local = new Date(date.getTime() - date.getTimezoneOffset() * 60_000).toISOString().slice(0, 10);
    // By the profile, that is tomorrow.
    await form.locator('input[type="datetime-local"]').first().fill(`${local}T20:00`);
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(day.getByRole('button', { name: 'My supper' })).toBeVisible();
    await app.goto('/');
    await openTab(app, 'Calendar');
    await today.click();
    await expect(day.getByRole('button', { name: 'My supper' })).toBeVisible();
});

test.describe('An older site', () => {
    // Within this group it replaces the habits set for the whole file.
    test.use({ habits: 'old' });

    test('shows what it has, and no word of what it lacks', async ({ app, site }) => {
        const complaints = app.locator('ion-alert, core-load-error').filter({ visible: true });
        const see = async (text: string | RegExp) => {
            // Waiting for either one lets a complaint fail the flow at once, not after the full
            // timeout for a text that never comes.
            await expect(app.getByText(text).filter({ visible: true }).first().or(complaints)).toBeVisible();
            await expect(complaints).toHaveCount(0);
        };
        await logInAs(app, site);
        await see('Functions and change');
        await courseButton(app).click();
        await see(/^Who lives where/);
        await openActivity(app, site, 'What did you find?');
        await app.getByText('A crab without a shell').click();
        await see(/Two or three days\./);
        await openTab(app, 'Calendar');
        await app.getByText('Dentist').click();
        await see('Mill Lane 4');
        await openTab(app, 'Messages');
        await see('Do you still have the key of the boat shed?');
        await openTab(app, 'Notifications');
        await see('Field trip on Saturday');
    });
});
