// Puts the scripts that are always needed together into a few files.
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

import type * as Rolldown from 'rolldown';

import { divideIntoParts } from './parts.ts';

/** What the builder tells of its scripts. */
interface Stats {
    outputs: Record<string, { entryPoint?: string; imports: { path: string; kind: string }[] }>;
}

/** The bundler that the builder itself divides the scripts with. */
const { rolldown } = createRequire(createRequire(import.meta.url).resolve('@angular/build'))('rolldown') as typeof Rolldown;

/** What is evaluated in one go. A slow phone answers a tap, or paints, only between two of them. */
const PART_SIZE = 120_000;

/** The feature or package that a file belongs to. */
const AREA = /^((?:src\/(?:core|addon(?:\/mod)?)|node_modules)\/[^/]+)\/.*/;

export interface MergedScripts {
    /** The first load, in parts that can be run one after the other. The last one starts the app. */
    main: string[];
    /** The script of each other group. */
    groups: Record<string, string>;
}

/**
 * Puts scripts together that are needed together: those of the first load, and for each group what its entry points need at once.
 * What several need belongs to the first of them.
 *
 * @param folder Of the build, where the builder has left its `browser-stats.json`.
 */
export async function mergeScripts(folder: string, groups: Record<string, RegExp>): Promise<MergedScripts> {
    const statsFile = join(folder, 'browser-stats.json');
    const { outputs } = JSON.parse(readFileSync(statsFile, 'utf8')) as Stats;
    rmSync(statsFile);

    const listWithImports = (name: string, known = new Set<string>(), seen = new Set<string>()): Set<string> => {
        if (outputs[name] && !seen.has(name)) {
            seen.add(name);
            outputs[name].imports
                .filter(({ kind }) => kind === 'import-statement')
                .forEach(({ path }) => listWithImports(path, known, seen));
            // After those that it needs.
            known.add(name);
        }

        return known;
    };
    const findEntries = (pattern: RegExp) => Object.keys(outputs).filter((name) => pattern.test(outputs[name].entryPoint ?? ''));
    const [main] = findEntries(/^src\/app\/main\.ts$/);
    const group = new Map<string, string>();
    let size = 0;
    const initial = listWithImports(main);
    // It stands alone, as the last part.
    initial.delete(main);
    for (const name of initial) {
        size += statSync(join(folder, name)).size;
        group.set(name, `main${Math.floor(size / PART_SIZE)}`);
    }
    for (const [groupName, entryPoints] of Object.entries(groups)) {
        for (const name of findEntries(entryPoints).flatMap((entry) => [...listWithImports(entry)])) {
            group.set(name, group.get(name) ?? groupName);
        }
    }

    const reached = new Set([main]);
    // It grows meanwhile.
    for (const name of reached) {
        outputs[name].imports.forEach(({ path }) => outputs[path] && reached.add(path));
    }
    const others = [...reached].filter((name) => name !== main && !group.has(name));
    const parts = divideIntoParts(
        others.map((name) => ({
            name,
            size: statSync(join(folder, name)).size,
            needs: [...listWithImports(name)].filter((needed) => needed !== name && others.includes(needed)),
            area: outputs[name].entryPoint?.replace(AREA, '$1'),
        })),
    );
    parts.forEach((scripts, index) => scripts.forEach((name) => group.set(name, `part${index}`)));

    const used = new Set<string>();
    const bundle = await rolldown({
        input: main,
        preserveEntrySignatures: 'allow-extension',
        plugins: [
            {
                name: 'built-scripts',
                resolveId: (source) => {
                    const name = source.replace(/^\.\//, '');

                    return outputs[name] ? name : { id: source, external: true };
                },
                load: (name) => {
                    used.add(name);

                    return readFileSync(join(folder, name), 'utf8');
                },
            },
        ],
    });
    const names = [...new Set(group.values())];
    const { output } = await bundle.generate({
        minify: { mangle: false, compress: false },
        codeSplitting: {
            groups: names.map((name, index) => ({
                name,
                test: (script) => group.get(script) === name,
                priority: names.length - index,
            })),
        },
        entryFileNames: 'main-[hash].js',
        // Their number says nothing, and may be another one in the next build.
        chunkFileNames: ({ name }) => `${name.replace(/-[\w-]{8}$|(?<=^part)\d+$/, '')}-[hash].js`,
    });
    await bundle.close();

    used.forEach((name) => rmSync(join(folder, name)));
    const scripts = output.filter((file) => file.type === 'chunk');
    scripts.forEach(({ fileName, code }) => writeFileSync(join(folder, fileName), code));
    const find = (name: string) => scripts.find((script) => script.name === name)!.fileName;
    const entry = scripts.find(({ isEntry }) => isEntry)!;
    // What the bundler itself adds.
    const runtime = scripts.flatMap(({ name, fileName }) => (name === 'rolldown-runtime' ? fileName : []));

    return {
        main: [...runtime, ...names.filter((name) => name.startsWith('main')).map(find), entry.fileName],
        groups: Object.fromEntries(Object.keys(groups).map((name) => [name, find(name)])),
    };
}
