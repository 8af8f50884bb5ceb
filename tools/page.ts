// Finishes the page of a build: what it can do before its scripts are there, it does at once.
import { createHash } from 'node:crypto';
import { globSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { languages } from '../src/config/languages.ts';

/** Fetches a script of the app, and runs it: the build has every `import()` of the app come by here. */
type ImportScript = (name: string) => Promise<unknown>;

declare global {
    interface Window {
        quenlarkImport: ImportScript;
    }
}

/**
 * Runs in the page. A connection that is gone for a second costs people that second. Most browsers keep a script that could not be
 * fetched as a failure for as long as the page lives, also one that another one needs: there nothing is imported before all of it has
 * come, so that whoever tries again gets it.
 */
function provideImport(...firstLoad: string[]): void {
    const needs = new Map(firstLoad.map((name): [string, Promise<string[]>] => [`./${name}`, Promise.resolve([])]));
    const fetchOne = async (name: string): Promise<string[]> => {
        const response = await fetch(new URL(name, document.baseURI));
        if (!response.ok) {
            throw new Error(`${name}: ${response.status}`);
        }

        return [...(await response.text()).matchAll(/\b(?:from|import)\s*["'`](\.\/[\w.-]+\.js)["'`]/g)].map(
            ([, needed]) => needed,
        );
    };
    const fetchAll = async (name: string, known: Set<string>): Promise<void> => {
        if (known.has(name)) {
            return;
        }
        known.add(name);
        if (!needs.has(name)) {
            needs.set(name, fetchOne(name));
        }
        try {
            const needed = await needs.get(name)!;
            await Promise.all(needed.map((other) => fetchAll(other, known)));
        } catch (error) {
            needs.delete(name);
            throw error;
        }
    };
    const load: ImportScript = async (name) => {
        if (!('userAgentData' in navigator)) {
            await fetchAll(name, new Set());
        }

        return import(new URL(name, document.baseURI).href);
    };
    window.quenlarkImport = async (name) => {
        for (const pause of [500, 1500]) {
            try {
                return await load(name);
            } catch (error) {
                if (!navigator.onLine) {
                    throw error;
                }
                await new Promise((resolve) => setTimeout(resolve, pause));
            }
        }

        return load(name);
    };
}

/**
 * Runs in the page. Whoever has accounts waits for their databases, and for what their screens are made of. The data are taken only if
 * no other tab has them or waits for them; `CoreStoreAccess` does the rest.
 */
function startForAccounts(workerFile: string, ...scripts: string[]): void {
    try {
        const siteId = localStorage.getItem('CoreHasAccounts');
        if (siteId === null) {
            document.documentElement.classList.add('core-new-user');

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
        // See `provideImport`: a script that is only fetched ahead can be asked for again.
        const kind = 'userAgentData' in navigator ? { rel: 'modulepreload' } : { rel: 'preload', as: 'script', crossOrigin: '' };
        for (const href of scripts) {
            document.head.append(Object.assign(document.createElement('link'), { ...kind, href }));
        }
    } catch {
        // Then the app does it.
    }
}

/**
 * Runs the scripts. On the first visit people see something first, since a slow phone is busy with them for a while, and between two
 * of them the phone can do other things. A page that is not on screen paints nothing, so they do not wait for long.
 */
async function runScripts(...files: string[]): Promise<void> {
    // Later the scripts are on the device.
    const isFirstVisit = !window.quenlarkDatabases && !navigator.serviceWorker?.controller;
    if (isFirstVisit) {
        await new Promise((resolve) => {
            requestAnimationFrame(() => setTimeout(resolve));
            setTimeout(resolve, 300);
        });
    }
    if (!window.quenlarkDatabases) {
        for (const href of files) {
            document.head.append(Object.assign(document.createElement('link'), { rel: 'modulepreload', href }));
        }
    }
    window.quenlarkTexts = fetch('assets/lang/en.json')
        .then((response) => (response.ok ? response.json() : undefined))
        .catch(() => undefined);
    try {
        // The last one brings all others with it. When they are on the device, that is over sooner than one can see.
        for (const file of isFirstVisit ? files : [files[0], files.at(-1)!]) {
            await import(new URL(file, document.baseURI).href);
            if (isFirstVisit) {
                // A timer would wait for some milliseconds more each time, but not all browsers have anything better.
                await ('scheduler' in window && 'yield' in scheduler
                    ? scheduler.yield()
                    : new Promise((resolve) => setTimeout(resolve)));
            }
        }
    } catch (error) {
        console.error(error);
        const giveUp = () => {
            history.replaceState(null, '');
            const notice = document.createElement('p');
            notice.textContent = 'Quenlark cannot start here. Update your browser, or your device, and open it again.';
            notice.style.cssText = 'margin: 40vh auto 0; max-width: 20em; text-align: center; font: 18px/1.5 sans-serif';
            document.body.replaceChildren(notice);
            document.documentElement.className = '';
        };
        // The network has gone in the middle, or the server holds a newer build by now: a page that is loaded afresh fits it.
        const startAgain = () =>
            setTimeout(async () => {
                const load = async (url: string) => {
                    const response = await fetch(url);
                    await response.arrayBuffer();

                    return response.ok;
                };
                const urls = [document.baseURI, ...files];
                const [isPageThere, ...areScriptsThere] = await Promise.all(urls.map(load)).catch(() => []);
                if (!isPageThere) {
                    startAgain();

                    return;
                }
                // What a browser cannot run fails again and again, although all of it is there.
                const failures = Number(history.state?.failedStarts ?? 0) + Number(areScriptsThere.every(Boolean));
                if (failures > 2) {
                    giveUp();
                } else {
                    // The state outlives a reload, and the app has one of its own.
                    history.replaceState({ failedStarts: failures }, '');
                    location.reload();
                }
            }, 3000);
        if (error instanceof SyntaxError) {
            giveUp();
        } else {
            startAgain();
        }
    }
}

/** What a new user sees until the scripts are there, with its texts. */
function readFirstVisit(folder: string): string {
    const readTexts = (language: string): Record<string, string> =>
        JSON.parse(readFileSync(join(folder, 'assets/lang', `${language}.json`), 'utf8'));
    const english = readTexts('en');
    const listWhere = (isMeant: (texts: Record<string, string>) => boolean): string =>
        Object.keys(languages)
            .filter((language) => isMeant(readTexts(language)))
            .map((language) => (language === 'no' ? 'nb|nn|no' : language.replace(/-.*/, '')))
            .join('|');
    const title = 'core.login.connecttosite';
    const texts = {
        ...english,
        rightToLeft: listWhere((own) => own['core.thisdirection'] === 'rtl'),
        translated: listWhere((own) => !!own[title] && own[title] !== english[title]) || '-',
    };

    return readFileSync(join(import.meta.dirname, '../src/app/first-visit.html'), 'utf8').replace(
        /\{\{ ([\w.]+) \}\}/g,
        (_, key: keyof typeof texts) => texts[key],
    );
}

export interface PageParts {
    /** The scripts of the app, in the order in which they run. */
    main: string[];
    /** What people with an account need besides them. */
    screens: string[];
    /** Whether a new user is asked for the address of a site. */
    asksForSite: boolean;
}

/** Gives the scripts of the first load. */
export function finishPage(folder: string, { main, screens, asksForSite }: PageParts): string[] {
    const file = join(folder, 'index.html');
    // There are others, which have time.
    const worker = globSync('worker-*.js', { cwd: folder }).find((name) =>
        readFileSync(join(folder, name), 'utf8').includes('opfs-sahpool'),
    )!;
    const scripts: string[] = [];
    // Workers have no page to ask.
    for (const name of globSync('*.js', { cwd: folder, exclude: ['worker-*.js'] })) {
        const code = readFileSync(join(folder, name), 'utf8');
        writeFileSync(join(folder, name), code.replace(/\bimport\((["'`]\.\/[\w.-]+\.js["'`])\)/g, 'quenlarkImport($1)'));
    }
    const page = readFileSync(file, 'utf8')
        .replace(/<link rel="modulepreload" href="[\w.-]+">/g, '')
        .replace(/<script src="([\w.-]+)" type="module"><\/script>/g, (_, name) => {
            scripts.push(...(name.startsWith('main-') ? main : [name]));

            return '';
        })
        .replace(
            /<link rel="stylesheet" href="([\w.-]+)">/,
            (_, name) => `<style>${readFileSync(join(folder, name), 'utf8')}</style>`,
        )
        .replace('<noscript>', (text) => `${asksForSite ? readFirstVisit(folder) : ''}${text}`)
        .replace(/url\((assets\/[\w/.-]+\.svg)\)/g, (_, name) => {
            const image = readFileSync(join(folder, name)).toString('base64');

            return `url(data:image/svg+xml;base64,${image})`;
        })
        .replace(
            '</head>',
            () =>
                `<script>(${provideImport})(${quote(...scripts)});(${startForAccounts})(${quote(worker, ...scripts, ...screens)})</script></head>`,
        )
        .replace('</body>', () => `<script type="module">(${runScripts})(${quote(...scripts)})</script></body>`);
    writeFileSync(file, protectPage(page));

    return scripts;
}

/**
 * Has the browser run no scripts but the app's own, should anything of a site ever get into the page uncleaned. It stands in the page
 * itself, so that whoever hosts the app has nothing to set. Templates and scripts of plug-ins are compiled, hence the evaluation.
 */
export function protectPage(page: string): string {
    const inline = [...page.matchAll(/<script(?![^>]*\ssrc=)[^>]*>([^]*?)<\/script>/g)].map(
        ([, script]) => `'sha256-${createHash('sha256').update(script).digest('base64')}'`,
    );
    const policy = [
        `script-src 'self' 'unsafe-eval' 'wasm-unsafe-eval' ${inline.join(' ')}`,
        `object-src 'none'`,
        `base-uri 'self'`,
    ].join('; ');
    const protectedPage = page.replace(
        /<meta charset="[^"]*" ?\/?>/,
        (first) => `${first}<meta http-equiv="Content-Security-Policy" content="${policy}">`,
    );
    if (protectedPage === page) {
        throw new Error('The page has no place for its policy: it goes behind <meta charset>, before all scripts.');
    }

    return protectedPage;
}

const quote = (...texts: string[]): string => texts.map((text) => JSON.stringify(text)).join(', ');
