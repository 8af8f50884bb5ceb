// Finishes the page of a build: what it can do before its scripts are there, it does at once.
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Runs in the page. Whoever has accounts waits for their databases, and for what their screens are made of. The data are taken only if
 * no other tab has them or waits for them; `CoreStoreAccess` does the rest.
 */
function startForAccounts(workerFile: string, screens: string): void {
    try {
        const siteId = localStorage.getItem('CoreHasAccounts');
        if (siteId === null) {
            return;
        }
        const worker = new Worker(workerFile, {
            type: 'module',
            name: new URL('assets/sqlite/sqlite3.wasm', document.baseURI).href,
        });
        const data = new Promise<(() => void) | undefined>((resolve) => {
            const take = (lock: Lock | null): Promise<void> | undefined => {
                if (!lock) {
                    return void resolve(undefined);
                }
                worker.postMessage([0, 'warm', 'BrelvoMobile']);
                worker.postMessage([0, 'warm', `Site-${siteId}`]);

                return new Promise((letGo) => resolve(letGo));
            };
            navigator.locks.request('quenlark-store', { ifAvailable: true }, take).catch(() => resolve(undefined));
        });
        const early: Window['quenlarkDatabases'] = { worker, data };
        worker.onerror = () => (early.worker = undefined);
        window.quenlarkDatabases = early;
        document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href: screens }));
    } catch {
        // Then the app does it.
    }
}

/**
 * Runs the scripts. A new user first sees the logo, since a slow phone is busy with them for a while. A page that is not on screen
 * paints nothing, so they do not wait for long.
 */
async function runScripts(...files: string[]): Promise<void> {
    if (!window.quenlarkDatabases) {
        await new Promise((resolve) => {
            requestAnimationFrame(() => setTimeout(resolve));
            setTimeout(resolve, 300);
        });
    }
    try {
        for (const file of files) {
            await import(new URL(file, document.baseURI).href);
        }
    } catch (error) {
        console.error(error);
        // The network has gone in the middle, or the server holds a newer build by now: a page that is loaded afresh fits it.
        const startAgain = () => setTimeout(() => fetch(document.baseURI).then(() => location.reload(), startAgain), 3000);
        startAgain();
    }
}

/** @param screens The script that people with an account need besides the main one. */
export function finishPage(folder: string, screens: string): void {
    const file = join(folder, 'index.html');
    const [worker] = globSync('worker-*.js', { cwd: folder });
    const early = `<script>(${startForAccounts})(${JSON.stringify(worker)}, ${JSON.stringify(screens)})</script>`;
    const scripts: string[] = [];
    const page = readFileSync(file, 'utf8')
        .replace(/<script src="([\w.-]+)" type="module"><\/script>/g, (_, name) => {
            scripts.push(name);

            return '';
        })
        .replace(
            /<link rel="stylesheet" href="([\w.-]+)">/,
            (_, name) => `<style>${readFileSync(join(folder, name), 'utf8')}</style>`,
        )
        .replace(/url\((assets\/[\w/.-]+\.svg)\)/g, (_, name) => {
            const image = readFileSync(join(folder, name)).toString('base64');

            return `url(data:image/svg+xml;base64,${image})`;
        })
        .replace('</head>', () => {
            // The logo comes first.
            const preloads = scripts.map((name) => `<link rel="modulepreload" fetchpriority="low" href="${name}">`).join('');

            return `${early}${preloads}</head>`;
        })
        .replace('</body>', () => `<script type="module">(${runScripts})(${scripts.map((name) => `"${name}"`)})</script></body>`);
    writeFileSync(file, page);
}
