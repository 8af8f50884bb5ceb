import type { CoreListPart, CoreListPlace } from '@classes/paged-list';

import type { AddonModGlossaryBrowseMode } from '../providers/browse-modes';
import { AddonModGlossaryProvider } from '../providers/glossary';
import type { AddonModGlossaryEntries, AddonModGlossaryEntry, AddonModGlossaryListing } from '../providers/records';

/**
 * What a list of all entries reads: first those that the site lists, then those that it leaves out, such as what has no category.
 *
 * @param read Reads a page of one of the two lists.
 */
export function createBrowser(
    mode: AddonModGlossaryBrowseMode,
    read: (listing: AddonModGlossaryListing, page: number) => Promise<AddonModGlossaryEntries>,
): (place: CoreListPlace) => Promise<CoreListPart<AddonModGlossaryEntry>> {
    const countPages = ({ count }: AddonModGlossaryEntries) => Math.ceil(Number(count) / AddonModGlossaryProvider.LIMIT_ENTRIES);
    /** How many pages the first list has. Those of the rest follow. */
    let pages = 1;

    return async ({ page }) => {
        const { rest } = mode;
        if (page < pages || !page || !rest) {
            const first = await read(mode, page);
            pages = countPages(first);
            if (first.entries.length || !rest) {
                return { entries: first.entries, canLoadMore: page + 1 < pages || !!rest };
            }
        }
        const others = await read(rest, page - pages);

        return { entries: others.entries, canLoadMore: page - pages + 1 < countPages(others) };
    };
}
