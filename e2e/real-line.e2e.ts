// What becomes of what people have asked for when their line is gone for a while, and delivers late what was on its way.
import { setTimeout } from 'node:timers/promises';

import { test } from './line.ts';
import { courseButton, dialog, expect, goOffline, logInAs, screen } from './support.ts';

/** In milliseconds; longer than the app waits for an answer. */
const TUNNEL = 60_000;

test('a course comes whole that was being downloaded @chromium', async ({ app, site, line }) => {
    const course = screen(app, 'course-section');
    const progress = course.getByRole('progressbar', { name: 'Downloading' });
    const openCourse = () => app.getByText('A course with 60 activities').first().click();
    await logInAs(app, site, 'collector');
    await openCourse();
    await course.getByRole('button', { name: 'Options' }).click();
    await app.locator('ion-popover').getByText('Download the course', { exact: true }).click();
    site.control.slow(200, '*');
    await app.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
    await expect.poll(() => site.control.requests().filter(({ path }) => path.includes('/mod_page/')).length).toBeGreaterThan(20);

    await line.lose();
    site.control.slow(0, '*');
    await setTimeout(TUNNEL);
    await line.deliver();
    await expect(progress).toBeHidden({ timeout: 300_000 });

    await goOffline(app);
    await app.reload();
    await openCourse();
    await course.getByRole('button', { name: /^Activity 59( Page)?$/ }).click();
    const picture = screen(app, 'course-module-index').getByRole('img', { name: 'Picture 59' });
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
});

test('a list that was refreshed shows what is new, without an error above it @chromium', async ({ app, site, line }) => {
    const [before, after] = ['Who lives where', 'Who moved house'];
    const course = screen(app, 'course-section');
    const find = (name: string) => course.getByRole('button', { name: `${name} Page` });
    await logInAs(app, site);
    await courseButton(app).first().click();
    await expect(find(before)).toBeVisible();
    site.control.changeModule(site.control.findModule(before), { name: after });

    await line.lose();
    await course.getByRole('button', { name: 'Refresh' }).first().press('Enter');
    await setTimeout(TUNNEL);
    await expect(find(before)).toBeVisible();
    await line.deliver();
    await expect(find(after)).toBeVisible();
    await expect(dialog(app)).toHaveCount(0);
});
