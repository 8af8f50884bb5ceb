// Finishes the page of a build: what it can do before its scripts are there, it does at once.
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Runs in the page. Whoever has accounts waits for their databases, and for what their screens are made of. */
function startForAccounts(worker: string, screens: string): void {
    try {
        if (localStorage.getItem('CoreHasAccounts') === null) {
            return;
        }
        const databases = new Worker(worker, {
            type: 'module',
            name: new URL('assets/sqlite/sqlite3.wasm', document.baseURI).href,
        });
        Object.assign(window, { quenlarkDatabases: databases });
        databases.onerror = () => Object.assign(window, { quenlarkDatabases: undefined });
        document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href: screens }));
    } catch {
        // Then the app does it.
    }
}

/** @param screens The script that people with an account need besides the main one. */
export function finishPage(folder: string, screens: string): void {
    const file = join(folder, 'index.html');
    const [worker] = globSync('worker-*.js', { cwd: folder });
    const early = `<script>(${startForAccounts})(${JSON.stringify(worker)}, ${JSON.stringify(screens)})</script>`;
    const page = readFileSync(file, 'utf8')
        .replace(
            /<link rel="stylesheet" href="([\w.-]+)">/,
            (_, name) => `<style>${readFileSync(join(folder, name), 'utf8')}</style>`,
        )
        .replace(/url\((assets\/[\w/.-]+\.svg)\)/g, (_, name) => {
            const image = readFileSync(join(folder, name)).toString('base64');

            return `url(data:image/svg+xml;base64,${image})`;
        })
        .replace('</head>', () => `${early}</head>`);
    writeFileSync(file, page);
}
