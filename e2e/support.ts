// What the flows share: a demo site of their own, the open app, and a quick way in.
import {
    test as base,
    expect,
    type BrowserContext,
    type CDPSession,
    type Download,
    type Fixtures,
    type Locator,
    type Page,
    type PlaywrightTestArgs,
    type PlaywrightTestOptions,
    type PlaywrightWorkerArgs,
} from '@playwright/test';

import { demoPassword, type demoAccounts } from '../demo-site/accounts.ts';
import { readHabits } from '../demo-site/habits.ts';
import { type DemoSiteOptions, type RunningDemoSite, startDemoSite } from '../demo-site/server.ts';
import { steerFirefox } from './firefox.ts';
import { watchSecrets } from './secrets.ts';

export { demoPassword, expect };

export type DemoAccount = keyof typeof demoAccounts;

/** What stands beside work that the site does not have yet: it waits, or is on its way. */
export const UNSENT = /still on this device|Not sent yet|Waits to be sent|\bSending\b/;

declare const reportViolation: (text: string) => void;
declare const reportRawName: (text: string) => void;

interface FlowFixtures {
    /** What the site does as others do: see the demo site's README. The environment says it for all flows. */
    habits: string | undefined;
    /** Where the site is, if it is not to be on a domain of its own. */
    siteOptions: Pick<DemoSiteOptions, 'host' | 'publicUrl'>;
    /** A demo site for this test alone, which the names "student" and "teacher" lead to. */
    site: RunningDemoSite;
    /** The app as it is after the first start and its welcome: it asks for the address of a site. */
    app: Page;
    /**
     * Whether it all happens in a private window. On a full device each write fails there, while files on the disk have some room ahead
     * that nobody can take from them.
     */
    isPrivate: boolean;
}

/**
 * A browser of its own for each flow, with its storage on the disk, as people have it. In the private windows that programs usually get,
 * each write of a database goes through the browser's main process: a login costs the machine up to twice as much there.
 */
const ownDevice: Fixtures<object, object, PlaywrightTestArgs & PlaywrightTestOptions & FlowFixtures, PlaywrightWorkerArgs> = {
    context: async ({ playwright, isPrivate }, use) => {
        const { chromium } = playwright;
        // Without the name of a folder, it takes one that goes with it.
        const context = await (isPrivate ? (await chromium.launch()).newContext() : chromium.launchPersistentContext(''));
        await use(context);
        await context.close();
        await context.browser()?.close();
    },
    page: async ({ context }, use) => use(context.pages()[0] ?? (await context.newPage())),
};

/**
 * Fails too when a password or token shows up where it must not, or when the page wants what its policy forbids, whatever the flow is
 * about.
 */
export const test = base.extend<FlowFixtures>({
    ...(process.env['E2E_BROWSER'] ? {} : ownDevice),
    habits: [undefined, { option: true }],
    isPrivate: [false, { option: true }],
    siteOptions: [{}, { option: true }],
    site: async ({ context, baseURL, browserName, habits, siteOptions }, use) => {
        if (browserName === 'firefox') {
            await steerFirefox(context);
        }
        const site = await startDemoSite({
            ...siteOptions,
            port: 0,
            quiet: true,
            habits: habits === undefined ? undefined : readHabits(habits),
        });
        await useDemoSite(context, site);
        if (browserName === 'chromium') {
            stayOffline(context);
        }
        await keepAppOnDemand(context);
        await readQuickly(context);
        const findLeaks = await watchSecrets(context, site);
        const violations = await watchPolicy(context);
        const rawNames = await watchNames(context, baseURL!);
        await use(site);
        expect(findLeaks()).toEqual([]);
        expect(violations).toEqual([]);
        expect([...rawNames]).toEqual([]);
        // An answer that a flow still fetches to change it would fail it when its site goes.
        await context.unrouteAll({ behavior: 'ignoreErrors' });
        await site.close();
    },
    app: async ({ page, site: _site }, use) => {
        await page.goto('/');
        await page.getByRole('button', { name: 'Skip' }).click();
        // It goes once that is stored. A flow that loads the app anew before would get it again.
        await expect(page.locator('page-core-login-site-onboarding')).toHaveCount(0);
        await expect(page.getByLabel('Site address')).toBeVisible();
        await use(page);
    },
});

/**
 * `test.use(packagesPlay)` in flows that show stored pages. In private windows, which flows run in too, pages in frames have a storage
 * only if they are of the same site as the app. "localhost" and "NAME.localhost" are two.
 */
