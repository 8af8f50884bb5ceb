// Long lists of the app, from the tap until they can be scrolled, and scrolling them: against plain lists of the toolkit.
import type { AddressInfo } from 'node:net';

import type { CDPSession, Page } from 'playwright-core';

import type { DemoAccount } from '../demo-site/accounts.ts';
import { type RunningDemoSite, startDemoSite } from '../demo-site/server.ts';
import { serveApp } from '../tools/serve.ts';
import { logIn } from './log-in.ts';
import type { BenchContext, Sample } from './measure.ts';
import { buildEmptyPage, emptyPage } from './start.ts';

/** As a phone of some years ago compares with this machine. */
const SLOWDOWN = 4;

/** Each round takes half a minute, most of it for the plain list, and differs little from the others. */
const MOST_ROUNDS = 5;

/** How a page is opened and recognised. */
export interface LongList {
    opener: string;
    /** The rows on the page on top. */
    rows: string;
    /** How many there are in the end; 1,000 if nothing is said. */
    length?: number;
    /** Whether it opens at the last row, and gets those before it while it is scrolled. */
    beginsAtEnd?: boolean;
}

export interface ListComparison {
    account: DemoAccount;
    list: LongList;
    /** What the plain list holds: see `bench/empty`. */
    plain: 'list' | 'posts';
    /** Fills the site. */
    prepare?(site: RunningDemoSite): Promise<void>;
    /** Goes from the app's first page to that with the opener. */
    approach?(page: Page, site: RunningDemoSite): Promise<void>;
}

const plainList: LongList = { opener: 'ion-button', rows: 'core-list-page ion-item' };

/** Time from the tap until rows are on the screen, and move when they are scrolled. */
async function open(page: Page, { opener, rows, beginsAtEnd = false }: LongList): Promise<number> {
    const button = page.locator(opener).first();
    await button.waitFor();

    return button.evaluate(
        (element, [selector, isAtEnd]) =>
            new Promise<number>((resolve) => {
                const start = performance.now();
                (element as HTMLElement).click();
                const look = async (): Promise<void> => {
                    const row = [...document.querySelectorAll(selector)].at(isAtEnd ? -1 : 0);
                    const top = row?.getBoundingClientRect().top ?? 0;
                    const scroller = await row?.closest('ion-content')?.getScrollElement?.();
                    if (scroller && top > 0 && top < innerHeight && !row?.closest('.ion-page-invisible')) {
                        scroller.scrollTop += isAtEnd ? -50 : 50;
                        if (row!.getBoundingClientRect().top !== top) {
                            requestAnimationFrame(() => resolve(performance.now() - start));

                            return;
                        }
                    }
                    requestAnimationFrame(() => void look());
                };
                requestAnimationFrame(() => void look());
            }),
        [rows, beginsAtEnd] as const,
    );
}

/** Time that it takes to scroll through some 300 rows, one step a frame: each dropped frame adds its own. */
function scroll(page: Page, { rows, beginsAtEnd = false }: LongList): Promise<number> {
    return page
        .locator(rows)
        .first()
        .evaluate(
            async (row, step) => {
                const scroller = await row.closest('ion-content')!.getScrollElement();
                const start = performance.now();
                for (let count = 0; count < 200; count++) {
                    await new Promise(requestAnimationFrame);
                    scroller.scrollTop += step;
                }

                return performance.now() - start;
            },
            beginsAtEnd ? -100 : 100,
        );
}

export async function compareLists(
    { page, url, runs }: BenchContext,
    { account, list, plain: content, prepare, approach }: ListComparison,
): Promise<{ opening: Sample[]; scrolling: Sample[] }> {
    buildEmptyPage();
    const demo = await startDemoSite({ port: 0, quiet: true });
    const server = await serveApp({ port: 0, folder: emptyPage });
    const plainUrl = `http://localhost:${(server.address() as AddressInfo).port}#${content}`;
    const plain = await page.context().newPage();

    try {
        await prepare?.(demo);
        await logIn(page, url, demo.url, account);
        const sessions = new Map<Page, CDPSession>();
        for (const target of [page, plain]) {
            sessions.set(target, await target.context().newCDPSession(target));
        }
        const slowDown = (target: Page, rate: number) => sessions.get(target)!.send('Emulation.setCPUThrottlingRate', { rate });
        const measure = async (target: Page, shown: LongList) => {
            await target.bringToFront();
            await target.goto(target === plain ? plainUrl : url);
            if (target === plain) {
                await target.reload();
            } else {
                await approach?.(target, demo);
            }
            await target.locator(shown.opener).first().waitFor();
            await slowDown(target, SLOWDOWN);
            const opened = await open(target, shown);
            await slowDown(target, 1);
            // The app makes most rows while the user looks at the first ones.
            await target.waitForFunction(
                ([rows, length]) => document.querySelectorAll(rows).length >= length,
                [shown.rows, shown.length ?? 1000] as const,
                // On a busy machine there are few idle moments.
                { timeout: 180_000 },
            );
            await slowDown(target, SLOWDOWN);
            const scrolled = await scroll(target, shown);
            await slowDown(target, 1);

            return { opened, scrolled };
        };
        const opening: Sample[] = [];
        const scrolling: Sample[] = [];
        // The first rounds fill the caches on both sides.
        for (let run = -1; run < Math.min(runs, MOST_ROUNDS); run++) {
            const baseline = await measure(plain, plainList);
            const app = await measure(page, list);
            if (run >= 0) {
                opening.push({ app: app.opened, baseline: baseline.opened });
                scrolling.push({ app: app.scrolled, baseline: baseline.scrolled });
            }
        }

        return { opening, scrolling };
    } finally {
        await plain.close();
        server.close();
        server.closeAllConnections();
        await demo.close();
    }
}
