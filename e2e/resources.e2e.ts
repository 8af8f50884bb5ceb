/*
 * Opens pictures, films, books, folders and packages in the app and checks that they really work,
 * often a second time without a network. Most tests first change files or activities through the
 * site's control, then log in, open the activity and look at what the browser has rendered: a
 * natural width, a duration, or a button whose script has run. Some count requests or bytes, to
 * see what was fetched and what came from the device. The last three switch to print and measure
 * where things lie on the page.
 */
import { readFileSync } from 'node:fs';

import type { Locator, Page } from '@playwright/test';

import type { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import type { CoreCourseProvider } from '@core/course/providers/course';

import { shipsBell } from '../demo-site/school/sound.ts';
import { offerServices } from './services.ts';
import {
    appIsKept,
    courseButton,
    expect,
    followLink,
    goOffline,
    launch,
    logInAs,
    openActivity,
    packagesPlay,
    pressUntil,
    screen,
    test,
} from './support.ts';

test.use(packagesPlay);

/**
 * Content sits two frames deep: an iframe in the app's own element, and another one inside that.
 * Locators do not reach into frames by themselves, so both have to be entered.
 */
const frame = (page: Locator) => page.locator('core-iframe iframe').contentFrame().locator('iframe').contentFrame();

test('files, books and packages are shown, and shown again without a network', async ({ app, site }) => {
    // Maps the name of an activity to something that is there only once its content has come
    // through. Both rounds, with and without a network, use the same map, so they ask for the same
    // things.
    const whatIsSeen: Record<string, (page: Locator) => Locator> = {
        'A picture': (page) => page.locator('core-format-text img'),
        'A film': (page) => page.locator('video'),
        'A little website': (page) => frame(page).getByRole('button', { name: 'Counted' }),
        'A content package': (page) => frame(page).getByText('Written by the script.'),
        'A book': (page) => page.getByText('Look up the tide'),
        'Two hundred sheets in folders': (page) => page.getByText('Week 8'),
    };
    await logInAs(app, site);
    for (const [name, find] of Object.entries(whatIsSeen)) {
        const page = await openActivity(app, site, name);
        await expect(find(page)).toBeVisible();
        // The count does not wait, but the content was seen on the line before, so a frame would
        // be there by now. Activities without one skip the measuring.
        if (await page.locator('core-iframe').count()) {
            const getEnd = async (part: string) => {
                const { y, height } = (await page.locator(part).boundingBox())!;

                // Rounded, because boxes may end at fractions of a pixel and the two ends are
                // compared for equality.
                return Math.round(y + height);
            };
            // A page gets what its screen has left.
            expect(await getEnd('core-iframe')).toBe(await getEnd('ion-content'));
        }
    }
    await goOffline(app);
    for (const [name, find] of Object.entries(whatIsSeen)) {
        await expect(find(await openActivity(app, site, name))).toBeVisible();
    }
});

test('files of each kind open from the device, and pages play with what lies beside them', async ({
    app,
    site,
    context,
    browserName,
}) => {
    const add = (name: string, content: string | Buffer) =>
        site.control.addFile('A folder', `mod_folder/content/0/${name}`, content);
    add('tides.webm', readFileSync(`${import.meta.dirname}/../demo-site/school/films/tides.webm`));
    add('bell.wav', shipsBell.content);
    add('dot.svg', '<svg xmlns="http://www.w3.org/2000/svg" width="12" height="12"><circle r="6"/></svg>');
    add('new.py', '# Grüße');
    // In Latin-1 the ü is a single byte that is not valid UTF-8. The word has to be readable all
    // the same, just as in new.py.
    add('old.txt', Buffer.from('Grüße', 'latin1'));
    add('worksheet.docx', 'PK');
    // The picture is 12 wide and writes that into the title when it has loaded; a press copies the
    // title onto the button. So "12" appears only if the file beside the page was found and
    // scripts run in both places.
    add(
        'exercise 1.html',
        '<img src="dot.svg" onload="document.title = width"><button onclick="textContent = document.title">Count</button>',
    );
    await logInAs(app, site);
    await openActivity(app, site, 'A folder');
    const folder = screen(app, 'course-module-index').last();
    // The duration is NaN until the browser has read the file's header, and NaN > 1 is false, so
    // polling goes on until the file has proved to be playable.
    const plays = (page: Page) => page.locator('video, audio').evaluate(({ duration }: HTMLMediaElement) => duration > 1);
    const reads = async (page: Page) => (await page.locator('body').innerText()).includes('Grüße');
    const draws = async (page: Page) => (await page.locator('svg').count()) === 1;
    const kinds = { 'tides.webm': plays, 'bell.wav': plays, 'dot.svg': draws, 'new.py': reads, 'old.txt': reads };
    for (const [name, isShown] of Object.entries(kinds)) {
        if (name === 'bell.wav' && browserName === 'firefox') {
            // It saves such sounds, and plays them only within pages.
            continue;
        }
        // The wait starts before the click, since the new page might otherwise open before anybody
        // listens for it.
        const opening = context.waitForEvent('page');
        await folder.getByText(name, { exact: true }).click();
        const opened = await opening;
        await expect.poll(() => isShown(opened), name).toBe(true);
        // Closed again, as the check after the download expects the app to be the one page that is
        // left.
        await opened.close();
    }

    const saved = context.waitForEvent('download');
    await folder.getByText('worksheet.docx', { exact: true }).click();
    expect((await saved).suggestedFilename()).toBe('worksheet.docx');
    // The browser has shown nothing, so there is nothing to close.
    await expect.poll(() => context.pages()).toEqual([app]);

    const count = async () => {
        await folder.getByText('exercise 1.html', { exact: true }).click();
        const page = screen(app, 'viewer-iframe');
        await pressUntil(frame(page).getByRole('button'), '12');
        // Going back brings the folder into view again, from where the second call starts without
        // a network.
        await page.getByRole('button', { name: 'Back', exact: true }).click();
    };
    await count();
    await goOffline(app);
    await count();
});

test('a page plays without a network as soon as it is downloaded, although nobody has opened it', async ({ app, site }) => {
    // The label changes only if the script runs, so "Counted" shows that the page plays and is not
    // merely displayed.
    const button = '<button onclick="textContent = \'Counted\'">Count</button>';
    const id = site.control.findModule('A folder');
    site.control.addFile('A folder', 'mod_folder/content/0/exercise.html', button);
    await offerServices(app);
    await app.reload();
    await logInAs(app, site);
    // Something else of the course was open, and so was the course.
    await openActivity(app, site, 'A choice');
    // Makes sure that the course has asked for its blocks before the download starts, so that the
    // course was in use by then.
    await expect.poll(() => site.control.calls()).toContain('core_block_get_course_blocks');
    await appIsKept(app);
    // The function runs in the page, where the test's variables do not exist; the id is therefore
    // handed over as an argument. The download is started through the app's services, so the
    // folder itself is never opened while there is a network.
    await app.evaluate(async (moduleId) => {
        const courses = findService<CoreCourseProvider>('getSectionsModules');
        const { course } = await courses.getModuleBasicInfo(moduleId);
        const modules = courses.getSectionsModules(await courses.getSections(course));
        const folder = modules.filter((module) => module.id === moduleId);
        await findService<CoreCourseModulePrefetchDelegate>('prefetchModules').prefetchModules('folder', folder, course);
    }, id);
    await app.context().setOffline(true);
    // After this nothing is left in memory, and the app itself has to start without a network as
    // well.
    await app.reload();

    const folder = await openActivity(app, site, 'A folder');
    await folder.getByText('exercise.html', { exact: true }).click();
    await pressUntil(frame(screen(app, 'viewer-iframe')).getByRole('button'), 'Counted');
});

test(
    'a page with a film costs a phone little until somebody plays the film, which rests when it is covered for long',
    { tag: '@chromium' },
    async ({ app, context, site }) => {
        const [name, megabyte] = ['Why there are tides', 2 ** 20];
        const film = readFileSync(`${import.meta.dirname}/../demo-site/school/films/tides.webm`);
        // The zeros after the film make the file more than 50 megabytes long while its beginning
        // still plays. Fetching it whole would go far beyond the limit of 8 that is checked below.
        site.control.changeFile(name, 'content/0/tides.webm', Buffer.concat([film, Buffer.alloc(50 * megabyte)]));
        await offerServices(app);
        // Installed before the reload, so that the page's timers are under the test's control from
        // the start.
        await app.clock.install();
        await app.reload();
        await logInAs(app, site);
        const network = await context.newCDPSession(app);
        await network.send('Network.enable');
        let bytes = 0;
        // Counting begins after the login, so what the app itself loads to get there is not
        // included. The listener has to be in place before the activity is opened.
        network.on('Network.dataReceived', ({ dataLength }) => (bytes += dataLength));

        const page = await openActivity(app, site, name);
        await expect(page.getByRole('img', { name: /^The earth with a bulge/ })).toBeVisible();
        // Waits for the download that opening the page may have started, as the sum would
        // otherwise be taken too early. The cast reaches a method that the handler's declared type
        // does not offer.
        await app.evaluate(async (id) => {
            const downloads = findService<CoreCourseModulePrefetchDelegate>('getPrefetchHandlerFor');
            const handler = downloads.getPrefetchHandlerFor({ id, modname: 'page' } as never);
            await (handler as unknown as { getOngoingDownload(id: number): Promise<unknown> }).getOngoingDownload(id);
        }, site.control.findModule(name));
        // Players read ahead.
        expect(bytes).toBeLessThan(8 * megabyte);

        // Also while another page hides it.
        const player = app.locator('video');
        const isPaused = () => player.evaluate((video: HTMLVideoElement) => video.paused);
        // Without the loop a short film would come to its end and count as paused, although nobody
        // had put it to rest. The promise of play() is returned so that a refusal to play fails
        // the test here.
        await player.evaluate((video: HTMLVideoElement) => {
            // What is heard plays on.
            Object.assign(video, { loop: true, muted: true });

            return video.play();
        });
        await followLink(app, `${site.url}/user/profile.php?id=11`, screen(app, 'user-profile'));
        await expect(player).toBeHidden();
        await app.clock.fastForward(60_000);
        expect(await isPaused()).toBe(false);
        // After one minute the film still has to play. Each try then adds three more, so the first
        // looks at four minutes; the exact limit is left open.
        await expect(async () => {
            await app.clock.fastForward(3 * 60_000);
            expect(await isPaused()).toBe(true);
        }).toPass();
        await app.goBack();
        await expect(player).toBeVisible();
        // The test does not call play() again: the film has to go on by itself once it is visible.
        await expect.poll(isPaused).toBe(false);
    },
);

test('files are kept where only workers may write, as in Safari before 26', async ({ app, site, context }) => {
    // Init scripts run before those of the page, but only from the next load on, hence the reload.
    // Where the class does not exist, the empty object gives deleteProperty something to work on,
    // as it throws without an object.
    await context.addInitScript(() => Reflect.deleteProperty(globalThis.FileSystemFileHandle?.prototype ?? {}, 'createWritable'));
    await app.reload();
    await logInAs(app, site);
    await expect((await openActivity(app, site, 'A picture')).locator('core-format-text img')).toBeVisible();
    await expect((await openActivity(app, site, 'A book')).getByText('Look up the tide')).toBeVisible();
    await goOffline(app);
    const picture = (await openActivity(app, site, 'A picture')).locator('core-format-text img');
    await expect(picture).toBeVisible();
    // Being visible is not enough, since a broken picture can take up room too. A natural width
    // above 0 means that the kept file could be decoded.
    expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
    await expect((await openActivity(app, site, 'A book')).getByText('Look up the tide')).toBeVisible();
});

test('a picture that was replaced under its name is shown anew to whoever pulls the course down', async ({ app, site }) => {
    const [activity, area] = ['Your square metre', 'mod_assign/intro'];
    // Writes a tiny GIF under the same name, with the given character as the low byte of its
    // width: "\x05" makes it 5 wide and "\x09" makes it 9. The width thus tells which of the two
    // is on the screen.
    const putPicture = (width: string) =>
        site.control.addFile(
            activity,
            `${area}/plan.gif`,
            `GIF89a${width}\0\x07\0\0\0\0,\0\0\0\0\x01\0\x01\0\0\x02\x02\x44\x01\0;`,
        );
    const times = (method: string) =>
        site.control.requests().filter((request) => request.method === method && request.path.endsWith('times.txt')).length;
    putPicture('\x05');
    site.control.addFile(activity, `${area}/times.txt`, 'High water at noon');
    site.control.changeModule(site.control.findModule(activity), {
        intro: '<p><img alt="Plan" src="@@PLUGINFILE@@/plan.gif"> <a href="@@PLUGINFILE@@/times.txt">Times</a></p>',
    });
    const course = screen(app, 'course-section');
    // Gives the width and whether the address is one of a stored file. [5, true] is the old
    // picture from the device, [9, false] the new one from elsewhere.
    const getPicture = () =>
        course
            .getByRole('img', { name: 'Plan' })
            .evaluate(({ naturalWidth, src }: HTMLImageElement) => [naturalWidth, src.includes('/stored/')]);
    const openCourse = async () => {
        await courseButton(app).first().click();
        await expect(course.getByRole('img', { name: 'Plan' })).toBeVisible();
    };

    await logInAs(app, site);
    await openCourse();
    // The text file never changes during the test. It has to be fetched once at first, and serves
    // below to show that a refresh leaves unchanged files alone.
    await expect.poll(() => times('GET')).toBe(1);
    await app.goBack();
    await openCourse();
    await expect.poll(getPicture).toEqual([5, true]);

    // The counts start again from zero, so that the numbers at the end belong to the refresh and
    // what follows it.
    site.control.forgetRequests();
    putPicture('\x09');
    await course.getByRole('button', { name: 'Refresh' }).first().press('Enter');
    await expect.poll(getPicture).toEqual([9, false]);
    await app.goBack();
    await openCourse();
    // Also from the device, where it has the place of the old one.
    await expect.poll(getPicture).toEqual([9, true]);
    // What is as it was is not fetched again.
    expect([times('HEAD'), times('GET')]).toEqual([1, 0]);
});

test('people walk through folders and chapters, and follow links to where they lead', async ({ app, site }) => {
    await logInAs(app, site);
    let page = await openActivity(app, site, 'Two hundred sheets in folders');
    // Looked up anew at each use. Folders that were opened earlier may still be in the document,
    // so the last screen is the one that counts.
    const folder = (name: string) => screen(app, 'course-module-index').last().getByText(name, { exact: true });
    await folder('Week 2').click();
    await folder('Mornings').click();
    await expect(folder('sheet 27.txt')).toBeVisible();
    await app.goBack();
    // One step back from "Mornings" leads to "Week 2", where its neighbour is listed, and not out
    // of the activity.
    await expect(folder('Afternoons')).toBeVisible();

    page = await openActivity(app, site, 'A book');
    await page.getByRole('button', { name: 'Next: What to pack' }).click();
    await expect(page.getByText('Boots, a warm jacket')).toBeVisible();
    await page.getByRole('button', { name: 'Table of contents' }).click();
    await app.locator('page-core-course-contents').getByText('On the shore').click();
    await expect(page.getByAltText('The zones of the shore')).toBeVisible();
    await expect(page.getByRole('button', { name: 'shore', exact: true })).toBeVisible();

    page = await openActivity(app, site, 'A picture');
    await page.getByRole('button', { name: 'Back', exact: true }).click();
    const course = screen(app, 'course-section');
    await course.getByRole('button', { name: /^A link into another course/ }).click();
    await expect(app.getByText('The moon pulls at the earth')).toBeVisible();
});

test('all of a page comes out on paper, and nothing that stands around it', { tag: '@chromium' }, async ({ app, site }) => {
    await logInAs(app, site);
    const page = await openActivity(app, site, 'Who lives where');
    // The screen is made so low that the end of the text lies below it. Otherwise the test would
    // pass without anything having to grow.
    await app.setViewportSize({ width: 720, height: 300 });
    await app.emulateMedia({ media: 'print' });

    await expect(app.getByRole('tablist', { name: 'Main menu' })).toBeHidden();
    const end = await page.getByText('A limpet always comes home').boundingBox();
    expect(end!.y).toBeGreaterThan(300);
    // If the page still scrolled inside a box of its own, the document would be no higher than the
    // screen and the rest would be missing on paper. Its height has to reach beyond the last
    // words.
    expect(await app.evaluate(() => document.documentElement.scrollHeight)).toBeGreaterThan(end!.y + end!.height);
});

test('on paper, words are dark and no column is lost', { tag: '@chromium' }, async ({ app, site }) => {
    const photo = "data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='1600' height='1200'/>";
    const table = `<table><tr>${'<td>Wednesday</td>'.repeat(12)}</tr></table>`;
    const content = `<p>Opening hours</p>${table}<p><img src="${photo}" alt="The pier" width="1600" height="1200"></p>`;
    site.control.changeModule(site.control.findModule('Who lives where'), { content });
    await logInAs(app, site);
    const page = await openActivity(app, site, 'Who lives where');
    // Dark mode would make the words light. The colour expected below is a dark one, so printing
    // has to override the palette.
    await app.evaluate(() => document.documentElement.classList.add('ion-palette-dark'));
    await app.emulateMedia({ media: 'print' });
    await expect(page.getByText('Opening hours')).toHaveCSS('color', 'rgb(29, 27, 26)');

    for (const direction of ['ltr', 'rtl']) {
        // Browsers fit a page to the paper by its scrollable width.
        const width = await app.evaluate((dir) => {
            document.documentElement.dir = dir;

            // Reading the width makes the browser lay the page out again, so it already belongs to
            // the new direction.
            return document.documentElement.scrollWidth;
        }, direction);
        const { x, width: own } = (await page.getByRole('table').boundingBox())!;
        // Makes sure that the table really is wider than the screen, as the two checks after it
        // would prove little about a narrow one.
        expect(own).toBeGreaterThan(app.viewportSize()!.width);
        // From right to left, a table that is too wide would stick out on the left, where x is
        // negative and the document cannot be scrolled to.
        expect(x).toBeGreaterThanOrEqual(0);
        // The scrollable width is a whole number while boxes may have fractions, so one pixel is
        // allowed for.
        expect(x + own).toBeLessThanOrEqual(width + 1);
    }

    // A sheet that lies across has room for the whole photo.
    await app.setViewportSize({ width: 1047, height: 718 });
    // The photo is 1200 high by nature and has to shrink below the 718 of the sheet.
    expect((await page.getByRole('img', { name: 'The pier' }).boundingBox())!.height).toBeLessThan(718);
});

test('on paper, a table in a course has nothing beside it that it would cover', { tag: '@chromium' }, async ({ app, site }) => {
    const intro = `<table><tr>${'<td>Wednesday</td>'.repeat(12)}</tr></table>`;
    site.control.changeModule(site.control.findModule('Your square metre'), { intro });
    await logInAs(app, site);
    await app.setViewportSize({ width: 1300, height: 800 });
    await launch(app, `${site.url}/course/view.php?id=2`);
    const course = screen(app, 'course-section');
    const table = course.getByRole('table');
    const block = course.getByText('Next field trip');
    await expect(table).toBeVisible();
    // The block is seen on the screen first, so that its place is measured below for something
    // that was really there.
    await expect(block).toBeVisible();
    await app.emulateMedia({ media: 'print' });

    await expect(course.getByRole('navigation', { name: 'Sections' })).toBeHidden();
    const { y, height } = (await table.boundingBox())!;
    // The block has to begin below the lower edge of the table. Beside it, the twelve columns
    // could run across it.
    expect((await block.boundingBox())!.y).toBeGreaterThan(y + height);
});
