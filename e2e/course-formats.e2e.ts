/*
 * Opens courses of several formats and checks what each puts first: a marked section, the current
 * week, a menu with progress, a lone activity or a forum. A second story compares what a learner
 * and a teacher see of closed and hidden activities in the same course. In the first story, each
 * step but the last goes back, because the next one looks for its course by name where the list of
 * courses is.
 */
import type { Page } from '@playwright/test';

import { expect, logInAs, screen, test } from './support.ts';

const course = (app: Page) => screen(app, 'course-section');
const selector = (app: Page) => course(app).locator('#core-course-section-button');
/**
 * The whole row around a button with exactly this name, so that the texts beside it can be checked
 * too.
 */
const row = (app: Page, name: string) =>
    course(app)
        .locator('core-course-module')
        .filter({ has: app.getByRole('button', { name, exact: true }) });

async function open(app: Page, name: string): Promise<void> {
    await app.getByText(name).first().click();
    await expect(course(app).locator('core-course-format > *').first()).toBeAttached();
}

async function goBack(app: Page): Promise<void> {
    await course(app).locator('core-back-button').getByRole('button').click();
    await expect(course(app)).toBeHidden();
}

test('each format shows its courses in its own way', async ({ app, site }) => {
    await logInAs(app, site);

    await test.step('topics: the one that the teacher marked, and from there to its neighbours', async () => {
        await open(app, 'Life on the shore');
        await expect(selector(app)).toHaveText('Between the tides');
        await course(app).getByRole('button', { name: 'Previous Sea and moon' }).click();
        await expect(selector(app)).toHaveText('Sea and moon');
        await course(app).getByRole('button', { name: 'Previous General' }).click();
        // General is the first section, so no way leads further back.
        await expect(course(app).getByRole('button', { name: 'Previous' })).toBeHidden();

        await selector(app).click();
        await app.getByRole('menuitem', { name: 'All sections' }).click();
        await expect(course(app).getByRole('heading', { name: 'Looking after it' })).toBeVisible();
        await goBack(app);
    });

    await test.step('weeks: this one', async () => {
        await open(app, 'Functions and change');
        // Waits for the dates, since the next line reads the text only once.
        await expect(selector(app)).toHaveText(/ - /);
        // Noon in UTC keeps the day the same whatever the time zone of the machine, as only UTC
        // parts are read below.
        const [from, to] = (await selector(app).innerText()).split(' - ').map((day) => new Date(`${day} 12:00 UTC`));
        const today = new Date();
        // Days from today, with each month counted as 31. On 2 March, 27 February gives (1 - 2) *
        // 31 + 27 - 2 = -6. The nearer end of the week is compared, as the other may lie across
        // the turn of a year and seem far off.
        const position = (date: Date) => (date.getUTCMonth() - today.getUTCMonth()) * 31 + date.getUTCDate() - today.getUTCDate();
        // Around the turn of a year, the months say little.
        expect(Math.min(Math.abs(position(from)), Math.abs(position(to)))).toBeLessThanOrEqual(6);
        await goBack(app);
    });

    await test.step('one section a page: all, with how far the user is in each', async () => {
        await open(app, 'Finding the way: a history of navigation');
        await selector(app).click();
        await expect(app.getByRole('menuitem', { name: 'By the stars' }).getByRole('progressbar')).toHaveAttribute('value', '50');
        await app.getByRole('button', { name: 'Close' }).click();
        await goBack(app);
    });

    await test.step('a single activity: nothing but that', async () => {
        await open(app, 'Safe in the laboratory');
        await expect(course(app).getByText('Acid into water, never water into acid.')).toBeVisible();
        await expect(selector(app)).toBeHidden();
        await goBack(app);
    });

    await test.step('social: its forum', async () => {
        await open(app, 'Photography club');
        await expect(course(app).getByText('Club wall').first()).toBeVisible();
        await expect(course(app).getByText('Show what you saw this week.')).toBeVisible();
    });
});

test('a learner learns what is closed and why, a teacher what learners do not see', async ({ app, site, browser }) => {
    const showAll = async (target: Page) => {
        await open(target, 'Life on the shore');
        await selector(target).click();
        await target.getByRole('menuitem', { name: 'All sections' }).click();
        // What is far below the screen is made as one comes near.
        await expect(async () => {
            // Each try scrolls further and then waits only briefly, so a heading that is not made
            // yet soon leads to the next scroll.
            await target.mouse.wheel(0, 3000);
            await expect(course(target).getByRole('heading', { name: 'Winter storms' })).toBeVisible({ timeout: 500 });
        }).toPass();
    };

    await logInAs(app, site, 'student');
    // The wheel acts on what is under the pointer, which has to be over the contents.
    await app.mouse.move(200, 500);
    await showAll(app);
    const closed = row(app, 'Secrets of the lower shore Page');
    await expect(closed).toContainText('Not available unless');
    await expect(closed.getByRole('button', { name: 'Secrets' })).toBeDisabled();
    // Absent altogether for the learner; the teacher finds both below, with the reason.
    for (const hidden of ['Answers for the quiz', 'Map of the meeting points']) {
        await expect(course(app).getByText(hidden)).toHaveCount(0);
    }

    // A context of its own keeps the teacher's login apart from the learner's. It takes its base
    // address from the app's page, so that '/' leads to the same app.
    const context = await browser.newContext({ baseURL: new URL(app.url()).origin, viewport: { width: 1280, height: 800 } });
    const teacher = await context.newPage();
    await teacher.goto('/');
    await teacher.getByRole('button', { name: 'Skip' }).click();
    await logInAs(teacher, site, 'teacher');
    await open(teacher, 'Life on the shore');
    // A wide window has room for the sections beside their contents.
    await expect(selector(teacher)).toBeHidden();
    await course(teacher).getByRole('navigation', { name: 'Sections' }).getByRole('button', { name: 'Looking after it' }).click();
    await expect(row(teacher, 'Answers for the quiz Page')).toContainText('Hidden from students');
    await expect(row(teacher, 'Map of the meeting points Page')).toContainText('not shown on their course page');
    await context.close();
});
