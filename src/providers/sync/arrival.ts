import { CoreTextUtils } from '../utils/text';

/**
 * Whether something that a site has says the same as what was being sent to it when its answer got lost.
 *
 * @param sent As it was typed, or HTML.
 * @param found HTML.
 */
export function isSameWriting(sent: string, found: string): boolean {
    // Sites tidy up what they store, so only the words count.
    const wordsOf = (html: string) => CoreTextUtils.instance.cleanTags(html).replace(/<br>|\s+/g, '');
    const escaped = CoreTextUtils.instance.escapeHTML(sent);

    return [escaped, sent].some((text) => wordsOf(text) === wordsOf(found));
}
