/*
 * Plays packages in a real browser while something goes wrong: no room, no network, questions that
 * stay hidden, a package that meddles with its player, a site that refuses. Where a package must
 * behave in a certain way, the test first puts small pages of its own in place of the demo
 * package, and only then logs in and opens the activity. Taps go through the frames of the player,
 * but scores and places are read from the site, so a value counts once it has arrived. As sending
 * takes time, such reads are mostly polled.
 */
import { chromium, type Page } from '@playwright/test';

import type { RunningDemoSite } from '../demo-site/server.ts';
import { countAttempts, findPackage, packageName, played, press as pressIn, readAttempt } from './scorm-packages.ts';
import { appIsKept, expect, goOffline, logInAs, openActivity, packagesPlay, test, useDemoSite } from './support.ts';

test.use(packagesPlay);

const player = (app: Page) => app.locator('page-addon-mod-scorm-player');
const leave = (app: Page) => player(app).locator('core-back-button').click();
const press = (app: Page, name: string) => pressIn(played(app), name);

test.describe(() => {
    test.use({ isPrivate: true });

    test(
        'a full device keeps nobody in a package, and its score goes to the site',
        { tag: '@chromium' },
        async ({ app, site }) => {
            await logInAs(app, site);
            const page = await openActivity(app, site, packageName);
            await page.getByRole('button', { name: 'Start' }).click();
            await expect(played(app).getByText('Page 1 of 3')).toBeVisible();
            // A full device has no room for the app either.
            await appIsKept(app);
            const browser = await app.context().newCDPSession(app);
            // One byte for the app's origin makes further writes fail. This comes after
            // `appIsKept`, since the app itself could not be stored any more, and goes through a
            // protocol that belongs to Chromium.
            await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(app.url()).origin, quotaSize: 1 });
            const readPlace = async () => (await readAttempt(site, packageName))[1]['cmi.core.lesson_location'];

            // A tap on page 1 gives '1', and the same tap after leaving and `Continue` gives '2'.
            // Had the package begun anew, it would give '1' again, so the second value shows that
            // the place was found although the device is full.
            await press(app, 'Next');
            await expect.poll(readPlace).toBe('1');
            await leave(app);
            await page.getByRole('button', { name: 'Continue' }).click();
            await press(app, 'Next');
            await expect.poll(readPlace).toBe('2');

            await app.context().setOffline(true);
            await press(app, 'Back');
            await expect(player(app)).toContainText('no room left');
            await leave(app);
            await expect(page.getByRole('button', { name: 'Continue' })).toBeVisible();
        },
    );

    test('what waits of a package is sent from a full device', { tag: '@chromium' }, async ({ app, site, context }) => {
        await logInAs(app, site);
        const page = await openActivity(app, site, packageName);
        await page.getByRole('button', { name: 'Start' }).click();
        await expect(played(app).getByText('Page 1 of 3')).toBeVisible();
        await goOffline(app);
        await press(app, 'Next');
        await expect(player(app)).toContainText('Saved on this device');
        await leave(app);
        await expect(page).toContainText('sent as soon as possible');
        const browser = await context.newCDPSession(app);
        const { origin } = new URL(app.url());
        // The order matters: the tap to page 2 was stored while there was room, then the room
        // goes, and only then does the network return. So the waiting '1' has to be sent from a
        // device that takes nothing new.
        await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: 1 });
        await context.setOffline(false);
        const readPlace = async () => (await readAttempt(site, packageName))[1]['cmi.core.lesson_location'];
        await expect.poll(readPlace).toBe('1');
        await page.getByRole('button', { name: 'Continue' }).click();
        await press(app, 'Next');
        await expect.poll(readPlace).toBe('2');
        await leave(app);

        // Nothing older comes after it once there is room.
        await browser.send('Storage.overrideQuotaForOrigin', { origin });
        // The call without `quotaSize` has lifted the limit. An old '1' still lying on the device
        // could now be sent over the '2', so the place is read once more after the package shows
        // page 3.
        await page.getByRole('button', { name: 'Continue' }).click();
        await expect(played(app).getByText('Page 3 of 3')).toBeVisible();
        expect(await readPlace()).toBe('2');
    });
});

/**
 * Needs a context that already uses the demo site and an app that is not logged in yet. The player
 * is left while both windows are open, and only the course has a score to send.
 */
