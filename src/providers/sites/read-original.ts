import { CoreUtils } from '../utils/utils';

import { CoreSitesReadingStrategy } from './records';

/** What filters add has attributes, so a text without any is still as people wrote it. */
const hasTraces = (text: string | null | undefined): boolean => /<[a-z][^<>]*=/i.test(text ?? '');

/**
 * Reads what a form will write back, as people wrote it. Without the site, and without an older answer of that kind, what is shown
 * serves, unless it would come back with links and pictures in it that nobody wrote: then it fails.
 *
 * @param getTexts Gives the texts of an answer that filters may have changed.
 */
export async function readOriginal<T>(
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

        return shown;
    }
}
