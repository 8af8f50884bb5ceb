// Builds the app into dist/app.
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, globSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { parseArgs } from 'node:util';
import { gzipSync } from 'node:zlib';

import { buildSync } from 'esbuild';

import type { CoreEdition } from '../src/config/types.ts';
import type { AppBuild } from '../src/sw/app-files.ts';
import { appOrigin, packageOrigins } from '../src/config/origins.ts';
import { collect } from './collect.ts';
import { mergeScripts } from './chunks.ts';
import { compressFiles, isCompressedCopy } from './compress.ts';
import { spawnBound } from './lifetime.ts';
import { finishPage } from './page.ts';

export interface BuildOptions {
    /** Build configurations of angular.json, joined by commas. */
    configuration?: string;
    /** Where the demo accounts lead to. */
    demoSite?: string;
}

const root = dirname(import.meta.dirname);
/** Where the built app lies. */
export const appFolder = join(root, 'dist', 'app');
/** Where the player of packages lies, which is served on origins of its own. */
export const playerFolder = join(root, 'dist', 'player');
/** What the app itself draws, by file name: the service worker knows it by this name too. */
const DRAWINGS = 'drawings.json';
const stamp = join(root, '.cache', 'build.txt');

const defaults = { configuration: 'production,demo', demoSite: 'http://127.0.0.1:8200' };

/** Tells one state of the sources, and one way of building them, from any other. */
function fingerprint(options: Required<BuildOptions>): string {
    const hash = createHash('sha256').update(JSON.stringify(options));
    for (const file of globSync(
        ['src/**/*', 'tools/{build,chunks,compress,features,lang,licenses,page,parts,site-scope}.ts', '*.json'],
        {
            cwd: root,
            exclude: ['**/*.generated.ts'],
        },
    ).sort()) {
        const stats = statSync(join(root, file));
        // The time of a folder changes with the generated files in it.
        if (stats.isFile()) {
            hash.update(`${file} ${stats.size} ${stats.mtimeMs}\n`);
        }
    }

    return hash.digest('hex');
}

/** Whether the last build holds the sources as they are, built the same way. */
export function isBuilt(options: BuildOptions = {}): boolean {
    return (
        existsSync(join(appFolder, 'index.html')) &&
        existsSync(stamp) &&
        readFileSync(stamp, 'utf8') === fingerprint({ ...defaults, ...options })
    );
}

/** Whether the build succeeded. What went wrong has been printed. */
export async function build(options: BuildOptions = {}): Promise<boolean> {
    const settings = { ...defaults, ...options };
    const wrong = [packageOrigins, appOrigin].find((origin) => !isOrigin(origin));
    if (wrong) {
        console.error(
            `"${wrong}" in src/config/origins.ts is no origin: write the scheme and the host, and nothing behind them.`,
        );

        return false;
    }
    const before = fingerprint(settings);
    const compilationTime = Date.now();
    rmSync(stamp, { force: true });
    collect();

    const constants = {
        QL_COMPILATION_TIME: compilationTime,
        QL_LAST_COMMIT: lastCommit(),
        QL_DEMO_SITE: settings.demoSite,
    };
    const builder = spawnBound(
        process.execPath,
        [
            join(root, 'node_modules', '@angular', 'cli', 'bin', 'ng.js'),
            'build',
            '--progress=false',
            '--stats-json',
            '--configuration',
            settings.configuration,
            ...Object.entries(constants).flatMap(([name, value]) => ['--define', `${name}=${JSON.stringify(value)}`]),
        ],
        {
            cwd: root,
            stdio: ['ignore', 'pipe', 'inherit'],
            env: { ...process.env, NG_CLI_ANALYTICS: 'false', NG_BUILD_OPTIMIZE_CHUNKS: 'false' },
        },
    );
    let output = '';
    builder.stdout!.on('data', (data) => (output += data));
    const [status] = await once(builder, 'close');
    if (status !== 0) {
        console.error(output);

        return false;
    }

    const { main, groups } = await mergeScripts(appFolder, {
        // What the toolkit fetches by itself. Some of it comes while the first screen is drawn.
        toolkit: /^node_modules\/@ionic\/core\//,
        overlays: /^src\/navigation\/toolkit-overlays\.ts|^node_modules\/@ionic\/angular\//,
        account: /^src\/app\/account-screens\.ts/,
    });
    const scripts = finishPage(appFolder, {
        main,
        screens: [groups['toolkit'], groups['overlays'], groups['account']],
        asksForSite: await asksForSite(settings.configuration),
    });
    writeFileSync(join(appFolder, DRAWINGS), JSON.stringify(collectDrawings()));
    buildWorker(join(appFolder, 'sw.js'), { id: compilationTime, files: listFiles(appFolder) });
    buildPlayer();

    const { files, bytes } = firstLoad(scripts);
    await compressFiles(appFolder, files);
    console.log(`First load: ${(bytes / 1000).toFixed(0)} kB compressed, in ${files.size} files.`);
    if (!settings.configuration.split(',').includes('demo') && sharesDomain(packageOrigins, appOrigin)) {
        console.warn(
            'Packages will play on the domain of the app, for which they can set cookies. Give them another one in src/config/origins.ts: see README.md.',
        );
    }
    mkdirSync(dirname(stamp), { recursive: true });
    writeFileSync(stamp, before);

    return true;
}

