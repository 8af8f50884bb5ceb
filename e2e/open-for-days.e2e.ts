/*
 * Keeps the app open while the demo site changes, and checks that the news reaches the screen.
 * Most tests install a clock in the page and move it by hand; the first two set the site's clock
 * along with it. They differ in what brings people back: the window's focus, a tab of the app, a
 * network that returns late, a reload or a moving mouse. The last tests are made from the entries
 * of places, each of which opens something that plays and returns the player with a function that
 * changes the site.
 */
import type { Locator, Page } from '@playwright/test';

import { shipsBell } from '../demo-site/school/sound.ts';
import type { RunningDemoSite } from '../demo-site/server.ts';
import { courseButton, expect, logInAs, openActivity, openTab, screen, test } from './support.ts';

/** Seconds. */
const DAY = 24 * 60 * 60;

test('an app that stays open shows each day what is new, wherever people come back to it', async ({ page, site }) => {
    // Installed before the app loads, so that the timers and dates it uses are those that
    // fastForward moves.
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    let days = 0;
    const sleep = async () => {
        // The site is given the total in seconds and the page a step in milliseconds: the third
        // sleep sets the site to 259,200 and moves the page by another 86,400,000.
        site.control.setClock(++days * DAY);
        await page.clock.fastForward(DAY * 1000);
    };
    // The page does not lose the focus during the test, so the event that a return to the window
    // brings is dispatched by hand.
    const comeBack = () => page.evaluate(() => window.dispatchEvent(new Event('focus')));

    const due = page.locator('addon-block-timeline');
    await expect(due.getByText('Your square metre is due')).toBeVisible();
    // One entry has to go and another has to come, so a block that merely grows or merely empties
    // does not pass.
    site.control.setCompletion('student', site.control.findModule('Your square metre'), 1);
    site.control.changeModule(site.control.findModule('Build your own instrument'), { name: 'Build a drum' });
    await sleep();
    await comeBack();
    await expect(due.getByText('Build a drum is due')).toBeVisible();
    await expect(due.getByText('Your square metre is due')).toBeHidden();

    await courseButton(page).first().click();
    const course = screen(page, 'course-section');
    await expect(course.getByText('Your square metre')).toBeVisible();
    // Each change uses a name that was not on the screen before, so nothing that the app has
    // stored can satisfy the check below.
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

test('a laptop that wakes before its network shows and counts what is new all the same', async ({ page, site }) => {
    await page.clock.install();
    await page.goto('/');
    await page.getByRole('button', { name: 'Skip' }).click();
    await logInAs(page, site);
    await courseButton(page).first().click();
    const course = screen(page, 'course-section');
    await expect(course.getByText('Your square metre')).toBeVisible();
    const getTab = (name: string) => page.getByRole('tab', { name });
    // The label of the tab carries the count: two now, and three once the notification sent below
    // has been counted.
    await expect(getTab('Notifications: 2')).toBeVisible();

    site.control.changeModule(site.control.findModule('Your square metre'), { name: 'Your square foot' });
    site.control.notify('student', {});
    site.control.setClock(DAY);
    // The browser tells nothing of it.
    const address = `${site.url}/**`;
    await page.route(address, (route) => route.abort('internetdisconnected'));
    await page.clock.fastForward(DAY * 1000);
    const isAsked = (name: string) => page.waitForEvent('requestfailed', (request) => !!request.postData()?.includes(name));
    // The waits begin before the focus event, or a request that fails at once would be missed.
    // Both requests must have been made and lost before the test goes on, so that what is shown
    // later comes from another try.
    const asked = Promise.all(['core_course_get_contents', 'message_popup_get_unread'].map(isAsked));
    await page.evaluate(() => window.dispatchEvent(new Event('focus')));
    await asked;

    // The network stays away for six more seconds, so tries in that time fail too. After it is
    // back there is no second focus event: the app has to ask again by itself.
    await page.clock.fastForward(6000);
    await page.unroute(address);
    await page.clock.fastForward(10_000);
    await expect(course.getByText('Your square foot')).toBeVisible();
    await expect(getTab('Notifications: 3')).toBeVisible();
});

test('whoever loads the app again sees what the teacher has just added', async ({ app, site }) => {
    await logInAs(app, site);
    await courseButton(app).first().click();
    const course = screen(app, 'course-section');
    await expect(course.getByText('Your square metre')).toBeVisible();
    site.control.changeModule(site.control.findModule('Your square metre'), { name: 'Your square foot' });
    // No clock is moved here: what the app stored is only moments old, and the reload alone has to
    // bring the new name.
    await app.reload();
    await courseButton(app).first().click();
    await expect(course.getByText('Your square foot')).toBeVisible();
});

/** What plays, and what the site tells next time: everything anew, under other names, and with something more. */
const places: Record<string, (page: Page, site: RunningDemoSite, sound: string) => Promise<[player: Locator, tell: () => void]>> =
    {
        'a page': async (page, site) => {
            const activity = await openActivity(page, site, 'Why there are tides');

            // The page has a video of its own, so the sound that is passed in is not used here.
            return [activity.locator('video'), () => site.control.addToTexts(' Corrected today')];
        },
        'handed-in work': async (page, site, sound) => {
            const name = 'A letter to the harbour master';
            const { courses } = (await site.control.act('student', 'mod_assign_get_assignments')) as {
                courses: { assignments: { id: number; name: string }[] }[];
            };
            // The submission is saved under the assignment's own id, which is looked up by name
            // through all courses.
            const assignmentid = courses.flatMap(({ assignments }) => assignments).find((assign) => assign.name === name)!.id;
            // The text of the work is the audio element itself, so the player is part of what was
            // handed in.
            const plugindata = { onlinetext_editor: { text: sound, format: 1, itemid: 0 } };
            await site.control.act('student', 'mod_assign_save_submission', { assignmentid, plugindata });
            const activity = await openActivity(page, site, name);

            return [activity.locator('audio'), () => site.control.addToTexts(' Corrected today')];
        },
        'a review': async (page, site, sound) => {
            const name = 'Birds, once a day';
            // The words of the question stay, with the player put before them.
            site.control.leaveUncleaned('Which of these', `${sound}Which of these`);
            const quiz = await openActivity(page, site, name);
            await quiz.getByRole('button', { name: 'Attempt 1' }).click();
            await page.getByRole('button', { name: 'Review', exact: true }).click();
            // The other places add the words to the texts; here the quiz itself takes them as its
            // name.
            const rename = () => site.control.changeModule(site.control.findModule(name), { name: 'Corrected today' });

            return [page.locator('page-addon-mod-quiz-review audio'), rename];
        },
    };

for (const [place, open] of Object.entries(places)) {
    test(`what plays in ${place} plays on while all around it is read anew`, async ({ page, site }) => {
        await page.clock.install();
        await page.goto('/');
        await page.getByRole('button', { name: 'Skip' }).click();
        await logInAs(page, site);
        // The file must be on the site before open runs, as its address goes into the audio
        // element.
        const bell = site.control.addFile('Why there are tides', 'mod_page/content/0/bell.wav', shipsBell.content);
        const [player, tell] = await open(page, site, `<audio controls src="${bell}"></audio>`);
        await player.evaluate(async (media: HTMLMediaElement) => {
            // Without this the sound would stop at its end, and the player would report that it is
            // paused though the app had not touched it.
            media.loop = true;
            await media.play();
            // A mark on the element itself: a player that is drawn anew would not have it, so
            // finding it later proves that this one was kept.
            media.dataset['test'] = 'the same';
        });

        tell();
        await page.clock.fastForward(10 * 60 * 1000);
        // The moving mouse is the only sign of a person here; there is no focus event and no
        // reload.
        await page.mouse.move(100, 200);
        await page.mouse.move(120, 220);

        // The words may stand in several places, also on screens that are hidden. They have to be
        // awaited before the player is looked at, as its state proves nothing until the app has
        // read the rest anew.
        await expect(page.getByText('Corrected today').filter({ visible: true }).first()).toBeVisible();
        await expect(player).toHaveAttribute('data-test', 'the same');
        expect(await player.evaluate((media: HTMLMediaElement) => media.paused)).toBe(false);
    });
}