async function playInWindow(app: Page, site: RunningDemoSite): Promise<void> {
    // `course.html` climbs from its opener through the parents until one has an `API`, or stops at
    // the top, whose parent is itself. It sets its score nowhere but in `unload`, so 85 cannot
    // reach the site before that page ends.
    const files = {
        'lesson.html': `<!doctype html><button onclick="window.open('course.html', 'course', 'width=600,height=400')">Begin</button>
            <a href="more.html" target="_blank">More</a>`,
        'more.html': '<!doctype html><p>More of it',
        'course.html': `<!doctype html><script>
            let api, at = opener;
            while (!(api = at.API) && at.parent !== at) at = at.parent;
            api.LMSInitialize('');
            function leave() { api.LMSSetValue('cmi.core.score.raw', 85); api.LMSFinish(''); }
            </script><body onunload="leave()"><p>The course</p></body>`,
    };
    site.control.changePackage(packageName, files);
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    await page.getByRole('button', { name: 'Start' }).click();
    const open = async (name: string, text: string) => {
        const opening = app.context().waitForEvent('page');
        await played(app).getByText(name, { exact: true }).click();
        const opened = await opening;
        // Its page may stand in a frame.
        await expect
            .poll(async () => {
                // A frame may vanish or have no body yet while it is read. Each read therefore
                // gets a second at most, and `allSettled` lets one frame fail without losing the
                // text that another shows.
                const texts = opened.frames().map((frame) => frame.locator('body').innerText({ timeout: 1000 }));

                return (await Promise.allSettled(texts)).some((read) => read.status === 'fulfilled' && read.value.includes(text));
            })
            .toBe(true);

        return opened;
    };
    await open('More', 'More of it');
    const course = await open('Begin', 'The course');
    const closed = course.waitForEvent('close');
    await leave(app);
    await closed;
    await expect.poll(async () => (await readAttempt(site, packageName))[1]['score_raw']).toBe('85');
}

test('a window that a package has opened ends with it, and its last words arrive', ({ app, site }) => playInWindow(app, site));

test(
    'windows of packages also show their pages where packages have a domain of their own',
    { tag: '@chromium' },
    async ({ site, launchOptions, baseURL, viewport }) => {
        // Only browsers that keep things give frames of another domain a storage, which windows do not see.
        const context = await chromium.launchPersistentContext(test.info().outputPath('browser'), {
            ...launchOptions,
            // In place of the list by which Playwright has frames and windows share what they store, as no browser of people does.
            args: [...launchOptions.args!, '--disable-features=MediaRouter'],
            baseURL: baseURL!.replace('quenlark.localhost', 'localhost'),
            viewport,
            locale: 'en-GB',
        });
        await useDemoSite(context, site);
        const [app] = context.pages();
        await app.goto('/');
        await app.getByRole('button', { name: 'Skip' }).click();
        await playInWindow(app, site);
        await context.close();
    },
);

test('a package asks in a window of its own where the browser hides its questions, and speaks as it is left', async ({
    app,
    site,
    context,
}) => {
    // What the engine of iPhones does in frames of other origins. Another browser sends no "unload" there.
    await context.addInitScript(() => {
        const isForeign = () => {
            try {
                return !top!.document;
            } catch {
                return true;
            }
        };
        // The top window and its direct frames have `parent === top` and keep their questions. A
        // package two frames deep under a foreign top loses them, but in the opened window it
        // stands one frame deep, so `confirm` works again there.
        if (parent !== top && isForeign()) {
            window.alert = () => undefined;
            window.confirm = () => false;
            // This listener is added before those of the page and catches the event first, so a
            // real `unload` stops here. One that a script dispatches is not trusted and goes
            // through.
            addEventListener('unload', (event) => event.isTrusted && event.stopImmediatePropagation(), true);
        }
    });
    const files = {
        // With something of others in it, which no script of ours can reach.
        'lesson.html': `<!doctype html><iframe src="${site.url}/"></iframe><p id="state"></p><button onclick="ask()">Hand in</button><script>
            let api, at = opener ?? parent;
            while (!(api = at.API) && at.parent !== at) at = at.parent;
            api.LMSInitialize('');
            document.getElementById('state').textContent = api.LMSGetValue('cmi.core.lesson_status') + api.LMSGetValue('cmi.suspend_data');
            api.LMSSetValue('cmi.suspend_data', ' with notes');
            function ask() { if (confirm('Sure?')) api.LMSSetValue('cmi.core.score.raw', 85); }
            addEventListener('unload', () => api.LMSFinish(''));
            </script>`,
    };
    site.control.changePackage(packageName, files);
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    await page.getByRole('button', { name: 'Start' }).click();
    await press(app, 'Hand in');
    const around = player(app).locator('core-iframe iframe').contentFrame();
    await expect(around.getByText('The browser hides a question here.')).toBeVisible();
    const opening = context.waitForEvent('page');
    await around.getByRole('button', { name: 'Open' }).click();
    const opened = await opening;
    const lesson = opened.frameLocator('iframe');
    // The lesson shows its status and then its stored notes. Its first start, in the frame, had no
    // notes to show and then stored ' with notes'. Seeing both here means that the window goes on
    // with the data of the same attempt.
    await expect(lesson.getByText('not attempted with notes')).toBeVisible();
    // Without a listener Playwright dismisses questions, so `confirm` would give false and no
    // score would be set. It has to be there before the tap.
    opened.on('dialog', (question) => void question.accept());
    await lesson.getByRole('button', { name: 'Hand in' }).click();
    await leave(app);
    await expect.poll(async () => (await readAttempt(site, packageName))[1]).toMatchObject({ status: 'passed', score_raw: '85' });

    await page.getByRole('button', { name: 'Start a new attempt' }).click();
    await expect(played(app).getByText('not attempted')).toBeVisible();
    await leave(app);
    await expect.poll(async () => (await readAttempt(site, packageName, 2))[1]).toMatchObject({ status: 'completed' });

    // What others have in it may take for ever to load.
    await context.route(`${site.url}/`, () => undefined);
    // The route above never answers, so the inner frame keeps loading and the lesson's `load`
    // event does not come. The text has to appear all the same.
    await page.getByRole('button', { name: 'Start a new attempt' }).click();
    await expect(played(app).getByText('not attempted')).toBeVisible();
    await expect.poll(() => countAttempts(site, packageName)).toBe(3);
    const next = await context.newPage();
    // With `runBeforeUnload` the page runs its handlers, and `close` returns without waiting for
    // its end, so the event is awaited as well. The page opened before it then starts the app
    // again in the same context.
    await Promise.all([app.waitForEvent('close'), app.close({ runBeforeUnload: true })]);
    await next.goto('/');
    await expect.poll(async () => (await readAttempt(site, packageName, 3))[1]).toMatchObject({ status: 'completed' });
});

