import { withoutFileKeys } from '@providers/utils/secrets';

/** How a text is cleaned of what the site cannot store; without it texts stay as they are. */
export type CoreWSTextCleaner = (text: string) => string;

/** These two settings travel as words, and stored answers are found by them. */
const SETTINGS = ['brelvowssettingfilter', 'brelvowssettingfileurl'];

/** Marks a text of which cleaning left nothing. */
const EMPTIED = Symbol('emptied');

function convertValue(name: string, value: unknown, clean?: CoreWSTextCleaner): unknown {
    switch (typeof value) {
        case 'object':
            return value === null ? undefined : (convertValues(value, clean) ?? EMPTIED);
        case 'string': {
            const cleaned = clean ? clean(value) : value;

            // What people copy from a screen may hold a key of theirs.
            return cleaned !== value && !cleaned.trim() ? EMPTIED : withoutFileKeys(cleaned);
        }
        case 'boolean':
            return SETTINGS.includes(name) ? String(value) : value ? '1' : '0';
        case 'number':
            return String(value);
        default:
            return undefined;
    }
}

/** Turns all values into texts, at any depth, and leaves out what has none. Gives null when cleaning left a text empty. */
export function convertValues(data: object, clean?: CoreWSTextCleaner): Record<string, unknown> | unknown[] | null {
    const entries = Object.entries(data)
        .map(([name, value]) => [name, convertValue(name, value, clean)] as const)
        .filter(([, value]) => value !== undefined);
    if (entries.some(([, value]) => value === EMPTIED)) {
        return null;
    }

    return Array.isArray(data) ? entries.map(([, value]) => value) : Object.fromEntries(entries);
}
