// Lists the modules of all features, so that nobody has to.
import { globSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { writeChanged } from './write-changed.ts';

const root = join(import.meta.dirname, '..');
const target = join(root, 'src', 'app', 'features.generated.ts');

/** Those that come another way: with the first load, or with one edition only. */
const apart = ['src/core/platform', 'src/core/login', 'src/core/examples'];

/** A feature is a folder with a module of the same name: `page/page.module.ts`. */
export function listFeatures(): { path: string; name: string }[] {
    return globSync('src/{core,addon}/**/*.module.ts', { cwd: root })
        .map((file) => file.replaceAll('\\', '/'))
        .filter((file) => basename(dirname(file)) === basename(file, '.module.ts') && !apart.includes(dirname(file)))
        .sort()
        .flatMap((file) => {
            // Some only list services.
            const name = /@NgModule\([^]*?\bexport class (\w+)/.exec(readFileSync(join(root, file), 'utf8'))?.[1];

            return name ? [{ path: file.replace(/^src\/(.*)\.ts$/, '@$1'), name }] : [];
        });
}

export function writeFeatures(): void {
    const features = listFeatures();
    const lines = [
        ...features.map(({ path, name }) => `import { ${name} } from '${path}';`),
        '',
        '/** All features that lie in the folders of the app. Written by tools/features.ts. */',
        `export const features = [${features.map(({ name }) => name).join(', ')}];`,
        '',
    ];
    writeChanged(target, lines.join('\n'));
}
