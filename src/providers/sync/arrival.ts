import { CoreSitesReadingStrategy } from '../sites/records';
import { convertToElement } from '../utils/dom-html';
import { CoreTextUtils } from '../utils/text';
import { decodeUriPart, escapeForRegex } from '../utils/text-functions';

/** How an outbox asks what stands in a row's place. */
export interface CoreOutboxQuestion {
    siteId: string;
    readingStrategy: CoreSitesReadingStrategy;
    /** Filters of a site turn words into pictures and links, so texts are compared as they were written. */
    filter?: boolean;
    saveToCache?: boolean;
}

/** Options for reads that ask the site itself what became of something that was sent. */
export const askSite = (siteId: string): CoreOutboxQuestion => ({
    siteId,
    readingStrategy: CoreSitesReadingStrategy.OnlyNetwork,
    filter: false,
    saveToCache: false,
});

/** Whether two values say the same number, or the same text: sites write 52.50 for 52.5, and 4.00000 for 4. */
export function isSameValue(sent: unknown, found: unknown): boolean {
    const [one, other] = [sent, found].map((value) => String(value ?? '').trim());

    return one === other || (one !== '' && other !== '' && Number(one) === Number(other));
}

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
    if ([escaped, sent].some((text) => wordsOf(text) === wordsOf(found))) {
        return true;
    }
    // Where a site cannot be asked for a text as it was written, its filters have made pictures of signs such as ":-)".
    const pieces = found.split(PICTURE).map((piece) => escapeForRegex(wordsOf(piece)));
    const shown = new RegExp(`^${pieces.join(SIGNS)}$`);

    return pieces.length > 1 && [escaped, sent].some((text) => shown.test(wordsOf(text)));
}

/**
 * Whether such texts have the same links, pictures and recordings too. What brings about a state is corrected at times without another
 * word, while new texts need no such care.
 */
export function hasSameLinks(sent: string, found: string): boolean {
    return getAddresses(sent).join('\n') === getAddresses(found).join('\n');
}

function getAddresses(html: string): string[] {
    // Filters add these of their own accord.
    const linked = convertToElement(html).querySelectorAll('a[href]:not(.autolink), [src]:not(.emoticon)');

    return [...linked].map((element) => {
        const address = decodeUriPart(element.getAttribute('href') ?? element.getAttribute('src') ?? '').trim();
        // Files move from the area of drafts, and their addresses differ from reader to reader.
        const [, file] = /(?:file\.php\/|@@PLUGINFILE@@).*?([^/?#]+)(?:[?#].*)?$/.exec(address) ?? [];

        return file ?? address;
    });
}

/** A picture in the place of signs. */
const PICTURE = /<img\b[^>]*\bclass="[^"]*\bemoticon\b[^>]*>/i;

/** Such signs: ":-)", "8-o", "(n)". */
const SIGNS = '[!-@[-`{-~]{1,6}(?:[A-Za-z][!-@[-`{-~]{0,2})?';