export const packagesPlay = {
    baseURL: async ({ baseURL }: { baseURL?: string }, use: (baseURL: string) => Promise<void>) =>
        use(baseURL!.replace('//localhost', '//quenlark.localhost')),
};

/**
 * Flows tap in what has just opened sooner than anybody can read it, and maybe where the tap before fell. That the app would take for a
 * double tap. Whoever has typed something since has seen what is there: so that is what it is told, unless the flow does tap twice.
 */
async function readQuickly(context: BrowserContext): Promise<void> {
    await context.addInitScript(() => {
        const tellApart = ({ detail }: MouseEvent) => detail === 1 && document.dispatchEvent(new Event('input'));
        window.addEventListener('click', tellApart, true);
    });
}

/** Notes which scripts the policy of the app's page kept from running. */
async function watchPolicy(context: BrowserContext): Promise<string[]> {
    const violations: string[] = [];
    await context.exposeFunction('reportViolation', (text: string) => violations.push(text));
    await context.addInitScript(() => {
        if (window === window.top) {
            document.addEventListener('securitypolicyviolation', ({ effectiveDirective, blockedURI, sourceFile, sample }) => {
                if (/^(script|worker)/.test(effectiveDirective)) {
                    reportViolation(`${effectiveDirective}: ${blockedURI} ${sample} in ${sourceFile}`);
                }
            });
        }
    });

    return violations;
}

/** Notes what people would read, or hear, as a site writes it: with entities, or the marks of its languages. */
async function watchNames(context: BrowserContext, appUrl: string): Promise<Set<string>> {
    const found = new Set<string>();
    await context.exposeFunction('reportRawName', (text: string) => found.add(text));
    await context.addInitScript((app) => {
        // Windows of the site and its tools show what they are given.
        if (window !== window.top || location.origin !== app) {
            return;
        }
        const isRaw = (text: string | null) => !!text && /&#\d+;|class="multilang"/.test(text);
        const attributes = ['title', 'aria-label', 'alt', 'placeholder', 'label'];
        const look = (node: Node): void => {
            if (node instanceof Element) {
                for (const name of attributes) {
                    if (isRaw(node.getAttribute(name))) {
                        reportRawName(`${name} of ${node.outerHTML.slice(0, 200)}`);
                    }
                }
                node.childNodes.forEach(look);
            } else if (isRaw(node.nodeValue) && !node.parentElement?.closest('textarea, script, style')) {
                reportRawName(`${node.nodeValue} in ${node.parentElement?.closest('[class], [id]')?.outerHTML.slice(0, 200)}`);
            }
        };
        new MutationObserver((changes) =>
            changes.forEach(({ target, addedNodes }) => (addedNodes.length ? addedNodes.forEach(look) : look(target))),
        ).observe(document, {
            subtree: true,
            childList: true,
            characterData: true,
            attributes: true,
            attributeFilter: attributes,
        });
    }, new URL(appUrl).origin);

    return found;
}

/** Gives the worker that keeps the databases no files. */
export async function refuseFiles(app: Page, error: string): Promise<void> {
    const refuse = `StorageManager.prototype.getDirectory = async () => { throw new DOMException('Refused', '${error}'); };`;
    await app.route(/worker-[\w-]+\.js$/, async (route) => {
        const response = await route.fetch();
        await route.fulfill({ response, body: refuse + (await response.text()) });
    });
}

/** Has the app of a browser context take this site for its demo site. */
export async function useDemoSite(context: BrowserContext, site: RunningDemoSite): Promise<void> {
    await context.addInitScript((url) => {
        // Frames may have no storage.
        if (window === window.top && location.protocol.startsWith('http')) {
            localStorage.setItem('quenlark-demo-site', url);
        }
    }, site.url);
}

/** A page that is on screen; those below it on the stack stay in the document. */
export const screen = (app: Page, name: string) =>
    app.locator(`page-${name.startsWith('addon-') ? '' : 'core-'}${name}:not(.ion-page-hidden)`);

/** The way into a course from the dashboard. The timeline there, which may come first, names courses too, but leads into none. */
export const courseButton = (app: Page | Locator, name = 'Life on the shore') => app.getByRole('button', { name, exact: true });

/** The dialog on screen; the one before it may still be fading. */
export const dialog = (app: Page) => app.locator('ion-alert').last();

