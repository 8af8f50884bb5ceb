// Merges the texts that lie beside the features into one file for each language.
import { globSync, readFileSync } from 'node:fs';
import { basename, join } from 'node:path';

import { languages } from '../src/config/languages.ts';
import { countryTexts } from './countries.ts';
import { formatTexts } from './formats.ts';
import { timeTexts } from './time-texts.ts';
import { writeChanged } from './write-changed.ts';

const root = join(import.meta.dirname, '..');
type Table = Record<string, string | Record<string, string>>;

/** Where the merged tables lie, one file for each language. */
export const languageFolder = join(root, '.cache', 'lang');

/** `src/core/login/lang` holds `core.login.*`, `src/addon/mod/page/lang` holds `addon.mod_page.*`, `src/lang` holds `core.*`. */
export function prefixOf(folder: string): string {
    const parts = folder.split('/').slice(1, -1);
    if (parts[0] === 'addon') {
        return `addon.${parts.slice(1).join('_')}.`;
    }

    return parts.length ? `${parts.join('.')}.` : 'core.';
}

/** What somebody wrote for a language other than English, with full keys. */
export function readTranslations(): Record<string, Table> {
    const files = globSync('src/translations/*.json', { cwd: root });

    return Object.fromEntries(files.map((file) => [basename(file, '.json'), JSON.parse(readFileSync(join(root, file), 'utf8'))]));
}

const makeTexts = (code: string): Table => ({ ...countryTexts(code), ...formatTexts(code), ...timeTexts(code) });

/** A variant of a language says only what its parent says otherwise, or what somebody wrote for the parent would be lost. */
function startTable(code: string, written: Table = {}): Table {
    const parent = written['core.parentlanguage'];
    const known = typeof parent === 'string' && parent ? makeTexts(parent) : {};
    const made = Object.entries(makeTexts(code)).filter(([key, text]) => JSON.stringify(known[key]) !== JSON.stringify(text));

    return { ...Object.fromEntries(made), ...written };
}

export function mergeLanguages(): Record<string, Table> {
    const translations = readTranslations();
    const unknown = Object.keys(translations).find((code) => !Object.hasOwn(languages, code));
    if (unknown) {
        throw new Error(`src/translations/${unknown}.json: the app does not offer this language.`);
    }
    const tables = Object.fromEntries(Object.keys(languages).map((code) => [code, startTable(code, translations[code])]));

    for (const file of globSync('src/**/lang/*.json', { cwd: root }).sort()) {
        const path = file.replaceAll('\\', '/');
        const code = basename(path, '.json');
        const prefix = prefixOf(path.slice(0, path.lastIndexOf('/')));
        const texts: Table = JSON.parse(readFileSync(join(root, path), 'utf8'));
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
    for (const [code, table] of Object.entries(mergeLanguages())) {
        writeChanged(join(languageFolder, `${code}.json`), JSON.stringify(table));
    }
}

if (import.meta.main) {
    void import('./collect.ts').then(({ collect }) => collect());
}
