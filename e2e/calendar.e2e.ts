/*
 * Takes the calendar through changes, lost connections, time zones, an older site and reminders.
 * Most tests log in, open the Calendar tab and work on whichever page is showing, found with
 * pageOf. Changes are made in the app and then compared with what the site itself has, read by
 * eventsOfSite. Events made by hand get names that begin with 'My ', as that function leaves out
 * all others. openToday has to come before addEvent, which starts from the page of a day and ends
 * there.
 */
import type { Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { catchNotices } from './notices.ts';
import { dialog, expect, expectNames, goOffline, logInAs, openTab, test, UNSENT } from './support.ts';

/**
 * Ionic keeps pages that lie beneath the current one in the document and marks them
 * ion-page-hidden. Leaving those out keeps a locator from matching a covered page.
 */
const pageOf = (app: Page, name: string) => app.locator(`page-addon-calendar-${name}:not(.ion-page-hidden)`);

/** The names that the site has for the student's own events. */
async function eventsOfSite(site: RunningDemoSite): Promise<string[]> {
    // setHours gives milliseconds and the site takes seconds, hence the division. The end is 86399
    // seconds after midnight, the last second before the next day.
    const midnight = new Date().setHours(0, 0, 0, 0) / 1000;
    // By times, since a site may count days by another time zone than the device.
    const answer = await site.control.act('student', 'core_calendar_get_calendar_events', {
        options: { timestart: midnight, timeend: midnight + 24 * 60 * 60 - 1 },
        events: {},
    });

    // Names come back just as the site holds them, with characters still escaped. The prefix
    // leaves out events that the demo site has by itself.
    return (answer as { events: { name: string }[] }).events.map(({ name }) => name).filter((name) => name.startsWith('My '));
}

/**
 * Waits for the button of the day's page, so that callers can go on there at once.
 */
async function openToday(app: Page): Promise<void> {
    await pageOf(app, 'index').locator('.addon-calendar-day[aria-current="date"]').click();
    await expect(pageOf(app, 'day').getByRole('button', { name: 'New event' })).toBeVisible();
}

/**
 * Needs the page of a day to be open. It returns only when the event stands on that page, so the
 * next step does not run into a form that is still closing.
 */
async function addEvent(app: Page, name: string): Promise<void> {
    await pageOf(app, 'day').getByRole('button', { name: 'New event' }).click();
    const form = pageOf(app, 'edit-event');
    await form.getByLabel('Name').fill(name);
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(pageOf(app, 'day').getByRole('button', { name })).toBeVisible();
}

test('people add, change and delete events, with and without a connection', async ({ app, site, context }) => {
    await logInAs(app, site);
    await openTab(app, 'Calendar');
    await openToday(app);
    await addEvent(app, 'My swim & tea');
    await addEvent(app, 'My nap');
    // The site holds the ampersand as &amp;, while the form below has to show a plain one. The
    // edited event is saved from that form, and the last comparison expects a single &amp; still,
    // so nothing may be escaped twice.
    expect(await eventsOfSite(site)).toEqual(['My swim &amp; tea', 'My nap']);

    await pageOf(app, 'day').getByRole('button', { name: 'My swim' }).click();
    const event = pageOf(app, 'event');
    await event.getByRole('button', { name: 'Edit' }).click();
    const form = pageOf(app, 'edit-event');
    await expect(form.getByLabel('Name')).toHaveValue('My swim & tea');
    await form.getByLabel('Until', { exact: true }).first().check();
    await form.getByRole('textbox', { name: 'Place' }).fill('The cove');
    await expectNames(app);
    await form.getByRole('button', { name: 'Save' }).click();
    await expect(event.getByText('The cove')).toBeVisible();
    await event.getByRole('button', { name: 'Back' }).click();

    await goOffline(app);
    await addEvent(app, 'My walk');
    await expect(pageOf(app, 'day').getByRole('button', { name: 'My walk' })).toContainText('Not sent yet');
    // The tags must come through as plain characters, in the list as well as in the question
    // before deleting.
    await addEvent(app, 'My <b>slip</b>');
    await pageOf(app, 'day').getByRole('button', { name: 'My <b>slip</b>' }).click();
    // An event that has not been sent opens in the form and not on the event page, so it is
    // deleted there. It vanishes at once, whereas 'My nap', which the site knows, stays and offers
    // 'Keep it' until the deletion is sent.
    await form.getByRole('button', { name: 'Delete' }).click();
    await expect(dialog(app)).toContainText('Delete "My <b>slip</b>"?');
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(pageOf(app, 'day').getByRole('button', { name: 'slip' })).toBeHidden();
    await pageOf(app, 'day').getByRole('button', { name: 'My nap' }).click();
    await event.getByRole('button', { name: 'Delete', exact: true }).first().click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(event.getByRole('button', { name: 'Keep it' })).toBeVisible();
    // After this, the unsent event and the planned deletion can no longer come from the page's
    // memory.
    await app.reload();
    await openTab(app, 'Calendar');
    await openToday(app);
    await expect(pageOf(app, 'day').getByRole('button', { name: 'My nap' })).toContainText('Will be deleted');
    await expect(pageOf(app, 'day').getByRole('button', { name: 'My walk' })).toBeVisible();

    await context.setOffline(false);
    // Nothing is pressed after the connection returns, so the app has to send by itself, and the
    // poll gives it time. 'My slip' was deleted before it was sent and must not turn up.
    await expect.poll(() => eventsOfSite(site)).toEqual(['My swim &amp; tea', 'My walk']);
    await expect(pageOf(app, 'day').getByRole('button', { name: 'My nap' })).toBeHidden();
    await expect(pageOf(app, 'day').getByText(UNSENT)).toHaveCount(0);
});

test('whoever opens the calendar for the first time without a connection enters an event, and the site gets it', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    await goOffline(app);
    await openTab(app, 'Calendar');
    await openToday(app);
    await addEvent(app, 'My walk');
    await context.setOffline(false);
    // Compares the whole list, so an event that was sent twice would fail as well.
    await expect.poll(() => eventsOfSite(site)).toEqual(['My walk']);
});