/** What a tab of the browser offers while another one has the data. */
export const useHere = (tab: Page) => tab.getByRole('button', { name: 'Use Quenlark here' });

/** Adds the demo site to the app and logs in, from the first screen of an app without accounts. Ends in the main menu. */
export async function logInAs(app: Page, site: RunningDemoSite, username: DemoAccount = 'student'): Promise<void> {
    await addSite(app, site.url);
    await fillIn(app, username);
    await expect(screen(app, 'mainmenu')).toBeVisible();
}

/**
 * Follows a link that holds the token of an account, as anybody can write one. The app asks first, with more words where it has accounts, but
 * none on that site.
 *
 * @param redirect What it opens there.
 */
export async function launchWithToken(
    app: Page,
    site: RunningDemoSite,
    username: DemoAccount = 'student',
    redirect = '',
): Promise<void> {
    const answer = await fetch(`${site.url}/login/token.php`, {
        method: 'POST',
        body: new URLSearchParams({ username, password: demoPassword, service: 'brelvo_mobile_app' }),
    });
    const { token } = (await answer.json()) as { token: string };
    const params = new URLSearchParams({ token, redirect, time: String(Date.now()) });
    await app.evaluate((url) => window.handleOpenURL!(url), `quenlarkapp://${site.url}?${params}`);
}

/** Types the address of a site and goes on to its login. */
export async function addSite(app: Page, address: string): Promise<void> {
    await typeInto(app.getByLabel('Site address'), address);
    await app.getByRole('button', { name: 'Connect', exact: true }).click();
}

/** Types name and password, and logs in. */
export async function fillIn(app: Page, username: string, password = demoPassword): Promise<void> {
    await typeInto(app.getByLabel('Username', { exact: true }), username);
    await typePassword(app, password);
}

/** As long as a dialog or a loading sign is on its way out nothing else keeps the focus, and what is typed goes nowhere. */
export async function typeInto(field: Locator, text: string): Promise<void> {
    await expect(async () => {
        await field.fill(text);
        await expect(field).toHaveValue(text, { timeout: 1000 });
    }).toPass();
}

/** Pastes where the focus is, as if another program had filled the clipboard. */
export const paste = (app: Page, html: string): Promise<void> =>
    app.evaluate((content) => {
        const clipboardData = new DataTransfer();
        clipboardData.setData('text/html', content);
        const event = new ClipboardEvent('paste', { bubbles: true, cancelable: true });
        // What programs hand to such an event, Firefox leaves out.
        Object.defineProperty(event, 'clipboardData', { value: clipboardData });
        document.activeElement!.dispatchEvent(event);
    }, html);

/** Types the password alone, where the app knows the user already, and logs in. */
export async function typePassword(app: Page, password = demoPassword): Promise<void> {
    await app.getByLabel('Password', { exact: true }).fill(password);
    await app.getByRole('button', { name: 'Log in', exact: true }).click();
}

/** Hands a link of the site to the app, as the system does. */
export const launch = (app: Page, address: string): Promise<void> =>
    app.evaluate((url) => window.handleOpenURL!(url), `quenlarkapp://link=${address}`);

let followed = 0;

/** Follows a link of the site, as one in a mail, and waits for what it leads to. */
export async function followLink(app: Page, address: string, target: Locator): Promise<void> {
    // After a reload, the app has to start first.
    await app.waitForFunction(() => 'handleOpenURL' in window);
    // Systems hand on one tap more than once, so the app takes the same link for one within three seconds.
    const link = address.includes('#') ? address : `${address}#again${followed++}`;
    await launch(app, link);
    // From within a tab, the app asks first.
    const leave = dialog(app).getByRole('button', { name: 'OK', exact: true });
    await expect(target.or(leave)).toBeVisible();
    if (await leave.isVisible()) {
        await leave.click();
    }
    await expect(target).toBeVisible();
}

/** Adds a file to a form: a text that says its name, or what is given. */
export async function addFile(
    form: Locator,
    name: string,
    { mimeType = 'text/plain', buffer = Buffer.from(name) } = {},
): Promise<void> {
    await form.getByRole('button', { name: 'Add file' }).first().click();
    const choosing = form.page().waitForEvent('filechooser');
    // The sheet before it may still be fading.
    await form.page().locator('ion-action-sheet').last().getByRole('button', { name: 'Choose a file' }).click();
    await (await choosing).setFiles({ name, mimeType, buffer });
    await expect(form.getByText(name, { exact: true })).toBeVisible();
}

