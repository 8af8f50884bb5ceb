// From opening the address until the first screen can be used, with an account and without, against an empty page of the toolkit.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import type { Page } from 'playwright-core';

import { startDemoSite } from '../demo-site/server.ts';
import { serveApp } from '../tools/serve.ts';
import { logIn } from './log-in.ts';
import type { Benchmark, Sample } from './measure.ts';

const root = join(import.meta.dirname, '..');
/** Where the plain pages of the toolkit lie once they are built. */
export const emptyPage = join(root, 'dist', 'bench-empty');

export function buildEmptyPage(): void {
    const built = join(emptyPage, 'index.html');
    const sources = ['bench/empty/main.ts', 'bench/empty/list.ts', 'bench/post-text.ts', 'package-lock.json', 'angular.json'].map(
        (file) => statSync(join(root, file)).mtimeMs,
    );
    if (!existsSync(built) || Math.max(...sources) > statSync(built).mtimeMs) {
        const { status, stdout } = spawnSync('ng', ['build', 'bench-empty', '--progress=false'], { cwd: root, encoding: 'utf8' });
        if (status !== 0) {
            throw new Error(`The empty page could not be built.\n${stdout}`);
        }
    }
}

/** Time until an element that the selector names has been painted. */
export async function open(page: Page, url: string, selector: string): Promise<number> {
    await page.goto(url, { waitUntil: 'commit' });

    return page.evaluate(
        (shown) =>
            new Promise<number>((resolve) => {
                const look = (): void => {
                    if (document.querySelector(shown)?.getClientRects().length) {
                        requestAnimationFrame(() => resolve(performance.now()));
                    } else {
                        requestAnimationFrame(look);
                    }
                };
                look();
            }),
        selector,
    );
}

/** How long somebody who has an account uses the app at least, in milliseconds. Meanwhile it keeps what the next start needs. */
const SHORTEST_VISIT = 10_000;

/** Opens the empty page and the app in turns. */
async function compare(page: Page, emptyUrl: string, url: string, selector: string, runs: number, visit = 0): Promise<Sample[]> {
    const samples: Sample[] = [];
    // The first rounds fill the browser's caches on both sides.
    for (let run = -2; run < runs; run++) {
        const baseline = await open(page, emptyUrl, 'ion-title.hydrated, ion-title');
        const app = await open(page, url, selector);
        await page.waitForTimeout(visit);
        if (run >= 0) {
            samples.push({ app, baseline });
        }
    }

    return samples;
}

export const benchStart: Benchmark = async ({ page, url, runs }) => {
    buildEmptyPage();
    const demo = await startDemoSite({ port: 0, quiet: true });
    const server = await serveApp({ port: 0, folder: emptyPage });
    const emptyUrl = `http://localhost:${(server.address() as AddressInfo).port}`;
    const baseline = 'an empty page of the toolkit';

    try {
        const firstScreen = 'page-core-login-site:not(.ion-page-invisible)';
        const newUser = await compare(page, emptyUrl, url, firstScreen, runs);
        await logIn(page, url, demo.url, 'student');
        const returning = await compare(page, emptyUrl, url, '.core-course-open', runs, SHORTEST_VISIT);

        return [
            { name: 'Start until the first screen', baseline, limit: 2, samples: newUser },
            { name: 'Start with an account until its courses are there', baseline, samples: returning },
        ];
    } finally {
        server.close();
        server.closeAllConnections();
        await demo.close();
    }
};
