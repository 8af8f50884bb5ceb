import { CoreTextUtils } from '../utils/text';

/** How far the clocks of device and site may lie apart, in seconds. */
const CLOCK_DIFFERENCE = 10 * 60;

/** What somebody wrote, and when, in seconds. */
interface Writing {
    text: string;
    time: number;
}

/**
 * Whether something that a site has is what was being sent to it when its answer got lost.
 *
 * @param sent As it was typed, or HTML.
 * @param found HTML.
 */
export function isSameWriting(sent: Writing, found: Writing): boolean {
    // Sites tidy up what they store, so only the words count.
    const wordsOf = (html: string) => CoreTextUtils.instance.cleanTags(html).replace(/<br>|\s+/g, '');
    const escaped = CoreTextUtils.instance.escapeHTML(sent.text);

    return (
        found.time >= sent.time - CLOCK_DIFFERENCE && [escaped, sent.text].some((text) => wordsOf(text) === wordsOf(found.text))
    );
}
