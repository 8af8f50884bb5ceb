// Merges the texts that lie beside the features into one file for each language.
import { existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';

import { languages } from '../src/config/languages.ts';
import { countryTexts } from './countries.ts';
import { formatTexts } from './formats.ts';

const root = join(import.meta.dirname, '..');
const target = join(root, '.cache', 'lang');

/** `src/core/login/lang` holds `core.login.*`, `src/addon/mod/page/lang` holds `addon.mod_page.*`, `src/lang` holds `core.*`. */
export function prefixOf(folder: string): string {
    const parts = folder.split('/').slice(1, -1);
    if (parts[0] === 'addon') {
        return `addon.${parts.slice(1).join('_')}.`;
    }

    return parts.length ? `${parts.join('.')}.` : 'core.';
}

export function mergeLanguages(): Record<string, Record<string, string>> {
    const tables: Record<string, Record<string, string>> = Object.fromEntries(
        Object.keys(languages).map((code) => [code, { ...countryTexts(code), ...formatTexts(code) }]),
    );

    for (const file of globSync('src/**/lang/*.json', { cwd: root }).sort()) {
        const path = file.replaceAll('\\', '/');
        const code = basename(path, '.json');
        const prefix = prefixOf(path.slice(0, path.lastIndexOf('/')));
        const texts: Record<string, string> = JSON.parse(readFileSync(join(root, path), 'utf8'));
        if (!tables[code]) {
            throw new Error(`${path}: the app does not offer the language '${code}'.`);
        }
        for (const [key, text] of Object.entries(texts)) {
            tables[code][prefix + key] = text;
        }
    }

    return tables;
}

/** Writes the merged tables to where the build takes them from. */
export function writeLanguages(): void {
    mkdirSync(target, { recursive: true });
    for (const [code, table] of Object.entries(mergeLanguages())) {
        const file = join(target, `${code}.json`);
        const text = JSON.stringify(table);
        // An untouched file keeps its time, so that a watching build stays quiet.
        if (!existsSync(file) || readFileSync(file, 'utf8') !== text) {
            writeFileSync(file, text);
        }
    }
}

if (import.meta.main) {
    writeLanguages();
}
