import { globSync, readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';

import { expect, test } from 'vitest';

import { mergeLanguages, readTranslations } from './lang.ts';

/** Names of other things, and beginnings of keys. */
const NO_TEXTS = new Set([
    'core.sidemenu',
    'addon.grades',
    'addon.participants',
    'core.df',
    'core.login.onboarding',
    'addon.messages.type_',
    'addon.calendar.type',
    'addon.mod_workshop.switchphase',
]);

const root = join(import.meta.dirname, '..');

test('every text that the code names by its whole key is there', () => {
    const texts = mergeLanguages()['en'];
    const files = globSync('src/**/*.{ts,html}', { cwd: root }).filter((file) => !/\.spec\.ts$|[\\/]testing[\\/]/.test(file));
    const keys = Object.keys(texts);
    const isKnown = (key: string) => NO_TEXTS.has(key) || keys.some((known) => known === key || known.startsWith(`${key}.`));
    const missing = files.flatMap((file) => {
        const code = readFileSync(join(root, file), 'utf8');
        // Without the comments, which may give examples.
        const found = code.replace(/\/\*[\s\S]*?\*\/|^\s*\/\/.*$/gm, '').matchAll(/(['"`])((?:core|addon)(?:\.[a-z0-9_]+)+)\1/g);

        return [...found].map(([, , key]) => key).filter((key) => !isKnown(key));
    });
    expect([...new Set(missing)]).toEqual([]);
});

test('texts that are known by their names are there', () => {
    const texts = mergeLanguages()['en'];
    // Lists of activities are called by these.
    const titles = globSync('src/addon/mod/!(label)/*.module.ts', { cwd: root }).map(
        (file) => `addon.mod_${basename(dirname(file))}.modulenameplural`,
    );
    const usedByPlugins = ['core.allgroups', 'core.user'];
    expect(titles).not.toEqual([]);
    expect([...titles, ...usedByPlugins].filter((key) => !texts[key])).toEqual([]);
});

/** What a text must not lose on its way into another language: placeholders and tags. */
const partsOf = (text: string): string[] =>
    [...new Set(text.match(/{{[^{}]*}}|<\/?\w+/g))].map((part) => part.replaceAll(' ', '')).sort();

/** Numbers for which languages tell forms apart; those of millions, as in French, have no form of their own here. */
const NUMBERS = [...Array(201).keys(), 1.5];

test('what is written for other languages fits the English texts', () => {
    const tables = mergeLanguages();
    const translations = readTranslations();
    const english = tables['en'];
    const made = new Set(Object.keys(tables['fi']).filter((key) => !Object.hasOwn(translations['fi'] ?? {}, key)));
    const faults: string[] = [];
    for (const [language, texts] of Object.entries(translations)) {
        const rules = new Intl.PluralRules([language, 'en']);
        const kinds = [...new Set(NUMBERS.map((number) => rules.select(number)))];
        const categories: string[] = rules.resolvedOptions().pluralCategories;
        for (const [key, text] of Object.entries(texts)) {
            const say = (fault: string) => faults.push(`${language} ${key}: ${fault}`);
            const source = english[key];
            if (!source) {
                if (!made.has(key) && key !== 'core.parentlanguage') {
                    say('the app has no such text');
                }
                continue;
            }
            const forms = typeof text === 'string' ? { other: text } : text;
            const missing = typeof text === 'string' ? [] : kinds.filter((kind) => !forms[kind]);
            if (missing.length) {
                say(`no form for ${missing.join(', ')}`);
            }
            const strays = Object.keys(forms).filter((form) => !categories.includes(form));
            if (strays.length) {
                say(`no plural form: ${strays.join(', ')}`);
            }
            const wanted = partsOf(typeof source === 'string' ? source : source['other']!);
            if (partsOf(forms['other'] ?? '').join() !== wanted.join()) {
                say(`must hold ${wanted.join(' ') || 'no placeholder or tag'}`);
            }
        }
    }
    expect(faults).toEqual([]);
});
