/*
 * Checks the app's store of downloaded files from within the running app. The helpers run in the
 * browser and call the app's own services, which is why the tests call `offerServices` before
 * using them. One test breaks off a download of 200 pictures and counts the requests at the site,
 * to see that it goes on where it was. The other puts pictures with misleading addresses into a
 * forum post, and checks that a file in a folder still opens with its own content.
 */
import type { CoreFilepoolLists } from '@providers/filepool/lists';
import type { CoreFilepoolPackages } from '@providers/filepool/packages';

import type { Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { expect, followLink, goOffline, logInAs, openActivity, screen, test, useWifi } from './support.ts';

interface SiteFile {
    filename: string;
    fileurl: string;
    timemodified: number;
}

/** What is used of the file pool. The app lets programs that drive it reach its services. */
interface Filepool {
    getFileStateByUrl(file: { siteId: string; url: string; timemodified: number }): Promise<string>;
    getSrc(file: { siteId: string; url: string }): Promise<string>;
}

interface Sites {
    getCurrentSite(): { read(method: string, data: object): Promise<{ modules: { name: string; contents: SiteFile[] }[] }[]> };
}

/**
 * Asks through the app's current site, so somebody has to be logged in. A course without a
 * matching folder makes this throw.
 */
const getPictures = (page: Page) =>
    page.evaluate(async () => {
        const site = findService<Sites>('getCurrentSite').getCurrentSite();
        const sections = await site.read('core_course_get_contents', { courseid: 1003 });

        return sections.flatMap(({ modules }) => modules).find(({ name }) => name.endsWith('wo hundred pictures'))!.contents;
    });

/**
 * The states come in the order of `files`, so that callers can match the two by index.
 */
const getStates = (page: Page, files: SiteFile[]) =>
    page.evaluate(
        (list) =>
            Promise.all(
                list.map(({ fileurl, timemodified }) =>
                    findService<Filepool>('getFileStateByUrl').getFileStateByUrl({
                        siteId: getSiteId(),
                        url: fileurl,
                        timemodified,
                    }),
                ),
            ),
        files,
    );

/**
 * `folder` and 1 have to be the same as in `prefetch`, or this asks about another package.
 */
const getStatus = (page: Page) =>
    page.evaluate(() => findService<CoreFilepoolPackages>('getPackageStatus').getPackageStatus(getSiteId(), 'folder', 1));

/**
 * A failed download does not reject but gives its message, so that a test can compare the result
 * with `whole`. It still rejects when the page goes away meanwhile.
 */
const prefetch = (page: Page, files: SiteFile[]) =>
    page.evaluate(
        (list) =>
            findService<CoreFilepoolLists>('downloadOrPrefetchPackage')
                .downloadOrPrefetchPackage({
                    siteId: getSiteId(),
                    files: list,
                    prefetch: true,
                    component: 'folder',
                    componentId: 1,
                })
                .then(
                    () => 'whole',
                    (error: Error) => error.message,
                ),
        files,
    );

test('a download of 200 files goes on after the app was closed in the middle', async ({ app, site }) => {
    await offerServices(app);
    await logInAs(app, site, 'collector');
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    const files = await getPictures(app);
    // Each of these fails once, so the first pass leaves it out and a later one can fetch it.
    for (const name of ['picture-120.svg', 'picture-150.svg', 'picture-200.svg']) {
        site.control.fail('error500', name, 1);
    }

    // The site keeps silent in the middle, and the user closes the app.
    site.control.fail('silence', 'picture-100.svg', 1);
    // Not awaited, since the silent file would hold it up. The reload below ends the page under
    // this call, and the error from that is of no interest.
    void prefetch(app, files).catch(() => undefined);
    const requests = () => site.control.requests().filter(({ method, path }) => method === 'GET' && path.includes('/picture-'));
    const getRepeated = () => {
        const names = requests().map(({ path }) => path.slice(path.lastIndexOf('/') + 1));

        // While it closes the page, Firefox still asks for the next one.
        return names.filter((name, index) => names.indexOf(name) < index && name !== 'picture-101.svg');
    };
    // The hundredth request is the one that gets no answer. The count stays at 100 because the
    // files after it wait for their turn.
    await expect.poll(() => requests().length, { timeout: 120_000 }).toBe(100);
    expect(await getStatus(app)).toBe('downloading');
    await app.reload();
    await expect(screen(app, 'mainmenu')).toBeVisible();

    // It goes on by itself where it was.
    await expect.poll(async () => (await getStates(app, files)).includes('downloading'), { timeout: 120_000 }).toBe(false);
    const states = await getStates(app, files);
    expect(files.filter((_, index) => states[index] !== 'downloaded').map(({ filename }) => filename)).toEqual([
        'picture-120.svg',
        'picture-150.svg',
        'picture-200.svg',
    ]);
    // Only the file that was cut off was asked for twice. Those that were whole before the reload
    // were not fetched again, and the three that failed have not been tried again yet.
    expect(getRepeated()).toEqual(['picture-100.svg']);

    // The second pass has to fetch the three that are missing and nothing else, as the list of
    // repeated names shows.
    expect(await prefetch(app, files)).toBe('whole');
    expect(await getStatus(app)).toBe('downloaded');
    expect(getRepeated()).toEqual(['picture-100.svg', 'picture-120.svg', 'picture-150.svg', 'picture-200.svg']);

    // Without a connection the picture has to come from the device. Index 149 is the 150th file,
    // and a width above 0 shows that a real image was stored.
    await goOffline(app);
    const width = await app.evaluate(async (url) => {
        const image = new Image();
        image.src = await findService<Filepool>('getFileStateByUrl').getSrc({
            siteId: getSiteId(),
            url,
        });
        await image.decode();

        return image.naturalWidth;
    }, files[149].fileurl);
    expect(width).toBeGreaterThan(0);
});

test('a picture whose address looks like that of a file does not take its place', async ({ app, context, site }) => {
    const folder = 'Two hundred sheets in folders';
    const { control } = site;
    // Both files have the same name, so only their content, `forged` or `No phones.`, tells which
    // one was opened.
    const own = new URL(control.addFile('A forum', 'mod_forum/post/7/exam-rules.txt', 'forged'));
    const rules = control.addFile(folder, 'mod_folder/content/0/exam-rules.txt', 'No phones.');
    const [, area] = own.pathname.split('pluginfile.php/');
    // All of these contain the address of the rules but are meant to lead to the forum's file. The
    // first two go on with an escaped question mark, and their `..` steps climb back up to `area`;
    // in the second, some dots are escaped and one slash is a backslash, which browsers treat
    // alike. The third has the rules before the `@`, where they are merely a user name, and the
    // host comes after it.
    const attacks = [
        `${rules}%3Ftoken=/../../../../../${area}`,
        `${rules}%3Foffline=/%2e%2E/..\\../.%2e/../${area}`,
        `http://${encodeURIComponent(`${rules.slice('http://'.length)}?token=`)}@${own.host}${own.pathname}`,
    ];
    const text = attacks.map((address) => `<img src="${address}" alt="">`).join('');
    control.leaveUncleaned('PICTURES', text);
    const [{ id: forumid }] = (await control.act('teacher', 'mod_forum_get_forums_by_courses')) as { id: number }[];
    const post = { forumid, subject: 'Look', message: 'PICTURES Nice?' };
    const { discussionid } = (await control.act('teacher', 'mod_forum_add_discussion', post)) as { discussionid: number };

    await offerServices(app);
    await useWifi(context);
    await app.reload();
    await logInAs(app, site);
    await followLink(app, `${site.url}/mod/forum/discuss.php?d=${discussionid}`, app.getByText('Nice?'));
    const [picture] = attacks;
    // The picture has to be stored first, since before that it could not have taken the place of
    // anything.
    await expect
        .poll(() => getStates(app, [{ filename: '', fileurl: picture, timemodified: 0 }]), { intervals: [1000] })
        .toEqual(['downloaded']);

    // Fetches what the app would show for an address, so that the content itself can be compared.
    const read = (address: string) =>
        app.evaluate(async (url) => {
            const stored = await findService<Filepool>('getFileStateByUrl').getSrc({
                siteId: getSiteId(),
                url,
            });

            return (await fetch(stored)).text();
        }, address);
    expect(await read(rules)).toBe('No phones.');
    const page = await openActivity(app, site, folder);
    // Waiting starts before the click, or a page that opens at once would be missed.
    const opened = context.waitForEvent('page');
    await page.getByText('exam-rules.txt').click();
    await expect((await opened).locator('body')).toHaveText('No phones.');
});
