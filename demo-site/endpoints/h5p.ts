// The site's own player of interactive content: a page for frames, and the files that it needs.
import { existsSync, readFileSync } from 'node:fs';
import { join, normalize } from 'node:path';

import { unzipSync } from 'fflate';

import { Call } from '../call.ts';
import type { Exchange } from '../exchange.ts';
import { escapeHtml } from '../filters.ts';
import type { DemoSite } from '../site.ts';
import type { SiteFile } from '../state.ts';
import { webUser } from './sessions.ts';

/**
 * The three fields together name a library's folder in the package: name X with versions 1 and 4
 * is "X-1.4".
 */
interface Dependency {
    machineName: string;
    majorVersion: number;
    minorVersion: number;
}

/**
 * The parts of a library.json that are read here. Each list may be absent and then counts as
 * empty.
 */
interface Library {
    preloadedJs?: { path: string }[];
    preloadedCss?: { path: string }[];
    preloadedDependencies?: Dependency[];
}

/**
 * Resolved from this module's own folder, so the working directory does not matter, but moving the
 * module breaks it.
 */
const scripts = join(import.meta.dirname, '../../node_modules/h5p-standalone/dist');
const types: Record<string, string> = {
    css: 'text/css',
    js: 'text/javascript',
    json: 'application/json',
    svg: 'image/svg+xml',
    webm: 'video/webm',
    woff2: 'font/woff2',
};
/**
 * The extension is compared as written, so "a.CSS" falls back to the general binary type.
 */
const typeOf = (name: string) => types[name.slice(name.lastIndexOf('.') + 1)] ?? 'application/octet-stream';

/**
 * Keyed by the content buffer itself: new content in a new buffer is unpacked afresh, but a buffer
 * changed in place would keep its old files. Entries vanish with their buffers.
 */
const unpacked = new WeakMap<Buffer, Record<string, Uint8Array>>();
function unpack(file: SiteFile): Record<string, Uint8Array> {
    const known = unpacked.get(file.content) ?? unzipSync(new Uint8Array(file.content));
    unpacked.set(file.content, known);

    return known;
}

/**
 * The type is only asserted, not checked. A name that the package lacks decodes to empty text, on
 * which JSON.parse throws.
 */
const json = <T>(files: Record<string, Uint8Array>, name: string): T => JSON.parse(new TextDecoder().decode(files[name]));

/** The folders of all libraries that are needed, those that others need first. */
function findLibraries(files: Record<string, Uint8Array>, needed: Dependency[] = [], found = new Set<string>()): Set<string> {
    for (const { machineName, majorVersion, minorVersion } of needed) {
        const folder = `${machineName}-${majorVersion}.${minorVersion}`;
        if (!found.has(folder)) {
            // The recursion comes before the add, and a Set keeps insertion order: if A needs B
            // and B needs C, the result is C, B, A. It relies on libraries not needing each other
            // in a circle.
            findLibraries(files, json<Library>(files, `${folder}/library.json`).preloadedDependencies, found);
            found.add(folder);
        }
    }

    return found;
}