test('a full month follows the week of the site, the keyboard and the filter', async ({ app, site }) => {
    const now = new Date();
    for (let count = 0; count < 500; count++) {
        // Spreads the events over days 1 to 28, which every month has. As 500 = 17 × 28 + 24, the
        // first 24 days get 18 events and the other four get 17. The count also serves as minutes
        // after nine: the last, 499, falls at 17:19 and so still on its own day.
        const timestart = new Date(now.getFullYear(), now.getMonth(), 1 + (count % 28), 9, count).getTime() / 1000;
        const formdata = new URLSearchParams({
            _qf__core_calendar_local_event_forms_create: '1',
            name: `Event ${count}`,
            eventtype: 'user',
            timestart: String(timestart),
            'description[text]': '',
        });
        await site.control.act('student', 'core_calendar_submit_create_update_form', { formdata: String(formdata) });
    }
    site.control.setConfig('calendar_startwday', '6');
    await logInAs(app, site);
    await openTab(app, 'Calendar');
    const month = pageOf(app, 'index');
    await expect(month.getByRole('columnheader').first()).toHaveAccessibleName('Saturday');
    // Accepts 17 to 29 events a day, which leaves room for others that the site has besides these.
    await expect(month.getByRole('button', { name: /events: (1[789]|2\d)$/ })).toHaveCount(28);

    // Date carries months past December into the next year, so this also holds at the end of a
    // year.
    const name = (months: number) =>
        new Date(now.getFullYear(), now.getMonth() + months).toLocaleDateString('en', { month: 'long', year: 'numeric' });
    await month.locator('.addon-calendar-day[tabindex="0"]').press('PageDown');
    await expect(month.getByRole('heading', { name: name(1) })).toBeVisible();
    // Asking for :focus checks that the keyboard is still on a day after the month has changed.
    // Without that, the next key would go nowhere.
    await month.locator('.addon-calendar-day[tabindex="0"]:focus').press('PageUp');
    await expect(month.getByRole('heading', { name: name(0) })).toBeVisible();

    await month.getByRole('button', { name: 'Choose events' }).click();
    await app.getByRole('switch', { name: 'My events' }).click();
    await expect(month.getByRole('button', { name: /events: (1[789]|2\d)$/ })).toHaveCount(0);
});

