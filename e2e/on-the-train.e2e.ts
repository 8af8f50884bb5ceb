/*
 * Downloads a whole course from the list, cuts the network and has a crawler open the chosen
 * activities, which must report no faults. Then it removes what is stored of the course and
 * compares the bytes that were freed with the sizes that the app's own services state. Those
 * services are reached inside the page through findService, by the name of a method. The order
 * counts: the download must end before the network goes, and the sizes must be read before the
 * removal.
 */
import type { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';
import type { CoreCourseStoredData } from '@core/course/downloads/stored-data';
import type { CoreCourseProvider } from '@core/course/providers/course';
import type { CoreFilepoolFiles } from '@providers/filepool/files';
import type { CoreFilepoolStore } from '@providers/filepool/store';
import type { CoreSitesProvider } from '@providers/sites';

import { Crawl } from './crawl.ts';
import { offerServices } from './services.ts';
import { courseButton, expect, goOffline, logInAs, packagesPlay, screen, test } from './support.ts';

const COURSE = 2;
/** Nobody can be asked for the password of one lesson among many, so that one does not come with a course. */
const LOCKED = 'The pilot’s lesson';
/** Otherwise one activity of each kind. */
const isWhole = process.env['E2E_TRAIN'] === 'all';

test.use(packagesPlay);

test('a large course that was never opened is downloaded from the list, opens whole without a network, and frees what it says', async ({
    app,
    site,
}) => {
    test.setTimeout(isWhole ? 3_600_000 : 600_000);
    await offerServices(app);
    await logInAs(app, site);
    const card = app
        .locator('article.core-course-card')
        .filter({ has: courseButton(app) })
        .first();
    await card.getByRole('button', { name: /^Options of/ }).click();
    await app.locator('ion-popover').getByText('Download the course').click();
    const question = app.locator('ion-alert');
    await expect(question).toContainText('You are about to download');
    await question.getByRole('button', { name: 'OK' }).click();
    // The toast that names the left-out lesson is the sign that the download is over, hence the
    // long wait; going offline earlier would cut it short.
    await expect(app.locator('ion-toast').filter({ hasText: LOCKED })).toBeVisible({ timeout: 600_000 });
    await expect(card.getByRole('button', { name: 'Download the course again' })).toBeHidden();

    await goOffline(app);
    const course = screen(app, 'course-section');
    const all = site.control.findActivities(COURSE).filter(({ name }) => name !== LOCKED);
    // A Map keeps the last value set for a key: of three activities with the same modname, the
    // third one is chosen.
    const chosen = isWhole ? all : [...new Map(all.map((activity) => [activity.modname, activity])).values()];
    // Leads from a fresh load to the complete list of activities. It has to wait for the end of
    // the list, or an activity further down would seem to be missing.
    const crawl = new Crawl(app, async () => {
        await app.reload();
        await courseButton(app).first().click();
        await course.getByRole('button', { name: 'Between the tides' }).click();
        await app.locator('ion-modal').getByText('All sections', { exact: true }).click();
        // The list grows by itself.
        await expect(course.getByText('Why there are tides').first()).toBeVisible();
        await expect(course.locator('.core-course-more')).toHaveCount(0);
    });
    // Names are compared by their beginning, so a label in the list may go on after the name of
    // the activity.
    await crawl.run((name) => chosen.some((activity) => name.startsWith(activity.name)), isWhole ? Infinity : 3);
    expect(crawl.faults).toEqual([]);

    // What still plays is not deleted.
    await app.reload();
    await expect(courseButton(app).first()).toBeVisible();
    const { freed, shown, own } = await app.evaluate(async (courseId) => {
        const delegate = findService<CoreCourseModulePrefetchDelegate>('getModulesDownloadedSize');
        const filepool = findService<CoreFilepoolStore>('getTotalSize');
        const siteId = findService<CoreSitesProvider>('getCurrentSiteId').getCurrentSiteId();
        const courses = findService<CoreCourseProvider>('getSectionsModules');
        const modules = courses.getSectionsModules(await courses.getSections(courseId));
        // All sizes are taken before the removal, as there would be nothing left to measure after
        // it.
        const shown = await delegate.getModulesDownloadedSize(modules, courseId);
        const files = findService<CoreFilepoolFiles>('getFilesSizeByComponent');
        const own = await files.getFilesSizeByComponent(siteId, 'CoreCourse', courseId);
        const total = await filepool.getTotalSize(siteId);
        await findService<CoreCourseStoredData>('removeOfCourse').removeOfCourse(courseId, getSiteId());

        // The difference of two totals for the site: 900,000 bytes before and 250,000 after give
        // 650,000 freed.
        return { freed: total - (await filepool.getTotalSize(siteId)), shown, own };
    }, COURSE);
    // Without a lower bound, a course of which nothing was stored would pass as well, with 0 equal
    // to 0.
    expect(shown).toBeGreaterThan(100_000);
    // The pictures of its sections go with the activities.
    expect(freed).toBe(shown + own);
});
