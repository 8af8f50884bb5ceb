// What people set for the app and for their account, and what they free on the device.
import {
    courseButton,
    dialog,
    expect,
    expectNames,
    goOffline,
    logInAs,
    openActivity,
    openTab,
    screen,
    test,
    useWifi,
} from './support.ts';

/**
 * Runs inside the page through `app.evaluate`, so it can use nothing from this module. A computed
 * font size comes in pixels whatever unit was set, hence the comparison with '24px'.
 */
const scale = () => getComputedStyle(document.documentElement).fontSize;

test('settings count at once and after a restart, also without a network', async ({ app, site, context }) => {
    await useWifi(context);
    await app.reload();
    await logInAs(app, site);
    await openTab(app, 'More');
    await app.getByText('App settings', { exact: true }).click();
    const menu = screen(app, 'app-settings');
    await menu.getByText('General', { exact: true }).click();
    const general = screen(app, 'settings-general');

    // The language has to come last of the three: these labels are sought in English, and once
    // German is chosen only names like 'Hauptmenü' are found.
    await general.getByRole('radio', { name: 'Dark' }).check();
    await general.getByRole('radio', { name: '24' }).check();
    await general.getByLabel('Language').selectOption({ label: 'Deutsch' });
    await expect(app.locator('html')).toHaveAttribute('lang', 'de');
    await expect(app.locator('html')).toHaveClass(/ion-palette-dark/);
    // `evaluate` reads the size once, so the poll repeats it until the choice has taken effect.
    // The two checks above repeat by themselves.
    await expect.poll(() => app.evaluate(scale)).toBe('24px');
    await expectNames(app);

    // What was put together in English before is not left so.
    const tabs = app.getByRole('tablist', { name: 'Hauptmenü' }).getByRole('tab');
    await tabs.first().click();
    await expect(app.getByRole('button', { name: 'Sortieren, Nach Name' })).toBeVisible();
    // The last tab still shows the general settings as they were left, so the way back starts from
    // there.
    await tabs.last().click();
    await general.getByRole('button', { name: 'Zurück' }).click();

    await menu.getByText('Synchronisierung', { exact: true }).click();
    const synchronization = screen(app, 'settings-synchronization');
    await synchronization.getByText('Nur im WLAN synchronisieren').click();
    // Empties the record right before the click. Otherwise an earlier request for the site info
    // could satisfy the poll below, and the button would not be tested.
    site.control.forgetRequests();
    await synchronization.getByRole('button', { name: 'Jetzt synchronisieren' }).click();
    await expect.poll(() => site.control.calls()).toContain('core_webservice_get_site_info');
    await expect(synchronization.getByRole('button', { name: 'Jetzt synchronisieren' })).toBeVisible();

    // The network goes before the reload, so that the app has to start with the settings it keeps
    // on the device.
    await goOffline(app);
    await app.reload();
    await expect(app.locator('html')).toHaveClass(/ion-palette-dark/);
    await expect.poll(() => app.evaluate(scale)).toBe('24px');
    // Automated browsers start in English, whatever was chosen.
    await openTab(app, 'More');
    await app.getByText('App settings', { exact: true }).click();
    // `menu` and `synchronization` are locators, which search anew at each use. That is why they
    // still work after the reload and in the other language.
    await menu.getByText('Synchronisation', { exact: true }).click();
    // Names no switch, which works only while this screen has exactly one: a second would make the
    // locator ambiguous and the check fail.
    await expect(synchronization.getByRole('switch')).toBeChecked();
    await synchronization.getByRole('button', { name: 'Synchronise now' }).click();
    await expect(dialog(app)).toContainText('You are offline.');
});

