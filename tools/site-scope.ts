// Lists the services and parts that scripts and templates of sites may use, so that nobody has to.
import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { writeChanged } from './write-changed.ts';

const root = join(import.meta.dirname, '..');
const folder = join(root, 'src', 'core', 'compile', 'classes');

/** Services that others are made of: `CoreDbProvider` opens the databases of every account. */
const inner = ['CoreDbProvider', 'CoreSitesFactoryProvider', 'CoreUpdateManagerProvider'];

/** What frames the whole app or covers it. The app has its own, and these would make the first load larger. */
const unwanted =
    /router|ion-(app|tab|tabs|tab-bar|tab-button|nav|nav-link|menu|menu-button|menu-toggle|split-pane|back-button|modal|modal-token|popover|alert|toast|loading|action-sheet)$/;

interface Member {
    path: string;
    name: string;
}

/** Finds what a pattern names, in the sources or in some of their files. */
function findMembers(files: string, pattern: RegExp): Member[] {
    return globSync(files, { cwd: root, exclude: ['**/*.spec.ts', 'src/core/{platform,examples}/**'] })
        .map((file) => file.replaceAll('\\', '/'))
        .sort()
        .flatMap((file) =>
            [...readFileSync(join(root, file), 'utf8').matchAll(pattern)].map(([, name]) => ({
                path: file.replace(/^src\/(.*)\.ts$/, '@$1'),
                name,
            })),
        );
}

const listServices = () =>
    findMembers(
        'src/{providers,core,addon}/**/*.ts',
        /^@Service\(.*\)\nexport class (\w+(?:Provider|Delegate|Helper))\b/gm,
    ).filter(({ name }) => !inner.includes(name));

/** What scripts find in a service besides its own operations, or in another form: a class called like it, with an ending. */
const listOperations = () =>
    findMembers('src/{providers,core,addon}/**/*-for-scripts.ts', /^@Service\(\)\nexport class (\w+ForScripts)\b/gm);

const listParts = () =>
    findMembers(
        'src/**/{components,directives,pipes}.module.ts',
        /^export const (\w+(?:Components|Directives|Pipes)Module) = \[/gm,
    );

function listToolkitParts(): string[] {
    const { exports } = JSON.parse(readFileSync(join(root, 'node_modules', '@ionic', 'angular', 'package.json'), 'utf8'));

    return Object.keys(exports).filter((entry) => entry.startsWith('./ion-') && !unwanted.test(entry));
}

export function writeSiteScope(): void {
    const write = (file: string, lines: string[]) =>
        writeChanged(join(folder, file), ['// Written by tools/site-scope.ts.', ...lines, ''].join('\n'));
    const writeMembers = (file: string, members: Member[]) =>
        write(
            file,
            members.map(({ path, name }) => `export { ${name} } from '${path}';`),
        );
    writeMembers('services.generated.ts', listServices());
    writeMembers('operations.generated.ts', listOperations());
    writeMembers('parts.generated.ts', listParts());
    write(
        'toolkit.generated.ts',
        listToolkitParts().map((entry) => `export * from '@ionic/angular${entry.slice(1)}';`),
    );
}
