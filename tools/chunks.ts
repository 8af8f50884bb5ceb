// Puts the scripts that are always needed together into one file.
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';

import type * as Rolldown from 'rolldown';

/** What the builder tells of its scripts. */
interface Stats {
    outputs: Record<string, { entryPoint?: string; imports: { path: string; kind: string }[] }>;
}

/** The bundler that the builder itself divides the scripts with. */
const { rolldown } = createRequire(createRequire(import.meta.url).resolve('@angular/build'))('rolldown') as typeof Rolldown;

/**
 * Merges the script of an entry point with all that it imports at once and the first load lacks.
 *
 * @param folder Of the build, where the builder has left its `browser-stats.json`.
 * @return Name of the merged script.
 */
export async function mergeScripts(folder: string, entryPoint: string): Promise<string> {
    const statsFile = join(folder, 'browser-stats.json');
    const { outputs } = JSON.parse(readFileSync(statsFile, 'utf8')) as Stats;
    rmSync(statsFile);

    const find = (entry: string) => Object.keys(outputs).find((name) => outputs[name].entryPoint === entry)!;
    const main = find('src/app/main.ts');
    const listWithImports = (name: string, known = new Set<string>()): Set<string> => {
        if (outputs[name] && !known.has(name)) {
            known.add(name);
            outputs[name].imports
                .filter(({ kind }) => kind === 'import-statement')
                .forEach(({ path }) => listWithImports(path, known));
        }

        return known;
    };
    const initial = listWithImports(main);
    const merged = listWithImports(find(entryPoint));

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
    const { output } = await bundle.generate({
        minify: { mangle: false, compress: false },
        codeSplitting: {
            groups: [
                { name: 'main', test: (name) => initial.has(name), priority: 2 },
                { name: 'account', test: (name) => merged.has(name), priority: 1 },
            ],
        },
        entryFileNames: 'main-[hash].js',
        chunkFileNames: ({ name }) => `${name.replace(/-[\w-]{8}$/, '')}-[hash].js`,
    });
    await bundle.close();

    used.forEach((name) => rmSync(join(folder, name)));
    const scripts = output.filter((file) => file.type === 'chunk');
    scripts.forEach(({ fileName, code }) => writeFileSync(join(folder, fileName), code));
    const index = join(folder, 'index.html');
    writeFileSync(index, readFileSync(index, 'utf8').replaceAll(main, scripts.find(({ isEntry }) => isEntry)!.fileName));

    return scripts.find(({ name }) => name === 'account')!.fileName;
}
