// From opening the address until the first screen can be used, against an empty page of the toolkit built the same way.
import { spawnSync } from 'node:child_process';
import { existsSync, statSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import type { Page } from 'playwright-core';

import { serveApp } from '../tools/serve.ts';
import type { Benchmark, Sample } from './measure.ts';

const root = join(import.meta.dirname, '..');
/** Where the plain pages of the toolkit lie once they are built. */
export const emptyPage = join(root, 'dist', 'bench-empty');

export function buildEmptyPage(): void {
    const built = join(emptyPage, 'index.html');
    const sources = ['bench/empty/main.ts', 'bench/empty/list.ts', 'package-lock.json', 'angular.json'].map(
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
async function open(page: Page, url: string, selector: string): Promise<number> {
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

export const benchStart: Benchmark = async ({ page, url, runs }) => {
    buildEmptyPage();
    const server = await serveApp({ port: 0, folder: emptyPage });
    const emptyUrl = `http://localhost:${(server.address() as AddressInfo).port}`;
    const firstScreen = 'page-core-login-site:not(.ion-page-invisible)';

    try {
        const samples: Sample[] = [];
        // The first rounds fill the browser's caches on both sides.
        for (let run = -2; run < runs; run++) {
            const baseline = await open(page, emptyUrl, 'ion-title.hydrated, ion-title');
            const app = await open(page, url, firstScreen);
            if (run >= 0) {
                samples.push({ app, baseline });
            }
        }

        return [{ name: 'Start until the first screen', baseline: 'an empty page of the toolkit', limit: 2, samples }];
    } finally {
        server.close();
        server.closeAllConnections();
    }
};