test('a downloaded course shows what it takes, and is freed in parts and as a whole', async ({ app, site }) => {
    // Triples the time limit of the test, as the download further down takes long.
    test.slow();
    await logInAs(app, site);
    // Who knows the way has asked for the download before the contents are there.
    site.control.slow(3000, 'core_course_get_contents');
    await courseButton(app).click();
    const course = screen(app, 'course-section');
    await course.getByRole('button', { name: 'Options' }).click();
    await app.locator('ion-popover').getByText('Download the course', { exact: true }).click();
    // Ends the delay before the download is confirmed, so that it serves only the moment when the
    // course is open without its contents.
    site.control.behave();
    await dialog(app).getByRole('button', { name: 'OK' }).click();

    await openTab(app, 'More');
    await app.getByText('Downloaded courses', { exact: true }).click();
    const courses = screen(app, 'addon-storagemanager-courses-storage');
    const trash = courses.getByRole('button', { name: 'Delete the downloaded course' });
    // The download goes on while this list is open, so the wait may last five minutes. From here
    // on there is no network, so whatever the later steps need must be stored by now.
    await expect(trash).toBeVisible({ timeout: 300_000 });
    // On a full device there may be no network either.
    await goOffline(app);
    // Leaving and coming back makes the list appear once more while offline, instead of judging
    // what was drawn with a network.
    await courses.getByRole('button', { name: 'Back' }).click();
    await screen(app, 'mainmenu-more').getByText('Downloaded courses', { exact: true }).click();
    await expect(trash).toBeVisible();
    await courses.getByRole('button', { name: 'Life on the shore' }).click();

    const storage = screen(app, 'addon-storagemanager-course-storage');
    const announcements = storage.getByRole('button', { name: 'Delete what is stored of Announcements' });
    await announcements.click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(announcements).toBeHidden();
    // The button in the list of courses has the same name. Searching within `storage` keeps the
    // two apart.
    await storage.getByRole('button', { name: 'Delete the downloaded course' }).click();
    await dialog(app).getByRole('button', { name: 'Delete' }).click();
    await expect(storage.getByText('Nothing of this course is stored on this device.')).toBeVisible();
    await storage.getByRole('button', { name: 'Back' }).click();
    await expect(courses.getByText('No course is downloaded.')).toBeVisible();
});

test('what is deleted leaves its room to other things, and the app goes on', async ({ app, site }) => {
    const name = 'Why there are tides';
    // The filler sits in an HTML comment, so it takes room without being drawn. Each 'x' is one
    // byte, so the page alone brings 6,000,000 bytes. It is set before the login, so that the app
    // gets this version.
    site.control.changeModule(site.control.findModule(name), { content: `<p>Tides</p><!--${'x'.repeat(6_000_000)}-->` });
    const getSize = () =>
        app.evaluate(async () => {
            // Adds up the files in the folder of the databases. `getDirectoryHandle` rejects if a
            // folder does not exist, so this is called only after the app has stored something.
            const root = await navigator.storage.getDirectory();
            const folder = await (await root.getDirectoryHandle('.quenlark-databases')).getDirectoryHandle('.opaque');
            let size = 0;
            for await (const file of folder.values()) {
                size += (await (file as FileSystemFileHandle).getFile()).size;
            }

            return size;
        });
    await logInAs(app, site);
    await expect(await openActivity(app, site, name)).toContainText('Tides');
    await expect.poll(getSize).toBeGreaterThan(6_000_000);

    await openTab(app, 'More');
    await app.getByText('App settings', { exact: true }).click();
    await screen(app, 'app-settings').getByText('Space used', { exact: true }).click();
    await screen(app, 'settings-space-usage').getByRole('button', { name: 'Delete downloaded data' }).click();
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // Deleting rows does not by itself make a database file smaller. Falling from above 6,000,000
    // bytes to below 4,000,000 therefore shows that the room was given back, not just marked as
    // free.
    await expect.poll(getSize, { timeout: 30_000 }).toBeLessThan(4_000_000);
    // Starts the app from the shrunken files: the account must have outlived the deletion.
    await app.reload();
    await expect(courseButton(app)).toBeVisible();
});

test('the style sheet of a site shows on its login and on the screens of its account alone', async ({ app, site }) => {
    // The value of a custom property may keep the space after its colon, as in ': teal', so it is
    // trimmed before it is compared.
    const color = () => getComputedStyle(document.documentElement).getPropertyValue('--ion-color-primary').trim();
    const expectColor = (expected: string) => expect.poll(() => app.evaluate(color)).toBe(expected);
    // Read before the login, while no style sheet of the site is set: this is the colour that has
    // to return at the end.
    const before = await app.evaluate(color);
    site.control.setStyleSheet(':root { --ion-color-primary: teal }');

    await logInAs(app, site);
    await expectColor('teal');
    await app.reload();
    await expectColor('teal');
    await openTab(app, 'More');
    await app.getByText('Change site', { exact: true }).click();
    await expect(screen(app, 'login-sites')).toBeVisible();
    await expectColor(before);
});
