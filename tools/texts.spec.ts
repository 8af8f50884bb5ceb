import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

import { expect, test } from 'vitest';

import { mergeLanguages } from './lang.ts';

/** Names of other things, and beginnings of keys. */
const NO_TEXTS = new Set([
    'core.sidemenu',
    'addon.grades',
    'addon.participants',
    'core.df',
    'core.login.onboarding',
    'addon.messages.type_',
    'addon.calendar.type',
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
