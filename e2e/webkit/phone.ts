// Opens the built app in the engine of iPhones, and steers it with real taps: only they count as the user's.
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, globSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { startDemoSite } from '../../demo-site/server.ts';
import { appFolder } from '../../tools/build.ts';
import { serveApp } from '../../tools/serve.ts';

/**
 * - `new`: Safari since 26.
 * - `old`: before that, pages could not write files.
 * - `private`: a private window, which keeps nothing.
 */
export type PhoneKind = 'new' | 'old' | 'private';

interface Order {
    do: string;
    window?: number;
    [more: string]: unknown;
}

const packages = [
    'gir1.2-webkit2-4.1',
    'gstreamer1.0-libav',
    'gstreamer1.0-plugins-good',
    'python3-gi',
    'python3-gi-cairo',
    'xdotool',
    'xvfb',
];
const tappable =
    'a, button, ion-button, ion-item, ion-card, ion-tab-button, input, textarea, [contenteditable], [role=button], [role=tab], h2, h3, span, label, p';

export const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

const digest = (content: string | Buffer) => createHash('sha256').update(content).digest('base64');

/** Debian's engine offers to write files in workers, and then refuses it. `file-storage.js` stands in for that. */
function prepareApp(kind: PhoneKind): string {
    const folder = mkdtempSync(join(tmpdir(), 'quenlark-phone-'));
    cpSync(appFolder, folder, { recursive: true });
    const worker = join(folder, 'sw.js');
    const standIn = readFileSync(new URL('file-storage.js', import.meta.url), 'utf8');
    for (const name of kind === 'private' ? [] : globSync('worker-*.js', { cwd: folder })) {
        const file = join(folder, name);
        const before = readFileSync(file);
        const after = standIn + before.toString();
        writeFileSync(file, after);
        // The service worker keeps only what has the digest that it knows.
        writeFileSync(worker, readFileSync(worker, 'utf8').replace(digest(before), digest(after)));
        [file, worker].forEach((name) => ['br', 'gz'].forEach((ending) => rmSync(`${name}.${ending}`, { force: true })));
    }

    return folder;
}

/** @param port the first of three that are free. */
export async function startPhone(kind: PhoneKind, port: number) {
    if (process.getuid?.() === 0 && spawnSync('dpkg', ['-s', ...packages]).status) {
        execFileSync('apt-get', ['install', '-y', '--no-install-recommends', ...packages], { stdio: 'ignore' });
    }
    const folder = prepareApp(kind);
    const app = await serveApp({ port, folder });
    const site = await startDemoSite({ port: port + 1, quiet: true });
    const env = {
        ...process.env,
        DISPLAY: `:${port}`,
        LIBGL_ALWAYS_SOFTWARE: '1',
        NO_AT_BRIDGE: '1',
        AT_START: kind === 'old' ? 'delete FileSystemFileHandle.prototype.createWritable' : '',
        FEATURES: 'FileSystem=1,AccessHandle=1,FileSystemWritableStream=1,StorageAPI=1,StorageAPIEstimate=1',
    };
    const screen = spawn('Xvfb', [env.DISPLAY, '-screen', '0', '390x844x24'], { stdio: 'ignore' });
    await pause(1000);
    const profile = kind === 'private' ? '' : join(folder, 'profile');
    const browser = spawn('/usr/bin/python3', [new URL('browser.py', import.meta.url).pathname, String(port + 2), profile], {
        env,
        stdio: ['ignore', 'pipe', 'inherit'],
    });
    const log: string[] = [];
    await new Promise<void>((resolve) =>
        browser.stdout.on('data', (text: Buffer) => {
            log.push(text.toString());
            resolve();
        }),
    );

    const ask = async <T>(order: Order): Promise<T> => {
        const body = JSON.stringify(order);
        const answer = await (await fetch(`http://127.0.0.1:${port + 2}`, { method: 'POST', body })).json();
        if (answer?.error) {
            throw new Error(answer.error);
        }

        return answer;
    };
    const press = (...keys: (string | number)[]) => execFileSync('xdotool', keys.map(String), { env });
    const run = <T>(code: string, window?: number) => ask<T>({ do: 'script', code, window });

    /** The middle of the last visible element with this text or label, once it is there. */
    const find = async (text: string, selector: string): Promise<{ x: number; y: number }> => {
        for (let tries = 0; tries < 150; tries++) {
            const place = await run<{ x: number; y: number } | null>(`
                const wanted = ${JSON.stringify(text)};
                const element = [...document.querySelectorAll(${JSON.stringify(selector)})]
                    .filter((e) => e.getBoundingClientRect().width && !e.closest('.ion-page-hidden'))
                    .filter((e) => [e.innerText, e.ariaLabel, e.placeholder, e.labels?.[0]?.innerText].some((t) => t?.trim().startsWith(wanted)))
                    .at(-1);
                if (!element) return null;
                element.scrollIntoView({ block: 'center' });
                await new Promise((done) => setTimeout(done, 150));
                const { x, y, width, height } = element.getBoundingClientRect();
                const middle = { x: x + width / 2, y: y + height / 2 };
                return element.contains(document.elementFromPoint(middle.x, middle.y)) ? middle : null;`);
            if (place) {
                return place;
            }
            await pause(200);
        }
        throw new Error(`"${text}" cannot be tapped`);
    };
    const text = () => run<string>("return document.body?.innerText ?? ''");

    return {
        site,
        log,
        run,
        text,
        open: (url = `http://localhost:${port}/`) => ask({ do: 'open', url }),
        /** What the next file choosers give. */
        chooseFiles: (...files: string[]) => ask({ do: 'files', files }),
        /** Windows that were opened, abilities that were asked for, and crashes. */
        events: () => ask<string[]>({ do: 'events' }),
        closeWindow: () => ask({ do: 'close' }),
        picture: (path: string) => ask({ do: 'picture', path }),
        type: (letters: string) => press('type', '--delay', 15, letters),
        async tap(name: string, selector = tappable): Promise<void> {
            const { x, y } = await find(name, selector);
            press('mousemove', Math.round(x), Math.round(y), 'click', 1);
            await pause(300);
        },
        async see(wanted: string | RegExp): Promise<void> {
            for (let tries = 0; tries < 150; tries++) {
                const seen = await text();
                if (typeof wanted === 'string' ? seen.includes(wanted) : wanted.test(seen)) {
                    return;
                }
                await pause(200);
            }
            throw new Error(`"${wanted}" did not appear`);
        },
        async stop(): Promise<void> {
            browser.kill();
            screen.kill();
            app.close();
            await site.close();
            rmSync(folder, { recursive: true, force: true });
        },
    };
}

export type Phone = Awaited<ReturnType<typeof startPhone>>;
