import { CoreSitesReadingStrategy } from '../sites/records';
import { convertToElement } from '../utils/dom-html';
import { CoreTextUtils } from '../utils/text';
import { decodeUriPart } from '../utils/text-functions';

/** How an outbox asks what stands in a row's place. */
export interface CoreOutboxQuestion {
    siteId: string;
    readingStrategy: CoreSitesReadingStrategy;
    /** Filters of a site turn words into pictures and links, so texts are compared as they were written. */
    filter?: boolean;
    saveToCache?: boolean;
    /** By the site's clock, in seconds: what was made before need not be told. */
    since?: number;
}

/** Options for reads that ask the site itself what became of something that was sent. */
export const askSite = (siteId: string): CoreOutboxQuestion => ({
    siteId,
    readingStrategy: CoreSitesReadingStrategy.OnlyNetwork,
    filter: false,
    saveToCache: false,
});

/** What somebody has written, and all else by which it can be told from other work: as the device has it, or as a site tells it. */
export interface CoreOutboxWriting {
    /** The id of its author. */
    userId: number | string;
    /**
     * Where it stands and for whom, and whatever else is no text: the course, the group, what it answers, a date. `undefined` in what was
     * sent stands for what the site chooses itself.
     */
    facts?: readonly (string | number | boolean | null | undefined)[];
    /** As HTML. */
    texts: readonly string[];
    /** Its files. A site tells no more of them. */
    files?: readonly { filename?: string; filesize?: number }[];
}

/** Something new that a site has where a row would be. */
export interface CoreOutboxEntry<Answer = unknown> extends CoreOutboxWriting {
    /** A number that grows from entry to entry. */
    id: number;
    /** When it was made, by the site's clock, in seconds; nothing where sites don't tell. Then only `id` says what is new. */
    time: number | undefined;
    /** What the site would have answered if it is the row, as far as that is known. */
    answer?: Answer;
}

/** What a site has where a row would be, beside what the row would be there. */
export interface CoreOutboxCandidates<Answer = unknown> {
    sent: CoreOutboxWriting;
    found: readonly CoreOutboxEntry<Answer>[];
}

/** Whether something on a site is what was sent, to the letter. In doubt it is not: what is there twice people see, what is missing nobody. */
export function isSameWork(sent: CoreOutboxWriting, found: CoreOutboxWriting): boolean {
    const tell = ({ userId, files = [] }: CoreOutboxWriting) =>
        JSON.stringify([String(userId), files.map(({ filename, filesize }) => `${filename}:${filesize}`).sort()]);
    const facts = sent.facts ?? [];

    return (
        tell(sent) === tell(found) &&
        facts.every((fact, index) => fact === undefined || String(fact ?? '') === String(found.facts?.[index] ?? '')) &&
        sent.texts.length === found.texts.length &&
        sent.texts.every((text, index) => isSameText(text, found.texts[index]))
    );
}

/** Whether a site shows a text as it was written, but for what it does to every text that it stores. */
export function isSameText(sent: string, found: string): boolean {
    const shown = toLetter(found).split(FACE);

    // Titles are typed as plain text.
    return [sent, CoreTextUtils.instance.escapeHTML(sent)].some((text) => hasSigns(toLetter(text), shown));
}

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
    const pieces = found.split(PICTURE).map(wordsOf);

    return pieces.length > 1 && [escaped, sent].some((text) => hasSigns(wordsOf(text), pieces));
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

    return [...linked].map(getAddress);
}

/** Where an element leads to, or what it shows. */
function getAddress(element: Element): string {
    const address = decodeUriPart(element.getAttribute('href') ?? element.getAttribute('src') ?? '').trim();
    // Files move from the area of drafts, and their addresses differ from reader to reader.
    const [, file] = /(?:file\.php\/|@@PLUGINFILE@@).*?([^/?#]+)(?:[?#].*)?$/.exec(address) ?? [];

    return file ?? address;
}

/** Writes HTML in one way, however its source is laid out. */
function toLetter(html: string): string {
    const text = writeNodes(convertToElement(html))
        .replace(new RegExp(` ?(</?(?:${BLOCKS})\\b[^>]*>) ?`, 'g'), '$1')
        .trim();

    // Sites put plain texts into paragraphs.
    return /^<p>((?:(?!<p\b).)*)<\/p>$/.exec(text)?.[1] ?? text;
}

function writeNodes(parent: Element): string {
    const escape = (text: string) => CoreTextUtils.instance.escapeHTML(text);

    return [...parent.childNodes]
        .map((node) => {
            if (node.nodeType === Node.TEXT_NODE) {
                return escape((node.textContent ?? '').replace(/\s+/g, ' '));
            }
            if (node.nodeType !== Node.ELEMENT_NODE) {
                return '';
            }
            const element = node as HTMLElement;
            if (element.matches('img.emoticon')) {
                return FACE;
            }
            const content = writeNodes(element);
            if (element.matches(ADDED) || isPlainLink(element)) {
                return content;
            }
            const kept = [getAddress(element), element.style?.cssText].map((value) => (value ? ` "${escape(value)}"` : ''));

            return `<${element.localName}${kept.join('')}>${content}</${element.localName}>`;
        })
        .join('');
}

/** Sites make links of the addresses in a text. */
function isPlainLink(element: Element): boolean {
    const [address, text] = [element.getAttribute('href'), element.textContent].map((value) =>
        value?.trim().replace(/^(https?:\/\/|mailto:)/i, ''),
    );

    return !!address && address === text;
}

/** What sites and their filters put around texts, or parts of them. */
const ADDED = 'a.autolink, .text_to_html, .no-overflow, .nolink, .filter_mathjaxloader_equation';

/** What stands on lines of its own, so that spaces beside it mean nothing. */
const BLOCKS =
    'address|article|aside|blockquote|br|dd|div|dl|dt|figure|h[1-6]|hr|li|ol|p|pre|section|table|tbody|td|th|thead|tr|ul';

/** Stands for a picture in the place of signs such as ":-)". */
const FACE = '\u0001';

/** A picture in the place of signs. */
const PICTURE = /<img\b[^>]*\bclass="[^"]*\bemoticon\b[^>]*>/i;

/** Such signs: ":-)", "8-o", "(n)". */
const SIGNS = /^[!-@[-`{-~]{1,6}(?:[A-Za-z][!-@[-`{-~]{0,2})?$/;
const MAX_SIGNS = 9;

/** Whether a text is made of these pieces, with signs between them. A pattern of a whole text would be too long for browsers. */
function hasSigns(text: string, [first, ...others]: string[]): boolean {
    let ends = text.startsWith(first) ? [first.length] : [];
    for (const piece of others) {
        const starts = ends.flatMap((end) =>
            Array.from({ length: MAX_SIGNS }, (_, index) => end + index + 1).filter((start) =>
                SIGNS.test(text.slice(end, start)),
            ),
        );
        ends = [...new Set(starts)].filter((start) => text.startsWith(piece, start)).map((start) => start + piece.length);
    }

    return ends.includes(text.length);
}
