import { readTitle } from '../../providers/page-text';
import type { AddonModWikiListedPage } from '../../providers/records';

export interface AddonModWikiLetter {
    label: string;
    pages: AddonModWikiListedPage[];
}

/** Sorts pages by title, and puts those together that begin with the same letter, whatever its case and accents. */
export function groupByLetter(pages: AddonModWikiListedPage[], language?: string): AddonModWikiLetter[] {
    const { compare } = new Intl.Collator(language);
    const { compare: compareLetters } = new Intl.Collator(language, { sensitivity: 'base' });
    const letters: AddonModWikiLetter[] = [];
    const sorted = pages.map((page) => ({ page, title: readTitle(page.title).trim() })).sort((a, b) => compare(a.title, b.title));
    for (const { page, title } of sorted) {
        const label = (Array.from(title)[0] ?? '').toLocaleUpperCase(language);
        const current = letters.at(-1);
        if (current && !compareLetters(current.label, label)) {
            current.pages.push(page);
        } else {
            letters.push({ label, pages: [page] });
        }
    }

    return letters;
}
