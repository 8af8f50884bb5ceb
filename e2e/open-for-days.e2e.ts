import { courseButton, expect, logInAs, openActivity, openTab, screen, test } from './support.ts';

/** Seconds. */
const DAY = 24 * 60 * 60;

test('an app that stays open shows each day what is new, wherever people come back to it', async ({ page, site }) => {
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    let days = 0;
    const sleep = async () => {
        site.control.setClock(++days * DAY);
        await page.clock.fastForward(DAY * 1000);
    };
    const comeBack = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));

    const due = page.locator('addon-block-timeline');
    await expect(due.getByText('Your square metre is due')).toBeVisible();
    site.control.setCompletion('student', site.control.findModule('Your square metre'), 1);
    site.control.changeModule(site.control.findModule('Build your own instrument'), { name: 'Build a drum' });
    await sleep();
    await comeBack();
    await expect(due.getByText('Build a drum is due')).toBeVisible();
    await expect(due.getByText('Your square metre is due')).toBeHidden();

    await courseButton(page).first().click();
    const course = screen(page, 'course-section');
    await expect(course.getByText('Your square metre')).toBeVisible();
    site.control.changeModule(site.control.findModule('Your square metre'), { name: 'Your square foot' });
    await sleep();
    await comeBack();
    await expect(course.getByText('Your square foot')).toBeVisible();

    // In another tab of the app meanwhile, and back without a word from the window.
    await openTab(page, 'Notifications');
    site.control.changeModule(site.control.findModule('Your square foot'), { name: 'Your square mile' });
    await sleep();
    await openTab(page, 'Home');
    await expect(course.getByText('Your square mile')).toBeVisible();
});

test('whoever loads the app again sees what the teacher has just added', async ({ app, site }) => {
    await logInAs(app, site);
    await courseButton(app).first().click();
    const course = screen(app, 'course-section');
    await expect(course.getByText('Your square metre')).toBeVisible();
    site.control.changeModule(site.control.findModule('Your square metre'), { name: 'Your square foot' });
    await app.reload();
    await courseButton(app).first().click();
    await expect(course.getByText('Your square foot')).toBeVisible();
});

test('a film plays on while the page around it is read anew', async ({ page, site }) => {
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    const activity = await openActivity(page, site, 'Why there are tides');
    const film = activity.locator('video');
    await film.evaluate(async (video: HTMLVideoElement) => {
        video.loop = true;
        await video.play();
        video.dataset['test'] = 'the same';
    });

    // The site tells everything anew, under other names, and with something more.
    site.control.addToTexts(' Corrected today');
    await page.clock.fastForward(10 * 60 * 1000);
    await page.mouse.move(100, 200);
    await page.mouse.move(120, 220);

    await expect(activity.getByText('Corrected today').first()).toBeVisible();
    await expect(film).toHaveAttribute('data-test', 'the same');
    expect(await film.evaluate((video: HTMLVideoElement) => video.paused)).toBe(false);
});
