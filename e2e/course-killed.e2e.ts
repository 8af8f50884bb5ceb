/*
 * Kills the app in the middle of sending, round after round, and checks at the end that no offline
 * work is lost. Each round stores marks and page views as if offline, starts to send them, crashes
 * the tab at a chosen moment and opens the app anew in the same context, whose storage carries
 * over what was not sent. The test keeps its own record of the last state per activity and of when
 * each page was viewed, and compares it with the site after a final send.
 */
import type { Page } from '@playwright/test';

import { offerServices } from './services.ts';
import { expect, logInAs, test } from './support.ts';

interface Section {
    modules: { modname: string; instance: number; uservisible: boolean }[];
}

type Statuses = Record<number, { tracking: number; offline?: boolean }>;

/** What the app offers to programs that drive it. */
declare const appProvider: { forceOffline: boolean };
/**
 * These live in the app's page, so they can be used only in functions handed to evaluate.
 */
declare const courseProvider: {
    getSections(course: number): Promise<Section[]>;
    markCompletedManually(module: number, completed: number, course: number): Promise<unknown>;
    getActivitiesCompletionStatus(course: number): Promise<Statuses>;
};
declare const courseLogHelper: {
    log(ws: string, params: object, component: string, id: number): Promise<void>;
    getAllLogs(): Promise<unknown[]>;
};

const course = 2;
const mark = 'core_completion_update_activity_completion_status_manually';
const view = 'mod_page_view_page';
/** How often the app is killed; 50 times take two minutes. */
const rounds = Number(process.env['E2E_KILLS'] ?? 8);

const isSending = ({ functions }: { functions: string[] }) => functions.includes(mark) || functions.includes(view);
/**
 * The promise is handed back, so evaluate waits until the sending is over.
 */
const send = (app: Page) => app.evaluate(() => sendWaiting());

// Killing a tab takes the worker with it, and programs that drive a browser then wait for that one forever.
test.use({ serviceWorkers: 'block' });

test(
    'however often the app is killed while it sends what was done offline, nothing is lost',
    { tag: '@chromium' },
    async ({ app, site, context }) => {
        test.setTimeout(600_000 + rounds * 30_000);
        await offerServices(context);
        await app.reload();
        await logInAs(app, site);
        const readStatuses = (tab: Page) => tab.evaluate((id) => courseProvider.getActivitiesCompletionStatus(id), course);
        const activities = Object.entries(await readStatuses(app)).flatMap(([id, { tracking }]) => (tracking === 1 ? [+id] : []));
        const pages = (await app.evaluate((id) => courseProvider.getSections(id), course))
            .flatMap(({ modules }) => modules)
            .flatMap(({ modname, instance, uservisible }) => (modname === 'page' && uservisible ? [instance] : []));
        site.control.slow(30, mark);
        site.control.slow(30, view);

        const marks = new Map<number, number>();
        /** Per page, how many requests the site had got before it was viewed last. */
        const views = new Map<number, number>();
        // toSorted leaves the list as it was, and no entry is picked twice in a round.
        const pick = (list: number[], count: number) => list.toSorted(() => Math.random() - 0.5).slice(0, count);

        let tab = app;
        for (let round = 0; round < rounds; round++) {
            const marked = pick(activities, 3).map((module) => [module, Number(Math.random() < 0.5)] as const);
            const viewed = pick(pages, 3);
            marked.forEach(([module, state]) => marks.set(module, state));
            // A request from before this moment cannot have brought this view.
            viewed.forEach((page) => views.set(page, site.control.requests().length));
            const before = site.control.requests().length;

            await tab.evaluate(
                async ({ marked, viewed, course, view }) => {
                    appProvider.forceOffline = true;
                    await Promise.all([
                        ...marked.map(([module, state]) => courseProvider.markCompletedManually(module, state, course)),
                        ...viewed.map((pageid) => courseLogHelper.log(view, { pageid }, 'page', pageid)),
                    ]);
                    appProvider.forceOffline = false;
                    // Not awaited, so evaluate returns while the sending still goes on and the tab
                    // can be killed in the middle.
                    void sendWaiting();
                },
                { marked, viewed, course, view },
            );
            // At any moment, while the site works on something, or once it has answered something.
            const sent = () => site.control.requests().slice(before).filter(isSending);
            // Rounds 0, 3 and 6 stop at a random moment within 300 ms, rounds 1, 4 and 7 once a
            // request has reached the site, and rounds 2 and 5 once one has a status, so has been
            // answered.
            if (round % 3 === 0) {
                await new Promise((resolve) => setTimeout(resolve, Math.random() * 300));
            } else {
                await expect.poll(() => sent().some(({ status }) => round % 3 === 1 || status), { intervals: [1] }).toBe(true);
            }
            // The crash makes goto reject, which is what is wanted here.
            await tab.goto('chrome://crash').catch(() => undefined);

            const next = await context.newPage();
            await next.goto('/');
            await expect(next.locator('page-core-mainmenu')).toBeVisible();
            await tab.close();
            tab = next;
        }

        await send(tab);
        const statuses = await readStatuses(tab);
        for (const [module, state] of marks) {
            expect(site.control.completion('student', module), `activity ${module}`).toBe(state);
            expect(statuses[module].offline).toBeUndefined();
        }
        expect(await tab.evaluate(() => courseLogHelper.getAllLogs())).toEqual([]);
        const requests = site.control.requests();
        for (const [page, from] of views) {
            const seen = JSON.stringify(requests.slice(from).map(({ params }) => params));
            // Matches the id as a number or as a string, and the word boundary keeps 123 from
            // passing for page 12. A view sent twice passes too; a lost one does not.
            expect(seen, `page ${page}`).toMatch(new RegExp(`"pageid":"?${page}\\b`));
        }
    },
);
