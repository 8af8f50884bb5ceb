// Opens the built app in the engine of iPhones, and steers it with real taps: only they count as the user's.
import { execFileSync, spawn, spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { cpSync, globSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

import { startDemoSite } from '../../demo-site/server.ts';
import { appFolder } from '../../tools/build.ts';
import { installPackages } from '../../tools/chromium.ts';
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
    'gstreamer1.0-plugins-bad',
    'gstreamer1.0-plugins-good',
    'python3-gi',
    'python3-gi-cairo',
    'xdotool',
    'xvfb',
];
const tappable =
    'a, button, ion-button, ion-item, ion-card, ion-tab-button, input, textarea, [contenteditable], [role=button], [role=tab], h2, h3, span, label, p';

export const pause = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** Longer than anything takes on a machine with much else to do, in milliseconds. */
const PATIENCE = 180_000;

/** Completes with what is looked for, once it is there. While a page loads, nothing can be asked of it. */
export async function waitFor<T>(what: string, look: () => Promise<T>): Promise<NonNullable<T>> {
    const end = Date.now() + PATIENCE;
    do {
        const found = await look().catch(() => undefined);
        if (found) {
            return found;
        }
        await pause(200);
    } while (Date.now() < end);
    throw new Error(`${what}: not there`);
}

const digest = (content: string | Buffer) => createHash('sha256').update(content).digest('base64');

const readScript = (name: string) => readFileSync(new URL(name, import.meta.url), 'utf8');

/**
 * Debian's engine offers to write files in workers, and then refuses it: `file-storage.js` stands in for that. And its window lacks
 * the bar at the lower edge of the screen.
 */
function prepareApp(kind: PhoneKind): string {
    const folder = mkdtempSync(join(tmpdir(), 'quenlark-phone-'));
    cpSync(appFolder, folder, { recursive: true });
    const standIn = readScript('file-storage.js');
    const worker = join(folder, 'sw.js');
    let digests = readFileSync(worker, 'utf8');
    const write = (file: string, content: string) => {
        writeFileSync(file, content);
        ['br', 'gz'].forEach((ending) => rmSync(`${file}.${ending}`, { force: true }));
    };
    for (const name of globSync('*.{js,css,html}', { cwd: folder })) {
        const file = join(folder, name);
        const before = readFileSync(file, 'utf8');
        const isWorker = name.startsWith('worker-') && kind !== 'private';
        const after = (isWorker ? standIn : '') + before.replace(/env\(safe-area-inset-bottom[^)]*\)/g, '34px');
        if (after !== before && file !== worker) {
            write(file, after);
            // The service worker keeps only what has the digest that it knows.
            digests = digests.replace(digest(before), digest(after));
        }
    }
    write(worker, digests);

    return folder;
}

/** @param port the first of three that are free. */
export async function startPhone(kind: PhoneKind, port: number) {
    if (spawnSync('dpkg', ['-s', ...packages]).status) {
        installPackages(...packages);
    }
    const folder = prepareApp(kind);
    const app = await serveApp({ port, folder });
    const site = await startDemoSite({ port: port + 1, quiet: true });
    const env = {
        ...process.env,
        DISPLAY: `:${port}`,
        LIBGL_ALWAYS_SOFTWARE: '1',
        NO_AT_BRIDGE: '1',
        AT_START: readScript('screen.js') + (kind === 'old' ? 'delete FileSystemFileHandle.prototype.createWritable' : ''),
        FEATURES: 'FileSystem=1,AccessHandle=1,FileSystemWritableStream=1,StorageAPI=1,StorageAPIEstimate=1',
    };
    const screen = spawn('Xvfb', [env.DISPLAY, '-screen', '0', '390x844x24'], { stdio: 'ignore' });
    await pause(1000);
    const profile = kind === 'private' ? '' : join(folder, 'profile');
    const browser = spawn('/usr/bin/python3', [new URL('browser.py', import.meta.url).pathname, String(port + 2), profile], {
        env,
        stdio: ['ignore', 'pipe', 'pipe'],
    });
    const log: string[] = [];
    browser.stderr.on('data', (text: Buffer) => void log.push(text.toString()));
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
    const find = (wanted: string, selector: string) =>
        waitFor(`"${wanted}" to be tapped`, () =>
            run<{ x: number; y: number } | null>(`return window.askScreen(${JSON.stringify({ wanted, selector })})`),
        );
    /** All that can be read on screen, also in packages. */
    const text = () => run<string>('return window.askScreen({})');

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
        /** Cuts the connection or brings it back; a page that is loaded meanwhile takes itself for connected, but reaches nothing. */
        async connect(online: boolean): Promise<void> {
            if (online) {
                site.control.behave();
            } else {
                site.control.fail('cut');
            }
            await run(`
                Object.defineProperty(navigator, 'onLine', { value: ${online}, configurable: true });
                window.dispatchEvent(new Event(${online} ? 'online' : 'offline'));`);
        },
        /** Ends the process that stores things for pages, as the system may while a phone is locked. */
        endStorage(): void {
            const processes = execFileSync('ps', ['-o', 'pid=,comm=', '--ppid', String(browser.pid)], { encoding: 'utf8' });
            process.kill(Number(/(\d+) WebKitNetwork/.exec(processes)![1]), 'SIGKILL');
        },
        /** What the front window shows, once it is there. Stored files run nothing, so only this tells about them. */
        address: () => ask<string | null>({ do: 'address' }),
        /** Back to the app. */
        closeWindows: () => ask({ do: 'close' }),
        picture: (path: string) => ask({ do: 'picture', path }),
        /** By their names in X11: `press('key', 'Return')`. */
        press,
        /** Taps do not wait for letters that are still on their way. */
        async type(letters: string): Promise<void> {
            press('type', '--delay', 15, letters);
            await waitFor(`"${letters}" in the field`, async () => {
                const written = await run<string>(
                    "const field = document.activeElement; return field?.value ?? field?.innerText ?? ''",
                );

                return written.replaceAll('\u00a0', ' ').includes(letters.trim());
            });
        },
        async tap(name: string, selector = tappable): Promise<void> {
            const { x, y } = await find(name, selector);
            press('mousemove', Math.round(x), Math.round(y), 'sleep', 0.1, 'click', 1);
            await pause(300);
        },
        /** Taps where some code says, once it does so twice: what still moves would not be hit. */
        async tapAt(what: string, code: string): Promise<void> {
            let last = '';
            const { x, y } = await waitFor(`${what} to be tapped`, async () => {
                const place = await run<{ x: number; y: number } | null>(code);
                const rests = JSON.stringify(place) === last;
                last = JSON.stringify(place);

                return rests ? place : null;
            });
            press('mousemove', Math.round(x), Math.round(y), 'sleep', 0.1, 'click', 1);
            await pause(300);
        },
        async see(wanted: string | RegExp): Promise<void> {
            await waitFor(`"${wanted}"`, async () => {
                const seen = await text();

                return typeof wanted === 'string' ? seen.includes(wanted) : wanted.test(seen);
            });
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
