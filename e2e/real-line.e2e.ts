// What becomes of what people have asked for when their line is gone for a while, and delivers late what was on its way.
import { setTimeout } from 'node:timers/promises';

import { EXAM, openExam, player, readAttempt } from './exams.ts';
import { test } from './line.ts';
import { courseButton, dialog, expect, goOffline, launch, logInAs, screen } from './support.ts';

/** In milliseconds; longer than the app waits for an answer. */
const TUNNEL = 60_000;
/** Longer than a question is waited for, but not so long that what left at its beginning comes minutes later. */
const SHORT_TUNNEL = 40_000;

test('a course comes whole that was being downloaded @chromium', async ({ app, site, line }) => {
    const course = screen(app, 'course-section');
    const progress = course.getByRole('progressbar', { name: 'Downloading' });
    const openCourse = () => app.getByText('A course with 60 activities').first().click();
    await logInAs(app, site, 'collector');
    await openCourse();
    await course.getByRole('button', { name: 'Options' }).click();
    await app.locator('ion-popover').getByText('Download the course', { exact: true }).click();
    // Answers are slowed before the download is confirmed, so that many of them are still
    // outstanding when the line goes.
    site.control.slow(200, '*');
    await app.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
    // At least 21 requests for pages have come in by now, so the line is lost in the middle of the
    // download and not before it has begun.
    await expect.poll(() => site.control.requests().filter(({ path }) => path.includes('/mod_page/')).length).toBeGreaterThan(20);

    await line.lose();
    site.control.slow(0, '*');
    await setTimeout(TUNNEL);
    await line.deliver();
    await expect(progress).toBeHidden({ timeout: 300_000 });

    await goOffline(app);
    // The reload without a network empties the page's memory. What is seen afterwards has to come
    // from what was kept on the device.
    await app.reload();
    await openCourse();
    await course.getByRole('button', { name: /^Activity 59( Page)?$/ }).click();
    const picture = screen(app, 'course-module-index').getByRole('img', { name: 'Picture 59' });
    // An image that failed to load is still found by its role and name, but its natural width is
    // 0.
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
});

test('a list that was refreshed shows what is new, without an error above it @chromium', async ({ app, site, line }) => {
    const [before, after] = ['Who lives where', 'Who moved house'];
    const course = screen(app, 'course-section');
    const find = (name: string) => course.getByRole('button', { name: `${name} Page` });
    await logInAs(app, site);
    await courseButton(app).first().click();
    await expect(find(before)).toBeVisible();
    // The new name is on the site before the line is lost, and the course was opened before that.
    // So the old name stays until the refresh gets its answer.
    site.control.changeModule(site.control.findModule(before), { name: after });

    await line.lose();
    await course.getByRole('button', { name: 'Refresh' }).first().press('Enter');
    await setTimeout(TUNNEL);
    await expect(find(before)).toBeVisible();
    await line.deliver();
    await expect(find(after)).toBeVisible();
    await expect(dialog(app)).toHaveCount(0);
});

test('a message arrives once @chromium', async ({ app, site, line }) => {
    const text = 'In the tunnel';
    const page = app.locator('page-addon-messages-discussion');
    const bubbles = page.locator('addon-messages-message');
    const sent = bubbles.filter({ hasText: text });
    await logInAs(app, site);
    await launch(app, `${site.url}/message/index.php?id=3`);
    await expect(bubbles.first()).toBeVisible();
    await page.getByRole('textbox').fill(text);

    await line.lose();
    await page.getByRole('button', { name: 'Send' }).click();
    await setTimeout(SHORT_TUNNEL);
    await line.deliver();
    await expect(sent).toHaveCount(1);
    await expect(sent.filter({ hasText: 'Sending' })).toHaveCount(0);
    // By then everything is there that was on its way.
    await setTimeout(SHORT_TUNNEL);
    // The site is asked too, because the app might show one bubble for a message that was stored
    // twice. With the newest first, a second copy would be among the ten that are returned.
    const { messages } = (await site.control.act('student', 'core_message_get_conversation_between_users', {
        userid: 2,
        otheruserid: 3,
        includecontactrequests: 0,
        includeprivacyinfo: 0,
        messagelimit: 10,
        newestmessagesfirst: 1,
    })) as { messages: { text: string }[] };
    expect(messages.filter((message) => message.text.includes(text))).toHaveLength(1);
    await expect(sent).toHaveCount(1);
});

test('an exam that was handed in is over, and says so @chromium', async ({ app, site, line }) => {
    const handIn = player(app).getByRole('button', { name: 'Hand in' });
    const confirm = dialog(app).getByRole('button', { name: 'OK', exact: true });
    await logInAs(app, site);
    await openExam(app, site, 'Start the quiz');
    await player(app).getByRole('button', { name: 'Next' }).click();
    await expect(player(app).getByText('Draw your course')).toBeVisible();
    await player(app).getByRole('button', { name: 'Next' }).click();
    await handIn.click();
    // The question has to be on the screen before the line goes, so that it is the answer to it
    // that falls into the tunnel.
    await expect(confirm).toBeVisible();

    await line.lose();
    await confirm.click();
    await setTimeout(SHORT_TUNNEL);
    await line.deliver();
    await expect.poll(() => readAttempt(site).state).toBe('finished');
    await expect(player(app)).toHaveCount(0);
    await expect(dialog(app)).toHaveCount(0);
});

test('the last words of an exam count also if the phone had slept, and woke without a line @chromium', async ({
    page,
    site,
    line,
}) => {
    /** In seconds. */
    const [time, sleep] = [60, 8];
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    site.control.changeModule(site.control.findModule(EXAM), { settings: { timelimit: time } });
    await logInAs(page, site);
    await openExam(page, site, 'Start the quiz');
    // The end in real time, in milliseconds. Both clocks are put 8 seconds ahead below, so an
    // attempt of 60 seconds is over 52 real seconds after its start.
    const end = 1000 * (readAttempt(site).started + time - sleep);
    // Waits until so many real seconds are left: 20 is 32 seconds after the start, 5 is 47, and -3
    // is 55, when the time is up. If a moment has already passed, the delay is negative and Node
    // goes on almost at once.
    const until = (left: number) => setTimeout(end - left * 1000 - Date.now());
    await player(page).getByRole('textbox').fill('Reef');

    await until(20);
    await line.lose();
    site.control.setClock(sleep);
    // This moves the page's date without firing its timers, as when a phone sleeps: time has
    // passed, but nothing has run. The event after it tells the app that it is awake again.
    await page.clock.setSystemTime(Date.now() + sleep * 1000);
    await page.evaluate(() => document.dispatchEvent(new Event('resume')));
    await until(5);
    // Typed while the line is gone and before the time is up. The site can learn of it only after
    // the delivery, 3 seconds past the end, and still has to count it instead of the earlier
    // "Reef".
    await player(page).getByRole('textbox').fill('Reef knot');
    await until(-3);
    await line.deliver();
    await expect.poll(() => readAttempt(site)).toMatchObject({ state: 'finished', answers: ['Reef knot'] });
});
