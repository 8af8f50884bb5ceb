import type { Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { expect, logInAs, test, useHere } from './support.ts';

/** What the app offers to programs that drive it. */
declare const appProvider: { forceOffline: boolean };
declare const courseProvider: {
    markCompletedManually(module: number, completed: number, course: number): Promise<unknown>;
    getActivitiesCompletionStatus(course: number): Promise<Record<number, { tracking: number; offline?: boolean }>>;
};

const course = 2;
const mark = 'core_completion_update_activity_completion_status_manually';
/** How often the data go to another tab; 50 times take a minute. */
const rounds = Number(process.env['E2E_TAKEOVERS'] ?? 8);

const readStatuses = (tab: Page) => tab.evaluate((id) => courseProvider.getActivitiesCompletionStatus(id), course);

test('however often three tabs take the data from each other, work done offline reaches the site once', async ({
    app,
    site,
    context,
}) => {
    test.setTimeout(600_000 + rounds * 30_000);
    await offerServices(context);
    await app.reload();
    await logInAs(app, site);
    const activities = Object.entries(await readStatuses(app)).flatMap(([id, { tracking }]) => (tracking === 1 ? [+id] : []));
    const tabs = [app, await context.newPage(), await context.newPage()];
    for (const tab of tabs.slice(1)) {
        await tab.goto('/');
        await expect(useHere(tab)).toBeVisible();
    }
    site.control.slow(50, mark);
    site.control.forgetRequests();

    const states = new Map<number, number>();
    let marks = 0;
    for (let round = 0, current = 0; round < rounds; round++) {
        const marked = activities.toSorted(() => Math.random() - 0.5).slice(0, 3);
        marked.forEach((module) => states.set(module, 1 - (states.get(module) ?? 0)));
        marks += marked.length;
        await tabs[current].evaluate(
            async ({ marked, course }) => {
                appProvider.forceOffline = true;
                await Promise.all(marked.map(([module, state]) => courseProvider.markCompletedManually(module, state, course)));
                appProvider.forceOffline = false;
                void sendWaiting();
            },
            { marked: marked.map((module) => [module, states.get(module)!] as const), course },
        );
        // In the middle of storing, sending and noting what was sent.
        await new Promise((resolve) => setTimeout(resolve, Math.random() * 150));

        // Now and then both others want the data, and one gets them.
        const others = [(current + 1) % 3, (current + 2) % 3].toSorted(() => Math.random() - 0.5);
        await Promise.all(others.slice(0, 1 + (round % 3 === 2 ? 1 : 0)).map((tab) => useHere(tabs[tab]).click()));
        current = await synchronise(tabs);
    }

    for (const [module, state] of states) {
        expect(site.control.completion('student', module), `activity ${module}`).toBe(state);
    }
    const sent = site.control.calls().filter((name) => name === mark);
    expect(sent.length).toBe(marks);
});

/**
 * Sends what waits from the tab that has the data, and tells which one that is. Where two wanted them, the first may have to hand them
 * on at once; what it was asked to do then waits until it has them again.
 */
async function synchronise(tabs: Page[]): Promise<number> {
    for (;;) {
        await expect.poll(async () => (await findCurrent(tabs)).length).toBe(1);
        const [current] = await findCurrent(tabs);
        const tab = tabs[current];
        const isDone =
            tab &&
            (await Promise.race([
                tab.evaluate(() => sendWaiting()).then(() => true),
                // Ends with the test where nobody takes over.
                useHere(tab)
                    .waitFor()
                    .then(
                        () => false,
                        () => false,
                    ),
            ]));
        if (isDone) {
            return current;
        }
    }
}

/** The tabs that show the app, and not the notice that it is open elsewhere. */
async function findCurrent(tabs: Page[]): Promise<number[]> {
    const shown = await Promise.all(tabs.map((tab) => tab.locator('.core-store-notice[open]').count()));

    return shown.flatMap((count, index) => (count ? [] : [index]));
}

test('a tab that is still starting hands over the data that its page has taken already', async ({ app, site, context }) => {
    await logInAs(app, site);
    const slow = await context.newPage();
    await slow.addInitScript(() => {
        let early: Window['quenlarkDatabases'];
        const started = new Promise((resolve) => Object.assign(window, { startApp: resolve }));
        Object.defineProperty(window, 'quenlarkDatabases', {
            get: () => early,
            set: ({ worker, data }: NonNullable<typeof early>) =>
                (early = { worker, data: data.then((letGo) => started.then(() => letGo)) }),
        });
    });
    await app.close();
    // The page takes the data only if nobody has them, and a closed tab may hold them for a moment.
    await slow.goto('/assets/img/icon.svg');
    await expect.poll(() => slow.evaluate(async () => (await navigator.locks.query()).held?.length)).toBe(0);
    await slow.goto('/');
    const other = await context.newPage();
    await other.goto('/');

    await useHere(other).click();
    await slow.evaluate(() => (window as unknown as { startApp(): void }).startApp());

    await expect(other.locator('.core-course-open').first()).toBeVisible();
    await expect(useHere(slow)).toBeVisible();
});

test('a tab that hangs gives the data away, and gets them back once it reacts again', async ({ app, site, context }) => {
    const isOver = Promise.withResolvers<void>();
    const hangs = Promise.withResolvers<void>();
    await context.route('**/hang', async (route) => {
        hangs.resolve();
        await isOver.promise;
        await route.fulfill({ body: '' });
    });
    await logInAs(app, site);
    await app.evaluate(() =>
        setTimeout(() => {
            const request = new XMLHttpRequest();
            request.open('GET', '/hang', false);
            request.send();
        }),
    );
    await hangs.promise;

    const other = await context.newPage();
    await other.goto('/');
    await useHere(other).click();
    await expect(other.locator('.core-course-open').first()).toBeVisible();

    isOver.resolve();
    await useHere(app).click();
    await expect(app.locator('.core-course-open').first()).toBeVisible();
    await expect(useHere(other)).toBeVisible();
});

test('a tab that sleeps together with its worker keeps nobody waiting for ever, and gives the data away when it is closed', async ({
    app,
    site,
    context,
}) => {
    await logInAs(app, site);
    // Neither the page nor its worker hears anything.
    const other = await context.newPage();
    await other.addInitScript(() => {
        const { postMessage } = BroadcastChannel.prototype;
        BroadcastChannel.prototype.postMessage = function (message: { type?: string }) {
            if (message.type !== 'claim') {
                postMessage.call(this, message);
            }
        };
    });
    await other.goto('/');
    await useHere(other).click();
    await expect(useHere(other)).toBeHidden();
    await expect(useHere(other)).toBeVisible({ timeout: 30_000 });
    await expect(other.getByText('Close other windows of this browser')).toBeVisible();

    await app.close();
    await expect(other.locator('.core-course-open').first()).toBeVisible();
});
