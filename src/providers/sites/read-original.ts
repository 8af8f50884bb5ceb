import type { FormControl } from '@angular/forms';

import { isSameWriting } from '../sync/arrival';
import { CoreUtils } from '../utils/utils';

import { CoreSitesReadingStrategy } from './records';

/** What filters add has attributes, so a text without any is still as people wrote it. */
const hasTraces = (text: string | null | undefined): boolean => /<[a-z][^<>]*=/i.test(text ?? '');

const onlyShown = new WeakSet<object>();

/**
 * Whether `readOriginal` gave what is shown. A text of that may lack whole languages: it is kept as `shown` with what waits, for
 * `mergeShownText`.
 */
export const isOnlyShown = (answer: object | undefined): boolean => !!answer && onlyShown.has(answer);

/** For what took the place of an original without `readOriginal`. */
export const markOnlyShown = (answer: object): unknown => onlyShown.add(answer);

/**
 * What is to be sent of a text whose form began with what is shown. Gives nothing if the site has more than that, which would be lost.
 *
 * @param original What the site has, as people wrote it.
 */
export function mergeShownText(written: string, shown: string, original: string): string | undefined {
    if (written === shown) {
        return original;
    }

    return [shown, written].some((text) => isSameWriting(text, original)) ? written : undefined;
}

/**
 * What such a form goes on with after it was refused: what the site has, with what was written in the place of what was shown. Where that
 * place cannot be told, both stand there, for the user to choose.
 */
export function joinShownText(written: string, shown: string, original: string): string {
    const merged = mergeShownText(written, shown, original);
    if (merged !== undefined || !/[<{]/.test(original)) {
        return merged ?? written;
    }

    return replaceShown(written, shown, original) ?? `${original} ${written}`;
}

/**
 * Does that in the field of a form. Gives the text with which the field began, if that may still lack languages.
 *
 * @param answer What the site told now, with the original in it.
 */
export function takeOriginal(
    field: FormControl<string | null>,
    shown: string | null,
    answer: object | undefined,
    original: string,
): string | null {
    if (shown === null || isOnlyShown(answer)) {
        return shown;
    }
    field.setValue(joinShownText(field.value ?? '', shown, original));

    return null;
}

function replaceShown(written: string, shown: string, original: string): string | undefined {
    const parts = shown.trim() ? original.split(shown.trim()) : [];
    if (parts.length === 2 && /(^|[>}])\s*$/.test(parts[0]) && /^\s*($|[<{])/.test(parts[1])) {
        return parts.join(written);
    }
    // The languages may stand within a paragraph that all of them share.
    const [before, after] = [unwrap(shown), unwrap(written)];

    return before && after?.tag === before.tag ? replaceShown(after.content, before.content, original) : undefined;
}

/** Takes the outer tag off HTML that is one element, without another of its kind in it. */
function unwrap(html: string): { tag: string; content: string } | undefined {
    const [, tag, name, content] = /^(<(\w+)[^<>]*>)(.*)<\/\2>$/s.exec(html.trim()) ?? [];

    return content === undefined || content.includes(`</${name}>`) ? undefined : { tag, content };
}

/**
 * Reads what a form will write back, as people wrote it. Without the site, and without an older answer of that kind, what is shown
 * serves, unless it would come back with links and pictures in it that nobody wrote: then it fails.
 *
 * @param getTexts Gives the texts of an answer that filters may have changed.
 */
export async function readOriginal<T extends object>(
    read: (readingStrategy: CoreSitesReadingStrategy) => Promise<T>,
    getTexts: (answer: T) => (string | null | undefined)[],
): Promise<T> {
    try {
        return await read(CoreSitesReadingStrategy.Original);
    } catch (error) {
        const shown = CoreUtils.instance.isWebServiceError(error)
            ? undefined
            : await read(CoreSitesReadingStrategy.PreferCache).catch(() => undefined);
        if (shown === undefined || getTexts(shown).some(hasTraces)) {
            throw error;
        }

        onlyShown.add(shown);

        return shown;
    }
}