/** Whether a setting has the form that browsers give an origin. Packages stay away without a word otherwise. */
export function isOrigin(setting: string): boolean {
    const example = setting.replace('*', 'name');

    return !setting || URL.parse(example)?.origin === example;
}

/** Whether two origins are of one domain, as far as names tell. Without both, packages play below the app. */
export function sharesDomain(packages: string, app: string): boolean {
    if (!packages || !app) {
        return true;
    }
    const [first, second] = [packages, app].map((origin) => {
        const names = new URL(origin.replace('*', 'name')).hostname.split('.');

        // Such as "school.co.uk".
        return names
            .slice(/^(?:ac|co|com|edu|gov|net|org)$/.test(names.at(-2) ?? '') && names.at(-1)!.length === 2 ? -3 : -2)
            .join('.');
    });

    return first === second;
}

/** Whether the edition that is built lets people choose their site. */
async function asksForSite(configuration: string): Promise<boolean> {
    const { configurations } = JSON.parse(readFileSync(join(root, 'angular.json'), 'utf8')).projects.app.architect.build;
    const usual = 'src/config/edition.ts';
    const replacement = configuration
        .split(',')
        .flatMap((name) => (configurations[name]?.fileReplacements ?? []) as { replace: string; with: string }[])
        .find(({ replace }) => replace === usual);
    const { outputFiles } = buildSync({
        entryPoints: [join(root, replacement?.with ?? usual)],
        bundle: true,
        format: 'esm',
        write: false,
    });
    const { edition } = (await import(`data:text/javascript,${encodeURIComponent(outputFiles[0].text)}`)) as {
        edition: CoreEdition;
    };

    return !edition.siteurl;
}

/**
 * What the app itself draws, so that a screen that is first opened without a network has its buttons and pictures. A text in the sources
 * may be called like an icon by chance; a few more do no harm.
 */
