/** The longest pages of a course have a tenth of this. */
const MAX_TAGS = 300_000;

/** Shorter than this, no text has so many. */
const FEW = MAX_TAGS * '<b>'.length;

/** A text with more tags than a browser can draw in any time that people wait for is shown without them: it can still be read. */
export function limitTags(html: string): string {
    return html.length > FEW && html.split('<', MAX_TAGS + 2).length > MAX_TAGS + 1 ? replaceTags(html, ' ') : html;
}

/**
 * Puts something else in place of each tag. Behind the last ">" nothing is one, and to look for its end from every "<" there would take
 * many seconds.
 */
export function replaceTags(html: string, replacement = ''): string {
    const end = html.lastIndexOf('>') + 1;

    return html.slice(0, end).replace(/<[^>]+>/g, () => replacement) + html.slice(end);
}