/** `/h5p/embed.php?url=...`: plays a package of the site. */
export function embedPage(site: DemoSite, exchange: Exchange): void {
    const user = webUser(site, exchange);
    const path = /\/pluginfile\.php\/(.+)$/.exec(exchange.query.get('url') ?? '')?.[1] ?? '';
    // Only the lookup uses the decoded path. The encoded one is kept for building the addresses
    // below.
    const file = site.state.file(decodeURIComponent(path));
    if (!user || !file) {
        exchange.html('<!doctype html><title>H5P</title><p>Log in to see this content.</p>', user ? 404 : 403);

        return;
    }
    const files = unpack(file);
    const main = json<{ title: string; mainLibrary: string; preloadedDependencies: Dependency[] }>(files, 'h5p.json');
    const libraries = [...findLibraries(files, main.preloadedDependencies)];
    // The package path becomes a folder in the address, which packedFile splits again after
    // ".h5p".
    const base = `${exchange.siteUrl}/h5p/file.php/${path}/`;
    // Keeps the order of findLibraries, so the scripts of a library are listed after those it
    // depends on.
    const urls = (kind: 'preloadedJs' | 'preloadedCss') =>
        libraries.flatMap((name) =>
            (json<Library>(files, `${name}/library.json`)[kind] ?? []).map((one) => `${base}${name}/${one.path}`),
        );
    const contextId = path.split('/')[0];
    // The main library is named without a version, so it must also be among the preloaded
    // dependencies, or taking its fields from undefined throws.
    const { machineName, majorVersion, minorVersion } = main.preloadedDependencies.find(
        (one) => one.machineName === main.mainLibrary,
    )!;
    const player = `${exchange.siteUrl}/h5p/player.php`;
    // The number in 'cid-1' has to match data-content-id and the frame's id in the page below.
    // jsonContent stays text and is not parsed here.
    const integration = {
        baseUrl: exchange.siteUrl,
        url: base,
        urlLibraries: base.slice(0, -1),
        siteUrl: exchange.siteUrl,
        saveFreq: false,
        postUserStatistics: false,
        l10n: { H5P: { fullscreen: 'Fullscreen', disableFullscreen: 'Disable fullscreen' } },
        ajax: {},
        user: { name: `${user.firstname} ${user.lastname}`, mail: user.email },
        core: { styles: [`${player}/styles/h5p.css`], scripts: [`${player}/frame.bundle.js`] },
        contents: {
            'cid-1': {
                library: `${machineName} ${majorVersion}.${minorVersion}`,
                jsonContent: new TextDecoder().decode(files['content/content.json']),
                url: `${exchange.siteUrl}/xapi/activity/${contextId}`,
                contentUrl: `${base}content`,
                styles: urls('preloadedCss'),
                scripts: urls('preloadedJs'),
                metadata: { title: main.title, license: 'U' },
                displayOptions: { frame: false, copyright: false, icon: false },
                contentUserData: [{ state: '{}' }],
            },
        },
    };
    // With "<" escaped, a title containing "</script>" cannot end the script element, and
    // JavaScript still reads the same value.
    const settings = (value: unknown) => JSON.stringify(value).replaceAll('<', '\\u003c');
    // H5PIntegration is set before the bundle that reads it. Answers to sub-contents are gathered
    // by object id, the latest winning, and are posted to the parent with the main statement, but
    // only if the query named a component. Content that offers getXAPIData supplies its parts
    // itself. The trip through JSON leaves plain data, as postMessage throws on functions. Changes
    // in body size are reported so that the parent can fit the frame.
    exchange.html(`<!doctype html><html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${escapeHtml(main.title)}</title><style>body { margin: 0; padding: 8px 16px } iframe { display: block; width: 100%; border: 0 }</style>
<script>H5PIntegration = ${settings(integration)}</script><link rel="stylesheet" href="${player}/styles/h5p.css">
<iframe id="h5p-iframe-1" class="h5p-iframe" data-content-id="1" src="about:blank" scrolling="no"></iframe>
<script src="${player}/frame.bundle.js"></script>
<script>
const component = ${settings(exchange.query.get('component') ?? '')};
const answered = new Map();
const collect = ({ children = [] } = {}) => children.flatMap((child) => [child.statement, ...collect(child)]);
H5P.externalDispatcher.on('xAPI', ({ data: { statement } }) => {
    if (!statement.result || !/(answered|completed)$/.test(statement.verb.id)) return;
    if (/subContentId=/.test(statement.object.id)) {
        answered.set(statement.object.id, statement);
    } else if (component) {
        const [content] = document.querySelector('iframe').contentWindow.H5P.instances;
        const parts = content.getXAPIData ? collect(content.getXAPIData()) : [...answered.values()];
        answered.clear();
        const statements = JSON.parse(JSON.stringify([statement, ...parts]));
        parent.postMessage({ environment: 'brelvoapp', context: 'h5p', action: 'xapi_post_statement', component, statements }, '*');
    }
});
const tell = (action) => parent.postMessage({ context: 'h5p', action, scrollHeight: document.body.scrollHeight }, '*');
addEventListener('message', ({ data }) => data.context === 'h5p' && data.action === 'hello' && tell('resize'));
new ResizeObserver(() => tell('resize')).observe(document.body);
tell('hello');
</script></html>`);
}

/** `/h5p/file.php/PACKAGE/path`: a file out of a package. */
export function packedFile(site: DemoSite, exchange: Exchange): void {
    // The first group is lazy and ends at the first ".h5p/": "12/x/game.h5p/content/a.png" splits
    // into "12/x/game.h5p" and "content/a.png".
    const [, path = '', name = ''] = /^\/h5p\/file\.php\/(.+?\.h5p)\/(.+)$/.exec(decodeURIComponent(exchange.path)) ?? [];
    const user = webUser(site, exchange);
    const file = site.state.file(path);
    // The checks run from left to right, so nothing is unpacked without both a file and a user.
    const content =
        file && user && new Call(site.state, exchange.siteUrl, user, { filter: false, fileurl: false }) && unpack(file)[name];
    // An empty file in a package is still an object and gets 200; only a missing one gives 404.
    exchange.send(content ? 200 : 404, typeOf(name), Buffer.from(content || []));
}

/** `/h5p/player.php/...`: the published scripts that play packages. */
export function playerFile(_site: DemoSite, exchange: Exchange): void {
    // Normalised before the prefix test, so that the test sees where ".." parts lead.
    const name = normalize(join(scripts, exchange.path.slice('/h5p/player.php'.length)));
    const isThere = name.startsWith(scripts) && existsSync(name);
    exchange.send(isThere ? 200 : 404, typeOf(name), isThere ? readFileSync(name) : Buffer.alloc(0));
}