function collectDrawings(): Record<string, string> {
    const icons = globSync('src/**/*.{ts,html}', { cwd: root }).flatMap((file) =>
        [...readFileSync(join(root, file), 'utf8').matchAll(/["'`]([a-z0-9-]+)["'`]/g)].map(([, text]) => `svg/${text}.svg`),
    );
    const pictures = globSync('assets/img/*/*.svg', { cwd: appFolder }).map((file) => file.replaceAll('\\', '/'));
    const files = [...new Set([...icons, ...pictures])].filter((file) => existsSync(join(appFolder, file))).sort();

    return Object.fromEntries(files.map((file) => [file, readFileSync(join(appFolder, file), 'utf8')]));
}

/** Builds the service worker, which knows the files of the build that it belongs to. */
export function buildWorker(target: string, content: AppBuild): void {
    buildSync({
        entryPoints: [join(root, 'src', 'sw', 'main.sw.ts')],
        outfile: target,
        bundle: true,
        minify: true,
        format: 'iife',
        target: 'es2022',
        define: { QL_BUILD: JSON.stringify(content) },
        logLevel: 'warning',
    });
}

/** Builds the player for an app. Its service worker holds the rest of it as texts, where no package can change them. */
export function buildPlayer(folder = playerFolder, app = appOrigin): void {
    const bundle = (name: string, define: Record<string, string> = {}) =>
        buildSync({
            entryPoints: [join(root, 'src', 'player', name)],
            bundle: true,
            minify: true,
            format: 'iife',
            target: 'es2022',
            define: { ...define, QL_APP_ORIGIN: JSON.stringify(app) },
            logLevel: 'warning',
            write: false,
        }).outputFiles[0].text;
    const script = 'text/javascript; charset=utf-8';
    const page = { type: 'text/html; charset=utf-8', text: readFileSync(join(root, 'src', 'player', 'index.html'), 'utf8') };
    const files = {
        '/': page,
        '/player.js': { type: script, text: bundle('page.ts') },
        '/content.js': { type: script, text: bundle('content.ts') },
        '/h5p.js': { type: script, text: bundle('h5p.ts') },
    };

    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'index.html'), page.text);
    writeFileSync(join(folder, 'player.js'), files['/player.js'].text);
    writeFileSync(join(folder, 'sw.js'), bundle('worker.sw.ts', { QL_PLAYER: JSON.stringify(files) }));
}

/** What the app needs without a network: each file with the digest of its content, unless that comes with the drawings. */
export function listFiles(folder: string): AppBuild['files'] {
    const drawings = JSON.parse(readFileSync(join(folder, DRAWINGS), 'utf8')) as Record<string, string>;
    const names = globSync('**/*', { cwd: folder, withFileTypes: true })
        .filter((entry) => entry.isFile())
        .map((entry) => relative(folder, join(entry.parentPath, entry.name)).replaceAll('\\', '/'))
        .filter((name) => !/(^sw\.js|^3rdpartylicenses\.txt|\.map)$/.test(name) && !isCompressedCopy(name))
        .sort();

    return Object.fromEntries(
        names.map((name) => [
            name,
            Object.hasOwn(drawings, name)
                ? ''
                : createHash('sha256')
                      .update(readFileSync(join(folder, name)))
                      .digest('base64'),
        ]),
    );
}

function lastCommit(): string {
    try {
        return execFileSync('git', ['rev-parse', '--short', 'HEAD'], {
            cwd: root,
            encoding: 'utf8',
            stdio: ['ignore', 'pipe', 'ignore'],
        }).trim();
    } catch {
        // The sources may come without their history.
        return '';
    }
}

/** What the browser must have before a new user can do anything: the page, its scripts, and what these import at once. */
function firstLoad(scripts: string[]): { files: Set<string>; bytes: number } {
    const files = new Set<string>();
    let bytes = 0;
    const add = (name: string) => {
        if (files.has(name)) {
            return;
        }
        files.add(name);
        const content = readFileSync(join(appFolder, name));
        bytes += gzipSync(content).length;
        if (name.endsWith('.js')) {
            for (const [, found] of content.toString().matchAll(/(?:from|import)\s*"\.\/([\w.-]+\.js)"/g)) {
                add(found);
            }
        }
    };
    ['index.html', ...scripts].forEach(add);

    return { files, bytes };
}

if (import.meta.main) {
    const { values } = parseArgs({
        options: {
            configuration: { type: 'string', short: 'c', default: defaults.configuration },
            'demo-site': { type: 'string', default: defaults.demoSite },
        },
    });
    process.exitCode = (await build({ configuration: values.configuration, demoSite: values['demo-site'] })) ? 0 : 1;
}
