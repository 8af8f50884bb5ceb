// A course with 1,000 activities, from the tap until it can be scrolled, and scrolling it: against a plain list of the toolkit.
import type { AddressInfo } from 'node:net';

import type { CDPSession, Page } from 'playwright-core';

import { startDemoSite } from '../demo-site/server.ts';
import { serveApp } from '../tools/serve.ts';
import { logIn } from './log-in.ts';
import type { Benchmark, Sample } from './measure.ts';
import { buildEmptyPage, emptyPage } from './start.ts';

const COURSE = 'A course with 1,000 activities';
/** As a phone of some years ago compares with this machine. */
const SLOWDOWN = 4;

/** How a page is opened and recognised. */
interface List {
    opener: string;
    /** The rows on the page on top. */
    rows: string;
}

const appList: List = {
    opener: `.core-course-open:text-is("${COURSE}")`,
    rows: 'page-core-course-section core-course-module',
};
const plainList: List = { opener: 'ion-button', rows: 'core-list-page ion-item' };

/** Time from the tap until rows are on the screen, and move when they are scrolled. */
async function open(page: Page, { opener, rows }: List): Promise<number> {
    const button = page.locator(opener).first();
    await button.waitFor();

    return button.evaluate(
        (element, selector) =>
            new Promise<number>((resolve) => {
                const start = performance.now();
                (element as HTMLElement).click();
                const look = async (): Promise<void> => {
                    const row = document.querySelector(selector);
                    const top = row?.getBoundingClientRect().top ?? 0;
                    const scroller = await row?.closest('ion-content')?.getScrollElement?.();
                    if (scroller && top > 0 && top < innerHeight && !row?.closest('.ion-page-invisible')) {
                        scroller.scrollTop = 50;
                        if (row!.getBoundingClientRect().top < top) {
                            requestAnimationFrame(() => resolve(performance.now() - start));

                            return;
                        }
                    }
                    requestAnimationFrame(() => void look());
                };
                requestAnimationFrame(() => void look());
            }),
        rows,
    );
}

/** Time that it takes to scroll through some 300 rows, one step a frame: each dropped frame adds its own. */
function scroll(page: Page, { rows }: List): Promise<number> {
    return page
        .locator(rows)
        .first()
        .evaluate(async (row) => {
            const scroller = await row.closest('ion-content')!.getScrollElement();
            const start = performance.now();
            for (let step = 0; step < 200; step++) {
                await new Promise(requestAnimationFrame);
                scroller.scrollTop += 100;
            }

            return performance.now() - start;
        });
}

export const benchCourse: Benchmark = async ({ page, url, runs }) => {
    buildEmptyPage();
    const demo = await startDemoSite({ port: 0, quiet: true });
    const server = await serveApp({ port: 0, folder: emptyPage });
    const plainUrl = `http://localhost:${(server.address() as AddressInfo).port}#list`;
    const plain = await page.context().newPage();

    try {
        await logIn(page, url, demo.url, 'collector');
        const sessions = new Map<Page, CDPSession>();
        for (const target of [page, plain]) {
            sessions.set(target, await target.context().newCDPSession(target));
        }
        const slowDown = (target: Page, rate: number) => sessions.get(target)!.send('Emulation.setCPUThrottlingRate', { rate });
        const opening: Sample[] = [];
        const scrolling: Sample[] = [];
        // The first rounds fill the caches on both sides.
        for (let run = -1; run < runs; run++) {
            const measure = async (target: Page, list: List, address: string) => {
                await target.bringToFront();
                await target.goto(address);
                if (address === plainUrl) {
                    await target.reload();
                }
                await target.locator(list.opener).first().waitFor();
                await slowDown(target, SLOWDOWN);
                const opened = await open(target, list);
                await slowDown(target, 1);
                // The app makes most rows while the user looks at the first ones.
                await target.waitForFunction(([rows]) => document.querySelectorAll(rows).length >= 1000, [list.rows] as const);
                await slowDown(target, SLOWDOWN);
                const scrolled = await scroll(target, list);
                await slowDown(target, 1);

                return { opened, scrolled };
            };
            const baseline = await measure(plain, plainList, plainUrl);
            const app = await measure(page, appList, url);
            if (run >= 0) {
                opening.push({ app: app.opened, baseline: baseline.opened });
                scrolling.push({ app: app.scrolled, baseline: baseline.scrolled });
            }
        }
        const list = 'a plain list of 1,000 rows';

        return [
            { name: 'Course with 1,000 activities, from the tap until it scrolls', baseline: list, limit: 2, samples: opening },
            {
                name: 'Scrolling through 20,000 pixels of it in 200 frames, once all rows are there',
                baseline: list,
                limit: 1.05,
                samples: scrolling,
            },
        ];
    } finally {
        await plain.close();
        server.close();
        server.closeAllConnections();
        await demo.close();
    }
};
