// What stands below dialogs, other pages and other tabs is there again when they are gone.
import type { Frame, Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { computer } from './devices.ts';
import { countAttempts, packageName, playedIn, press as pressIn, readAttempt } from './scorm-packages.ts';
import { offerServices } from './services.ts';
import {
    addSite,
    demoPassword,
    dialog,
    expect,
    followLink,
    launch,
    logInAs,
    openActivity,
    openTab,
    packagesPlay,
    screen,
    test,
    typePassword,
} from './support.ts';

/**
 * The user whose message is pushed in the tests, handed to tapPush as the sender.
 */
const MATEO = 11;
/**
 * Wide enough for a list to have a second pane beside it, which the test with the placeholder
 * depends on.
 */
const wide = { width: 1280, height: 800 };

/** Taps a message that was pushed. */
const tapPush = (app: Page, userfromid: number) =>
    app.evaluate(async (from) => {
        // This runs in the app and cannot see the constants of the test, so the sender is passed
        // in. The first stored account is taken, so a test has to be logged in, and with several
        // accounts it might not be the one intended.
        const [{ id }] = await findService<{ getSites(): Promise<{ id: string }[]> }>('getSites').getSites();
        const pushes = findService<{ notificationClicked(data: object): Promise<void> }>('notificationClicked');
        await pushes.notificationClicked({ site: id, userfromid: from, notif: 0 });
    }, userfromid);

// The same steps run on a wide and on a narrow screen. The width is part of the title because two
// tests in a file may not share one.
for (const viewport of [wide, { width: 390, height: 844 }]) {
    test(`a private message from a group that was found goes to one person (${viewport.width})`, async ({ app, site }) => {
        await app.setViewportSize(viewport);
        await logInAs(app, site);
        await openTab(app, 'Messages');
        await app.getByRole('button', { name: 'Search messages' }).click();
        const search = screen(app, 'addon-messages-search');
        await search.getByRole('searchbox').fill('e4');
        await search.getByRole('searchbox').press('Enter');
        await search.getByRole('button', { name: /^Li Wenjing/ }).click();
        // Opening a second conversation can leave the first in the document. The locator is
        // evaluated at each use, so it stands for the group 'Chess at lunch' at first and for
        // Arjun after the tap on his name.
        const talk = screen(app, 'addon-messages-discussion').filter({ visible: true }).last();
        await expect(talk.locator('ion-title')).toHaveText(/Chess at lunch/);
        await talk.getByRole('button', { name: 'Information' }).click();
        const info = app.locator('page-addon-messages-conversation-info');
        await info.getByText('Arjun').click();
        await expect(talk.locator('ion-title')).toHaveText(/Arjun/);
        await talk.getByRole('textbox').fill('Between you and me');
        // Forgets what was called so far, so that only the tap on 'Send' is counted below.
        site.control.forgetRequests();
        await talk.getByRole('button', { name: 'Send' }).click();
        await expect(talk).toContainText('Between you and me');
        // Counts each call with message_send in its name, whichever function it is. A message that
        // went to the group as well would make it two.
        await expect.poll(() => site.control.calls().filter((name) => /message_send/.test(name))).toHaveLength(1);
    });
}

test('a dialog that is being written in comes back after a login, and lets no notification open behind it', async ({
    app,
    site,
}) => {
    // Both tapPush and the code further down use findService inside the app. The reload comes
    // after offerServices, so that the app starts anew with it, and before the login, so that
    // nothing is lost.
    await offerServices(app);
    await app.reload();
    await logInAs(app, site);
    await followLink(app, `${site.url}/blog/index.php?entryid=2`, app.getByRole('button', { name: 'Comments: 2' }));
    await app.getByRole('button', { name: 'Comments: 2' }).click();
    await app.getByRole('button', { name: 'Add a comment' }).click();
    const form = app.locator('page-core-comments-add');
    await form.getByRole('textbox').fill('Half a thought');

    await tapPush(app, MATEO);
    // The notification may not simply open: the app has to ask first. After 'Cancel' the text is
    // still in the form and no conversation has opened behind it.
    await dialog(app).getByRole('button', { name: 'Cancel' }).click();
    await expect(form.getByRole('textbox')).toHaveValue('Half a thought');
    await expect(screen(app, 'addon-messages-discussion').filter({ visible: true })).toHaveCount(0);

    site.control.expireTokens('student');
    // The app only learns that its token has expired when it asks the site for something, so one
    // request is sent by hand.
    await app.evaluate(async () => {
        interface Site {
            write(name: string): Promise<unknown>;
        }
        // The service is looked up by the name of a method it has. This method is declared for the
        // lookup alone and is not called.
        const sites = findService<{ getCurrentSite(): Site; isStoredRootURL(): void }>('isStoredRootURL');
        // The request may fail because of the expired token. The error is dropped here, as it
        // would otherwise end the test before the login page is looked at.
        await sites
            .getCurrentSite()
            .write('core_webservice_get_site_info')
            .catch(() => undefined);
    });
    const login = screen(app, 'login-reconnect');
    await expect(login).toBeVisible();
    await typePassword(app);
    await expect(login).toHaveCount(0);
    await expect(form.getByRole('textbox')).toHaveValue('Half a thought');
    await form.getByRole('button', { name: 'Save comment' }).click();
    // Exactly one: the comment has to reach the page after the login, and must not be there twice.
    await expect(app.locator('core-remark', { hasText: 'Half a thought' })).toHaveCount(1);
});

test('a list with nothing open beside it is there after a login in the browser', async ({ app, context, site }) => {
    await app.setViewportSize(wide);
    // Set before the site is added, so that the login page can already offer the button for this
    // provider.
    site.control.setPublicConfig('identityproviders', [
        { name: 'School ID', url: `${site.url}/auth/oauth2/login.php?id=3`, iconurl: '' },
    ]);
    await addSite(app, site.url);
    const opened = context.waitForEvent('page');
    await app.getByRole('button', { name: 'School ID' }).click();
    const page = await opened;
    await page.getByLabel('Username').fill('student');
    await page.getByLabel('Password').fill(demoPassword);
    await page.getByRole('button', { name: 'Log in' }).click();
    await expect(screen(app, 'mainmenu')).toBeVisible();
    await openTab(app, 'Messages');
    await app.getByRole('button', { name: 'Search messages' }).click();
    const search = screen(app, 'addon-messages-search');
    const nothing = app.locator('page-core-split-view-placeholder').filter({ visible: true });
    await expect(search.getByRole('searchbox')).toBeVisible();
    // Checked before the login as well, so that the same count at the end shows that the empty
    // pane came back and was not just missing all along.
    await expect(nothing).toHaveCount(1);
    // Expires only now, with the search page already open, so that it is the search for 'e4' that
    // meets the ended session.
    site.control.expireTokens('student');
    await search.getByRole('searchbox').fill('e4');
    await search.getByRole('searchbox').press('Enter');
    await expect(dialog(app)).toContainText('Your session has ended.');
    // Whoever looks at the app before they are through with the login is asked again, until that comes after all.
    const login = Promise.withResolvers<void>();
    // Holds back each request for launch.php until login.resolve() is called below. Until then the
    // login in the browser stays half done, for as long as the test needs.
    await context.route(/launch\.php/, async (route) => {
        await login.promise;
        await route.continue();
    });
    const back = context.waitForEvent('page');
    await dialog(app).getByRole('button', { name: 'OK' }).click();
    // Starts to listen for the close while the request is still held. Once that is released, the
    // window could be gone before a later wait began.
    const closed = (await back).waitForEvent('close');
    await expect(dialog(app)).toHaveCount(0);
    await app.bringToFront();
    // Tells the app that the user is back in it, although the login in the other window has not
    // come through.
    await app.evaluate(() => window.dispatchEvent(new Event('focus')));
    // A second search fails like the first and has to bring the question up again, since the user
    // might have given up the login.
    await search.getByRole('searchbox').fill('e5');
    await search.getByRole('searchbox').press('Enter');
    await expect(dialog(app)).toContainText('Your session has ended.');
    login.resolve();
    await closed;
    // Nobody has tapped 'OK' in the second dialog. It has to go by itself once the login has come
    // through.
    await expect(dialog(app)).toHaveCount(0);
    await expect(search.getByRole('searchbox')).toBeVisible();
    await expect(nothing).toHaveCount(1);
});

test.describe('packages', () => {
    test.use(packagesPlay);

    // Players can lie on top of each other, so only one that is in sight counts. The helpers below
    // build on this and thus act on the package the user sees.
    const player = (app: Page) => screen(app, 'addon-mod-scorm-player').filter({ visible: true });
    const lesson = (app: Page) => playedIn(player(app));
    const press = (app: Page, name: string) => pressIn(lesson(app), name);
    // Covered pages may have back buttons of their own, so the last visible one is taken. Without
    // a timeout, the usual one applies.
    const leave = (app: Page, timeout?: number) =>
        app.locator('core-back-button').filter({ visible: true }).last().click({ timeout });
    /** Over all pages that a link has opened. */
    const goBackTo = async (app: Page, text: string) => {
        const pages = app.locator('.ion-page');
        do {
            // The next tap waits until a page has really gone: with 5 pages, until there are 4 or
            // fewer. Otherwise it could hit the page that is just leaving. The loop leaves at
            // least one page and ends as soon as a player is in sight.
            const count = await pages.count();
            await leave(app);
            await expect.poll(() => pages.count()).toBeLessThan(count);
        } while (!(await player(app).count()));
        await expect(lesson(app).getByText(text)).toBeVisible();
    };
    const start = async (app: Page, site: RunningDemoSite, name = packageName) => {
        // The button is called 'Start' or 'Continue', depending on whether there is an attempt
        // already, and both will do.
        await (await openActivity(app, site, name)).getByRole('button', { name: /^(Start|Continue)/ }).click();
        await expect(player(app)).toBeVisible();
    };

    // The words become the title and the number the setting: 'is always new' runs with 2, 'is new
    // after one that was completed' with 1.
    for (const [setting, forcenewattempt] of Object.entries({ 'is always new': 2, 'is new after one that was completed': 1 })) {
        test(`an attempt that ${setting} is the same after a page that covered it`, async ({ app, site }) => {
            site.control.changeModule(site.control.findModule(packageName), { settings: { forcenewattempt } });
            await logInAs(app, site);
            await start(app, site);
            // Goes through the pages and answers the question before anything covers the player,
            // so that under either setting a fresh start would now make a new attempt.
            for (const name of ['Next', 'Next', 'Next', 'Go back to the beach at once']) {
                await press(app, name);
            }
            await launch(app, site.control.findAddress('A glossary'));
            await app.getByRole('button', { name: 'Add an entry' }).waitFor();
            await goBackTo(app, 'The question');
            await leave(app);
            await expect(app.getByText('Your grade: 100%')).toBeVisible();
            // If the return from the glossary had begun a new attempt, there would be two.
            expect(await countAttempts(site, packageName)).toBe(1);
        });
    }

    test('a package goes on from what was done in it on a page above', async ({ app, site }) => {
        await logInAs(app, site);
        await start(app, site);
        await press(app, 'Next');
        // Opens the same package again above the first player, which stays below on page 2. The
        // upper one has to take up what was done there.
        await start(app, site);
        await expect(lesson(app).getByText('Page 2 of 3')).toBeVisible();
        await press(app, 'Next');
        await expect(lesson(app).getByText('Page 3 of 3')).toBeVisible();
        await leave(app);
        // The upper player has to be out of sight first, or goBackTo could take it for the one
        // below.
        await expect(player(app)).toHaveCount(0);
        await goBackTo(app, 'Page 3 of 3');
        await leave(app);
        // The package counts its pages from zero, so 'Page 3 of 3' is stored as '2'. Polling
        // allows for the time it takes to reach the site.
        await expect.poll(async () => (await readAttempt(site, packageName))[1]['cmi.core.lesson_location']).toBe('2');
        expect(await countAttempts(site, packageName)).toBe(1);
    });

    test('a package goes on where it was after another on its origin, and loses nothing when it is left from above', async ({
        app,
        site,
    }) => {
        await offerServices(app);
        await app.reload();
        await logInAs(app, site);
        // As where a school has a single second host.
        await app.evaluate(() => {
            interface Player {
                isPlayable: unknown;
                getPlace(files: object): { origin: string };
            }
            const packages = findService<Player>('isPlayable');
            // Keeps the method as it was before it is replaced below. It is bound because it is
            // called without its object there and would lose its 'this'.
            const getPlace = packages.getPlace.bind(packages);
            // The same origin for whichever package asks, so the second one is loaded where the
            // first one was.
            const origin = `${location.protocol}//p${'0'.repeat(32)}.${location.host}`;
            packages.getPlace = (files) => ({ ...getPlace(files), origin });
            // What is done in a package that began while the site seemed silent is sent when it is left, and a busy machine is slow too.
            interface Silence {
                outlasts(siteUrl: string, answer: Promise<unknown>): Promise<boolean>;
            }
            findService<Silence>('outlasts').outlasts = async (_siteUrl, answer) => {
                // Waits for the answer whether it succeeds or fails, and then says that the
                // silence did not outlast it. However slow the machine is, the site thus never
                // counts as silent here.
                await Promise.allSettled([answer]);

                return false;
            };
        });
        await start(app, site);
        await press(app, 'Next');
        await start(app, site, 'Safe on the shore, two tries');
        // Has to be page 1: the second package must not pick up the place of the first, although
        // both share an origin.
        await expect(lesson(app).getByText('Page 1 of 3')).toBeVisible();
        await goBackTo(app, 'Page 2 of 3');

        await press(app, 'Next');
        await expect.poll(async () => (await readAttempt(site, packageName))[1]['cmi.core.lesson_location']).toBe('2');
        const spent = (await readAttempt(site, packageName))[1]['cmi.core.total_time'];
        // It is told in full seconds.
        await app.waitForTimeout(1000);
        await launch(app, site.control.findAddress('A glossary'));
        await app.getByRole('button', { name: 'Add an entry' }).waitFor();
        // Leaves from the glossary without going back to the player, so what the package still has
        // to send must go out while it is covered.
        await openTab(app, 'Home');
        await openTab(app, 'Home');
        // The time differs from the one noted before only if the site was sent something after
        // that.
        await expect.poll(async () => (await readAttempt(site, packageName))[1]['cmi.core.total_time']).not.toBe(spent);
    });

    test('interactive content is as it was after a page that covered it, and silent below', async ({ app, site }) => {
        // The content sits in nested frames that come late, so the frames are searched again and
        // again until one holds the wanted part.
        const find = async (part: string): Promise<Frame> => {
            const look = async () => {
                // A frame can vanish while it is being searched. It then counts as 0 and does not
                // make the whole search fail.
                const counts = await Promise.all(
                    app.frames().map((frame) =>
                        frame
                            .locator(part)
                            .count()
                            .catch(() => 0),
                    ),
                );

                // Takes the first frame with a match: counts of 0, 0 and 2 give the third. Without
                // a match the index is -1, the result is undefined and the search goes on.
                return app.frames()[counts.findIndex(Boolean)];
            };
            await expect.poll(async () => !!(await look())).toBe(true);

            return look();
        };
        // Covers the page with the glossary, runs the check while it is covered, and goes back
        // until the title shows the given name again.
        const lookUp = async (name: string, check?: () => Promise<void>) => {
            await launch(app, site.control.findAddress('A glossary'));
            await app.getByRole('button', { name: 'Add an entry' }).waitFor();
            await check?.();
            await expect(async () => {
                // Several pages may lie above, and each round leaves one. The short timeouts let a
                // round fail quickly so that the next can go on.
                await leave(app, 2000);
                await expect(app.locator('ion-title', { hasText: name })).toBeVisible({ timeout: 2000 });
            }).toPass();
        };
        await logInAs(app, site);
        await openActivity(app, site, 'An interactive exercise');
        const exercise = await find('text=The moon');
        await exercise.getByLabel('The moon').check();
        const frame = app.locator('core-h5p-iframe iframe').filter({ visible: true });
        const size = await frame.boundingBox();
        await lookUp('An interactive exercise');
        await expect(exercise.getByLabel('The moon')).toBeChecked();
        // Compares position as well as width and height. Polling gives the frame time to settle
        // after the page has come back.
        await expect.poll(() => frame.boundingBox()).toEqual(size);

        await openActivity(app, site, 'The tide comes in');
        const film = (await find('video')).locator('video');
        await film.evaluate((video: HTMLVideoElement) => {
            // A film that reaches its end counts as paused. In a loop it has no end, so a pause
            // found later must come from the page above it.
            video.loop = true;

            return video.play();
        });
        const isPaused = () => film.evaluate((video: HTMLVideoElement) => video.paused);
        // It has to be playing first, or the pause found under the glossary would show nothing.
        expect(await isPaused()).toBe(false);
        await lookUp('The tide comes in', () => expect.poll(isPaused).toBe(true));
    });
});

test.describe('on a computer', () => {
    test.use(computer);

    test('what is written in a tab outlives a window that has no place for the tab', async ({ app, site }) => {
        await logInAs(app, site);
        await openTab(app, 'Tags');
        const field = app.getByRole('searchbox').filter({ visible: true });
        await field.fill('bir');
        await app.setViewportSize({ width: 1280, height: 380 });
        // Makes sure that the window really is too low for the tab. Without that, the rest would
        // pass without testing anything.
        await expect(app.getByRole('tab', { name: 'Tags' })).toHaveCount(0);
        await expect(field).toHaveValue('bir');
        // Goes to another tab while 'Tags' has no place, then makes room again: the field has to
        // keep its text through both.
        await openTab(app, 'Home');
        await app.setViewportSize(wide);
        await openTab(app, 'Tags');
        await expect(field).toHaveValue('bir');
    });
});

test('whoever writes a reply can look something up, and finds it as it was', async ({ app, site }) => {
    await logInAs(app, site);
    const forum = await openActivity(app, site, 'What did you find?');
    const open = () => forum.getByText('A crab without a shell').first().click();
    await open();
    const discussion = screen(app, 'addon-mod-forum-discussion').filter({ visible: true });
    // The editor is an element whose content can be edited and not a form field, so its text is
    // checked with toHaveText.
    const text = discussion.locator('[contenteditable=true]');
    const reply = () => discussion.getByRole('button', { name: 'Reply' }).first().click();
    await reply();
    await text.fill('Half a thought');
    const profile = screen(app, 'user-profile').filter({ visible: true });
    const lookUp = () => discussion.locator('.addon-mod-forum-author').first().click();
    await lookUp();
    await expect(profile).toBeVisible();
    await profile.getByRole('button', { name: 'Back' }).click();
    await expect(text).toHaveText('Half a thought');

    // Whoever goes far away from there finds it too.
    await lookUp();
    await expect(profile).toBeVisible();
    await openTab(app, 'Home');
    await expect(discussion).toHaveCount(0);
    await openActivity(app, site, 'What did you find?');
    await open();
    // After 'Back' the reply was still open. Here the discussion is opened anew, so 'Reply' has to
    // be tapped again before the kept text can show.
    await reply();
    await expect(text).toHaveText('Half a thought');
});