/** For a frame of another origin that has just come, Chromium drops what is pressed: nobody should be lured into it. */
export async function pressUntil(button: Locator, text: string): Promise<void> {
    await expect(async () => {
        await button.click();
        await expect(button).toHaveText(text, { timeout: 1000 });
    }).toPass();
}

/** Opens an activity by its name, and gives its page once there is something to see. */
export async function openActivity(app: Page, site: RunningDemoSite, name: string): Promise<Locator> {
    const page = screen(app, 'course-module-index').filter({ has: app.locator('ion-title', { hasText: name }) });
    const content = page.locator('core-course-activity > core-loading > .core-loading-content');
    await followLink(app, site.control.findAddress(name), content);

    return page;
}

/**
 * From the next start on, the device says that its data are free, as phones do that tell what connection they have. Otherwise it may be
 * on mobile data: there the app keeps no picture that the browser has not shown.
 */
export const useWifi = (context: BrowserContext): Promise<unknown> =>
    context.addInitScript(() =>
        Object.defineProperty(navigator, 'connection', { value: Object.assign(new EventTarget(), { type: 'wifi' }) }),
    );

/** Leaves the browser no more room than is in use, as on a phone that is full of photos. */
export async function fillDevice(app: Page): Promise<void> {
    const browser = await app.context().newCDPSession(app);
    const { usage } = await app.evaluate(() => navigator.storage.estimate());
    await browser.send('Storage.overrideQuotaForOrigin', { origin: new URL(app.url()).origin, quotaSize: usage! });
}

/** Finds texts in whatever the app keeps in files, its databases too. Gives how these files begin. */
export const findStored = (app: Page, texts: string[]): Promise<string[]> =>
    app.evaluate(async (texts) => {
        const found: string[] = [];
        // A file can only be read to its end if the app writes nothing into it meanwhile.
        const read = (file: FileSystemFileHandle): Promise<string> =>
            file
                .getFile()
                .then((content) => content.text())
                .catch((error: Error) => (error.name === 'NotReadableError' ? read(file) : Promise.reject(error)));
        const search = async (folder: FileSystemDirectoryHandle): Promise<void> => {
            for await (const entry of folder.values()) {
                if (entry.kind === 'directory') {
                    await search(entry);
                } else {
                    const content = await read(entry);
                    found.push(...texts.filter((text) => content.includes(text)).map(() => content.slice(0, 30).split('\0')[0]));
                }
            }
        };
        await search(await navigator.storage.getDirectory());

        return found;
    }, texts);

/** Leaves the account, for the list of accounts. */
export async function leaveAccount(app: Page): Promise<void> {
    await openTab(app, 'More');
    await app.getByText('Change site', { exact: true }).click();
    await expect(screen(app, 'login-sites')).toBeVisible();
}

/**
 * Does the one, and the other before the site answers this call of it; ends with that answer. It is the site that says when the call
 * has come: not all browsers tell what they send.
 */
export async function beforeAnswer(
    { control }: RunningDemoSite,
    call: string,
    begin: () => Promise<unknown>,
    interrupt: () => Promise<unknown>,
): Promise<void> {
    const earlier = new Set(control.requests());
    const find = () => control.requests().find((request) => request.functions.includes(call) && !earlier.has(request));
    control.slow(2500, call);
    await begin();
    await expect.poll(find, { intervals: [50] }).toBeTruthy();
    const asked = find()!;
    await interrupt();
    await expect.poll(() => asked.status).toBeGreaterThan(0);
    control.slow(0, call);
}

/** Opens an entry of the main menu: a tab or, where a phone has no place for it, a row of the last tab. */
export async function openTab(app: Page, name: string): Promise<void> {
    const menu = app.getByRole('tablist', { name: 'Main menu' });
    const tab = menu.getByRole('tab', { name });
    await expect(menu.getByRole('tab', { name: 'Home' })).toBeVisible();
    const row = screen(app, 'mainmenu-more').getByRole('button', { name });
    // Entries that come late, as those of plug-ins, may stand in the one place first and then in the other. A click that is given up too
    // early may have opened the page all the same, and the next one would ask to leave it.
    await expect(async () => {
        if (!(await tab.count())) {
            await menu.getByRole('tab', { name: 'More' }).click();
            // From within it, the app asks first.
            const leave = dialog(app).getByRole('button', { name: 'OK', exact: true });
            await expect(tab.or(row).or(leave).first()).toBeVisible({ timeout: 60_000 });
            if (await leave.isVisible()) {
                await leave.click();
            }
        }
        await tab.or(row).first().click({ timeout: 60_000 });
    }).toPass();
}