test('after a journey each day shows what takes place on it there', { tag: '@chromium' }, async ({ app, site, context }) => {
    // Playwright offers CDP sessions in Chromium only, hence the tag on this test.
    const devtools = await context.newCDPSession(app);
    // Changing the time zone raises no event in the page, so one is sent by hand, like the one
    // that comes when somebody returns to the app.
    const travel = async (timezoneId: string) => {
        await devtools.send('Emulation.setTimezoneOverride', { timezoneId });
        await app.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    };
    await travel('Asia/Tokyo');
    await logInAs(app, site);
    await openTab(app, 'Calendar');
    await openToday(app);
    await pageOf(app, 'day').getByRole('button', { name: 'New event' }).click();
    const form = pageOf(app, 'edit-event');
    await form.getByLabel('Name').fill('My night train');
    const start = form.getByLabel('Begins');
    // Keeps the date and replaces the time: '2030-05-10T14:20' becomes '2030-05-10T00:30'.
    await start.fill((await start.inputValue()).replace(/T.*/, 'T00:30'));
    await form.getByRole('button', { name: 'Save' }).click();
    const train = pageOf(app, 'day').getByRole('button', { name: 'My night train' });
    await expect(train).toBeVisible();

    await travel('Europe/Lisbon');
    // Half past midnight in Tokyo is 15:30 UTC on the day before, and Lisbon is at UTC or an hour
    // ahead. The event therefore belongs to the previous day there, where the next steps look for
    // it.
    await expect(train).toBeHidden();
    await pageOf(app, 'day').getByRole('button', { name: 'Previous day' }).click();
    await expect(train).toBeVisible();
    await pageOf(app, 'day').getByRole('button', { name: 'Back' }).click();
    const month = pageOf(app, 'index').getByRole('grid');
    const name = await month.getAttribute('aria-label');
    // The first cell must still be the first of the month after the change of zone. The \b keeps
    // '31' from passing as '1'.
    await expect(month.locator('.addon-calendar-day').first()).toHaveAccessibleName(new RegExp(`\\b1 ${name}`));
});

test('an older site shows a list, with an event beside it', async ({ app, site }) => {
    site.control.beOlder('3.3', '2017051500', [
        'core_calendar_get_calendar_monthly_view',
        'core_calendar_get_calendar_event_by_id',
    ]);
    await logInAs(app, site);
    await openTab(app, 'Calendar');
    const list = pageOf(app, 'list');
    await list.getByRole('button', { name: 'Dentist' }).click();
    const event = pageOf(app, 'event');
    await expect(event.getByText('Mill Lane 4')).toBeVisible();
    await expect(event.getByText('1 hour before')).toBeVisible();
    await expectNames(app);
});

test('a reminder comes when it should, and leads to its event', async ({ context, page, site }) => {
    const notices = await catchNotices(context);
    // This test takes the plain page and not app, so it opens the start page and gets past the
    // first screen by itself.
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    await openTab(page, 'Calendar');
    await pageOf(page, 'index').getByRole('button', { name: 'Upcoming events' }).click();
    await page.getByRole('button', { name: 'Dentist' }).click();
    const event = pageOf(page, 'event');
    const field = event.getByLabel('Remind me at');
    // This very minute means now.
    await expect(async () => {
        const now = new Date();
        // toISOString writes UTC, so the offset is taken off first to make it read as local time.
        // At UTC+2 the offset is -120, which adds two hours: 10:15 local, or 08:15 UTC, comes out
        // as 10:15. The first 16 characters end with the minutes, as the field wants.
        await field.fill(new Date(now.getTime() - now.getTimezoneOffset() * 60000).toISOString().slice(0, 16));
        await event.getByRole('button', { name: 'Add' }).click();
        // Waits ten seconds in each try. If no notice has come by then, toPass runs the block
        // again with the minute of that moment.
        await expect.poll(() => notices.getTitles(page), { timeout: 10000 }).toContain('Dentist');
    }).toPass();

    // With one account, it goes without saying for whom.
    expect(await notices.getText(page)).not.toContain('Amara');

    // Leaves the event first, so that seeing it again shows that the notice led there.
    await openTab(page, 'Home');
    await notices.click(page);
    await expect(event.getByText('Mill Lane 4')).toBeVisible();
});
