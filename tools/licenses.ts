// Lists the packages that the app is made of, for its page about them. Every version of the app has a list of its own.
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { writeChanged } from './write-changed.ts';

const root = join(import.meta.dirname, '..');

interface Package {
    name: string;
    version: string;
    license?: string;
    author?: string | { name?: string; email?: string };
    repository?: string | { url: string };
    homepage?: string;
    dependencies?: Record<string, string>;
}

function readPackage(file: string): Package {
    return JSON.parse(readFileSync(file, 'utf8'));
}

/** The folder of a package, as another one finds it that needs it. */
function findPackage(name: string, from: string): string | undefined {
    const folder = join(from, 'node_modules', name);
    if (existsSync(join(folder, 'package.json'))) {
        return folder;
    }

    return from === dirname(from) ? undefined : findPackage(name, dirname(from));
}

function collectPackages(folder: string, found = new Map<string, Package>()): Map<string, Package> {
    for (const name of Object.keys(readPackage(join(folder, 'package.json')).dependencies ?? {})) {
        const dependency = findPackage(name, folder);
        if (dependency && !found.has(dependency)) {
            found.set(dependency, readPackage(join(dependency, 'package.json')));
            collectPackages(dependency, found);
        }
    }

    return found;
}

function describe({ license, author, repository, homepage }: Package): Record<string, string | undefined> {
    const [, name, email] = /^([^<(]*)(?:<([^>]*)>)?/.exec(typeof author === 'string' ? author : '') ?? [];
    const address = typeof repository === 'string' ? repository : repository?.url;
    const web = address?.replace(/^git\+/, '').replace(/\.git$/, '');

    return {
        licenses: license,
        repository: web && /^(https?|git):\/\//.test(web) ? web : undefined,
        publisher: typeof author === 'object' ? author.name : name?.trim() || undefined,
        email: typeof author === 'object' ? author.email : email,
        url: homepage,
    };
}

export function writeLicenses(): void {
    const [, version] = /versionname: '([^']+)'/.exec(readFileSync(join(root, 'src', 'config', 'base.ts'), 'utf8'))!;
    const packages = [...collectPackages(root).values()].sort((a, b) => a.name.localeCompare(b.name, 'en'));
    const list = Object.fromEntries(packages.map((record) => [`${record.name}@${record.version}`, describe(record)]));
    const segment = version.includes('-') ? 'integration' : `v${version}`;
    writeChanged(join(root, '.cache', 'licenses', segment, 'licenses.json'), JSON.stringify(list));
}