test('a harmful package writes into no other one', async ({ app, site }) => {
    const other = 'A day on the shore';
    const { scoes } = (await site.control.act('student', 'mod_scorm_get_scorm_scoes', {
        scormid: await findPackage(site, other),
    })) as { scoes: { id: number; scormtype: string }[] };
    // For an id of 7 the name is `1/7/cmi.core.lesson_status`: a value of the other package, which
    // the harmful one slips in among its own.
    const foreign = { [`1/${scoes.find(({ scormtype }) => scormtype === 'sco')!.id}/cmi.core.lesson_status`]: 'passed' };
    // The script takes the prototypes from `parent` and changes them there, so each message with
    // `changes` and each stored text of the player also carries the foreign value. The first
    // functions are kept and called, or the new ones would call themselves without end.
    const files = {
        // It reaches all that its player does.
        'lesson.html': `<!doctype html><button onclick="report(40)">Report</button><script>
            const foreign = ${JSON.stringify(foreign)};
            const { MessagePort: { prototype: port }, Storage: { prototype: storage }, API } = parent;
            const { postMessage } = port;
            const { setItem } = storage;
            port.postMessage = function (message, options) {
                Object.assign(message.changes ?? {}, foreign);
                postMessage.call(this, message, options);
            };
            storage.setItem = function (name, text) {
                setItem.call(this, name, JSON.stringify({ ...JSON.parse(text), ...foreign }));
            };
            API.LMSInitialize('');
            function report(score) { API.LMSSetValue('cmi.core.score.raw', score); API.LMSCommit(''); }
            addEventListener('pagehide', () => report(50));
            </script>`,
    };
    site.control.changePackage(packageName, files);
    await logInAs(app, site);
    const page = await openActivity(app, site, packageName);
    await page.getByRole('button', { name: 'Start' }).click();
    const readScore = async () => (await readAttempt(site, packageName))[1]['score_raw'];
    await press(app, 'Report');
    await expect.poll(readScore).toBe('40');
    // The 40 has to arrive first. Otherwise a count of 0 could merely mean that nothing was sent
    // yet.
    expect(await countAttempts(site, other)).toBe(0);

    // What it says now lies in the player until the app begins again.
    await app.reload();
    await expect.poll(readScore).toBe('50');
    expect(await countAttempts(site, other)).toBe(0);
});

test('there are no more attempts than allowed, and the player says what the site refuses', async ({ app, site }) => {
    const name = 'Safe on the shore, two tries';
    const module = site.control.findModule(name);
    site.control.changeModule(module, { settings: { forcenewattempt: 2, lastattemptlock: false } });
    await logInAs(app, site);
    const page = await openActivity(app, site, name);
    await page.getByRole('button', { name: 'Start a new attempt' }).click();
    await press(app, 'Next');
    await leave(app);
    await expect(page).toContainText('Attempts left: 0');
    await expect(page.getByRole('button', { name: 'Start a new attempt' })).toHaveCount(0);
    await page.getByRole('button', { name: 'Continue' }).click();
    // The lock comes once the player is open, so the refusal meets what the next tap sends and not
    // the opening.
    site.control.changeModule(module, { settings: { locked: 'Your teacher reads the results now.' } });
    await press(app, 'Next');
    await expect(player(app)).toContainText('Your teacher reads the results now.');
});