/** Waits for a document in a window of its own, and closes that. Some browsers show documents there, others download them. */
export async function documentArrives(context: BrowserContext, name: string): Promise<void> {
    let download: Download | undefined;
    context.once('download', (started) => (download = started));
    const opened = await context.waitForEvent('page');
    // The window opens with the tap, and is filled when the file is there.
    await expect.poll(() => download?.suggestedFilename() ?? decodeURIComponent(opened.url().split('/').at(-1)!)).toBe(name);
    expect(await download?.failure()).toBeFalsy();
    await opened.close();
}

/**
 * To fetch the whole app for later takes the machine some seconds. So the service worker does that when a flow wants it
 * (`appIsKept`), and not some seconds after each start.
 */
async function keepAppOnDemand(context: BrowserContext): Promise<void> {
    await context.addInitScript(() => {
        if (window === window.top && 'ServiceWorker' in window) {
            const { postMessage } = ServiceWorker.prototype;
            ServiceWorker.prototype.postMessage = function (message: { type?: string }, options) {
                if (message.type !== 'keep' || localStorage.getItem('keeps-app')) {
                    postMessage.call(this, message, options as StructuredSerializeOptions);
                } else {
                    // Otherwise the app would ask again and again.
                    navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data: { type: 'kept' } }));
                }
            };
        }
    });
}

/** Until the worker has all that the app needs without a network. */
export async function appIsKept(page: Page): Promise<void> {
    await page.evaluate(async () => {
        localStorage.setItem('keeps-app', 'true');
        const { active } = await navigator.serviceWorker.ready;
        const isLanguage = (name: string) => name.startsWith('assets/lang/');
        const loaded = performance.getEntriesByType('resource').map(({ name }) => name.slice(document.baseURI.length));
        active?.postMessage({ type: 'keep', inUse: loaded.filter(isLanguage) });
    });
    const isKept = async () => (await (await caches.open('app')).keys()).some(({ url }) => url.includes('?whole='));
    await expect.poll(() => page.evaluate(isKept), { timeout: 120_000 }).toBe(true);
}

/** Some releases of Chromium take each page for online that is loaded without a line, although they fail its requests. */
function stayOffline(context: BrowserContext): void {
    const setOffline = context.setOffline.bind(context);
    const conditions = { offline: true, latency: 0, downloadThroughput: -1, uploadThroughput: -1 };
    const told: CDPSession[] = [];
    let isOffline = false;
    const tell = async (page: Page) => {
        const session = await context.newCDPSession(page);
        told.push(session);
        await session.send('Network.emulateNetworkConditions', conditions);
    };
    const follow = (page: Page) =>
        page.on('framenavigated', (frame) => isOffline && !frame.parentFrame() && tell(page).catch(() => undefined));
    context.pages().forEach(follow);
    context.on('page', follow);
    context.setOffline = async (value) => {
        if (value !== isOffline) {
            isOffline = value;
            await Promise.allSettled(told.splice(0).map((session) => session.detach()));
            await setOffline(value);
        }
    };
}

/** Cuts the network off. Before all of the app is kept, parts of it would be missing from then on. */
export async function goOffline(page: Page): Promise<void> {
    await appIsKept(page);
    await page.context().setOffline(true);
}

/** Every control on screen has a name for those who cannot see it. */
export async function expectNames(app: Page): Promise<void> {
    const unnamed = () =>
        app.evaluate(() => {
            const controls = document.querySelectorAll<HTMLElement>(
                'ion-button, ion-fab-button, ion-item[button], input, select, a[href], button',
            );

            return [...controls]
                .filter((control) => control.getClientRects().length && !control.closest('[aria-hidden="true"]'))
                .filter((control) => {
                    const labels = [...((control as HTMLInputElement).labels ?? [])].map((label) => label.innerText).join('');

                    // The toolkit's buttons hand their name on to the real one inside.
                    const inner = control.shadowRoot?.querySelector('button')?.ariaLabel;

                    return !(control.ariaLabel || inner || control.innerText || labels).trim();
                })
                .map((control) => control.outerHTML);
        });
    await expect.poll(unnamed).toEqual([]);
}
