/*
 * Follows one course through a whole journey: opened, read and ticked off online, downloaded, then
 * used again in a new page while the context is offline, until the last tick reaches the site. The
 * same helpers for opening and reading run in both halves, so the offline half has to show what
 * the online half did. Both pages share the storage of one context, which carries the download
 * over. Each step is timed, and the times are printed at the end.
 */
import type { Page } from '@playwright/test';

import { courseButton, expect, goOffline, logInAs, screen, test } from './support.ts';

const course = (app: Page) => screen(app, 'course-section');
const page = (app: Page) => screen(app, 'course-module-index');
/**
 * The state is part of the button's name, so after a tap the same activity is found only under the
 * other state.
 */
const mark = (app: Page, name: string, state: 'Done' | 'Not done') =>
    course(app).getByRole('button', { name: `${state}: ${name}` });

/** Whether an image or a film has come, and not only its place. */
const hasLoaded = (media: HTMLElement): boolean =>
    media instanceof HTMLVideoElement ? media.readyState > 0 : (media as HTMLImageElement).naturalWidth > 0;

async function openCourse(app: Page): Promise<void> {
    await courseButton(app).click();
    await expect(course(app).getByRole('button', { name: 'Who lives where Page' })).toBeVisible();
}

async function readPage(app: Page): Promise<void> {
    await course(app).locator('#core-course-section-button').click();
    await app.getByRole('menuitem', { name: 'Sea and moon' }).click();
    await course(app).getByRole('button', { name: 'Why there are tides Page' }).click();
    await expect(page(app).getByRole('heading', { name: 'How strong is the pull?' })).toBeVisible();
    for (const media of [page(app).getByRole('img', { name: 'The earth with a bulge' }), page(app).locator('video')]) {
        // A medium that loads lazily would not come while it is out of view.
        await media.scrollIntoViewIfNeeded();
        await expect.poll(() => media.evaluate(hasLoaded)).toBe(true);
    }
    // Back to the course, where the steps that follow look for the buttons.
    await page(app).locator('core-back-button').getByRole('button').click();
}

test('a course is read and ticked off, taken along, used without a network, and all of it arrives', async ({
    app,
    site,
    context,
}) => {
    test.slow();
    const times: string[] = [];
    const step = async <T>(name: string, act: () => Promise<T>): Promise<T> => {
        const start = performance.now();
        const result = await test.step(name, act);
        // A step of 1234.4 ms is noted as 1234, padded to six places. One that throws adds no line
        // and ends the test before the list is printed.
        times.push(`${(performance.now() - start).toFixed(0).padStart(6)} ms  ${name}`);

        return result;
    };
    const [online, offline] = ['Reading a tide table', 'Tide times of this week'].map((name) => ({
        name,
        id: site.control.findModule(name),
    }));
    const isDone = ({ id }: { id: number }) => site.control.completion('student', id);
    expect([isDone(online), isDone(offline)]).toEqual([0, 0]);

    await step('log in', () => logInAs(app, site));
    await step('open the course from the dashboard', () => openCourse(app));
    await step('read a page with a picture and a film', () => readPage(app));
    await step('tick an activity off', async () => {
        await mark(app, online.name, 'Not done').click();
        await expect(mark(app, online.name, 'Done')).toBeVisible();
        // The button may change before the site has been told, so the site is asked until it
        // agrees.
        await expect.poll(() => isDone(online)).toBe(1);
    });
    await step('download the course', async () => {
        await course(app).getByRole('button', { name: 'Options' }).click();
        await app.locator('ion-popover').getByText('Download the course', { exact: true }).click();
        await app.locator('ion-alert').getByRole('button', { name: 'OK' }).click();
        // The course has a lesson whose password nobody is asked for now.
        await expect(app.locator('ion-toast').filter({ hasText: 'type the password' })).toBeVisible({ timeout: 300_000 });
    });

    await goOffline(app);
    await app.close();
    // A page of the same context is offline as well and finds the storage of the closed one.
    const restarted = await context.newPage();
    await step('start the app without a network', async () => {
        await restarted.goto('/');
        await expect(courseButton(restarted)).toBeVisible();
    });
    await step('open the course again', () => openCourse(restarted));
    await step('read the page again', () => readPage(restarted));
    await step('tick another activity off', async () => {
        await expect(mark(restarted, online.name, 'Done')).toBeVisible();
        await mark(restarted, offline.name, 'Not done').click();
        await expect(mark(restarted, offline.name, 'Done')).toBeVisible();
    });
    // Done in the app but not on the site: the tick waits on the device.
    expect(isDone(offline)).toBe(0);

    await context.setOffline(false);
    await step('see it arrive on the site', () => expect.poll(() => isDone(offline), { timeout: 30_000 }).toBe(1));
    console.log(times.join('\n'));
});
