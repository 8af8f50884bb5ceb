/*
 * Follows the download of whole courses through the app's menus and compares what the app shows
 * with the requests that the site has counted. The tests cover a download cut by a restart and
 * then read offline, one with a lost file and a lesson that wants a password, and one that is
 * deleted halfway. Slowness and failures are switched on before a download starts and lifted
 * later, so the order of these calls decides what a test proves. Where a progress bar has to
 * vanish, it is first awaited as visible, since a bar that has not appeared yet counts as hidden
 * too.
 */
import { courseButton, dialog, expect, goOffline, logInAs, openTab, screen, test } from './support.ts';

test('a long course is downloaded, over a restart, and read without a network', async ({ app, site }) => {
    test.slow();
    const course = screen(app, 'course-section');
    const question = app.locator('ion-alert');
    const progress = course.getByRole('progressbar', { name: 'Downloading' });
    const openCourse = async () => {
        await app.getByText('A course with 60 activities').first().click();
        await expect(course.getByText('Activity 60', { exact: true }).last()).toBeVisible();
    };
    const choose = async (entry: string) => {
        await course.getByRole('button', { name: 'Options' }).click();
        await app.locator('ion-popover').getByText(entry, { exact: true }).click();
    };
    // The log is not emptied during this test, so the count runs on over the restart. With 300
    // files in the course, the limit below 310 leaves room for nine repeated requests at the most.
    const countFiles = () =>
        site.control.requests().filter(({ method, path }) => method === 'GET' && path.includes('/mod_page/')).length;

    await logInAs(app, site, 'collector');
    await openCourse();

    await choose('Download the course');
    await expect(question).toContainText(/You are about to download \d+(\.\d+)? KB/);
    await question.getByRole('button', { name: 'Cancel' }).click();
    await expect(question).toBeHidden();
    await expect(progress).toBeHidden();
    // Working out the size for the question must not fetch the files themselves, and neither must
    // a refusal.
    expect(countFiles()).toBe(0);

    // Without the delay the download could be over before the reload, and nothing would be left to
    // resume.
    site.control.slow(20, '*');
    await choose('Download the course');
    await question.getByRole('button', { name: 'OK' }).click();
    // Progress alone could come from other work, so the test also waits for a file request before
    // it cuts the download off.
    await expect.poll(async () => Number(await progress.getAttribute('aria-valuenow'))).toBeGreaterThan(0.05);
    await expect.poll(countFiles).toBeGreaterThan(0);

    await app.reload();
    await openCourse();
    await choose('Download the course');
    await question.getByRole('button', { name: 'OK' }).click();
    site.control.slow(0, '*');
    await expect(progress).toBeVisible();
    await expect(progress).toBeHidden({ timeout: 300_000 });
    // 126 texts and 174 pictures, and hardly any of them twice.
    expect(countFiles()).toBeLessThan(310);

    await goOffline(app);
    await app.reload();
    await openCourse();
    await course.getByRole('button', { name: /^Activity 7( Page)?$/ }).click();
    const page = screen(app, 'course-module-index');
    await expect(page.getByText('This is activity 7.')).toBeVisible();
    const picture = page.getByRole('img', { name: 'Picture 7' });
    // An image that failed to load has a naturalWidth of 0, while its alt text would still satisfy
    // the check for the role and name.
    await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
});

test('a course comes without an exercise that the site has lost, and tells what wants a password before', async ({
    app,
    site,
}) => {
    test.slow();
    await logInAs(app, site);
    // The file goes missing after the login and before the size is worked out, so both the
    // measuring and the download meet the gap.
    site.control.loseFile('What pulls the water?', 'package/0/exercise.h5p');
    const card = app.locator('core-courses-course-card', { hasText: 'Life on the shore' }).first();
    await card.getByRole('button', { name: /^Options/ }).click();
    await app.locator('ion-popover').getByText('Download the course', { exact: true }).click();
    // Also while it is measured.
    await expect(card.getByLabel('Loading')).toBeVisible();
    await expect(dialog(app)).toContainText('at least');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    const notice = app.locator('ion-toast', { hasText: 'type the password, and download the course again' });
    await expect(notice).toContainText('The pilot’s lesson', { timeout: 300_000 });
});

test('a course that is deleted while it comes stays away, over a restart, until somebody asks for it anew', async ({
    app,
    site,
}) => {
    test.slow();
    const countFilms = () => site.control.requests().filter(({ path }) => path.includes('film.mp4')).length;
    site.control.addFile('Field sheets', 'mod_folder/content/0/film.mp4');
    // The film is made to fail but its request is still counted, so the download can be caught and
    // deleted while it is stuck there.
    site.control.fail('silence', 'film.mp4');
    await logInAs(app, site);
    const course = screen(app, 'course-section');
    const download = async () => {
        await courseButton(app).click();
        await course.getByRole('button', { name: 'Options' }).click();
        await app.locator('ion-popover').getByText('Download the course', { exact: true }).click();
        await dialog(app).getByRole('button', { name: 'OK' }).click();
    };
    const progress = course.getByRole('progressbar', { name: 'Downloading' });
    await download();
    await expect.poll(countFilms).toBe(1);

    await openTab(app, 'More');
    await app.getByText('Downloaded courses', { exact: true }).click();
    const courses = screen(app, 'addon-storagemanager-courses-storage');
    await courses.getByRole('button', { name: 'Life on the shore' }).click();
    const storage = screen(app, 'addon-storagemanager-course-storage');
    await storage.getByRole('button', { name: 'Delete the downloaded course' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(storage.getByText('Nothing of this course is stored on this device.')).toBeVisible();

    // The failure is lifted and the log emptied before the reload. A film request counted after
    // that would mean that the app took up the deleted download again.
    site.control.behave();
    site.control.forgetRequests();
    await app.reload();
    await courseButton(app).click();
    // The course has to be on screen before the absence of a bar and of requests says anything.
    await expect(course.getByText('Field sheets').first()).toBeVisible();
    await expect(progress).toBeHidden();
    expect(countFilms()).toBe(0);
    await course.getByRole('button', { name: 'Back' }).click();
    await download();
    await expect(progress).toBeVisible();
    await expect(progress).toBeHidden({ timeout: 300_000 });
    // The download asked for anew fetches the film, and does so once.
    expect(countFilms()).toBe(1);
});
