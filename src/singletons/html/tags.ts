export interface HtmlTag {
    /** In small letters. */
    name: string;
    isEnd: boolean;
    /** Whether it says that nothing is in it: `<path/>`. */
    endsItself: boolean;
    /** As it was written, without the ">". */
    tag: string;
}

/** What browsers look at: a tag, a comment, or what they take for one. */
const NEXT = /<(?:[!?]|\/(?![a-z])|(\/?)([a-z][^\t\n\f\r />]*))/gi;

/** An attribute, or what stands between two. Only behind a "=" a quotation mark hides the end of the tag. */
const ATTRIBUTE =
    /[\t\n\f\r /]+|[^\t\n\f\r />][^\t\n\f\r />=]*(?:[\t\n\f\r ]*=[\t\n\f\r ]*(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|[^\t\n\f\r "'>][^\t\n\f\r >]*)?)?/y;

/** Browsers see nothing in these but their own end; in drawings, they are like all others. */
const HOLDS_TEXT = /^(?:iframe|noembed|noframes|plaintext|script|style|textarea|title|xmp)$/;

/**
 * Scripts and styles often stand in these, which hide the same in a drawing. Behind a tag that is not sure: it may end the drawing, or
 * hold what looks like their beginning.
 */
const HIDDEN_ANYWHERE = /^(?:[^<]*(?:<!--(?!-?>)[^]*?--!?>|<!\[CDATA\[[^]*?\]\]>))+/;

/** Around the page itself, browsers take time for every comment by those before it: 60,000 keep them busy for 8 seconds. */
const MAX_COMMENTS = 10_000;

/** So many tags in such texts do no harm in a drawing. */
const MAX_UNCLEAR = 100;

/**
 * The tags that a browser sees, without those in comments, attributes and texts. Gives nothing where too much depends on whether it
 * stands in a drawing, and where there are too many comments.
 */
export function* readTags(html: string): Generator<HtmlTag | undefined> {
    const next = new RegExp(NEXT);
    let hasDrawing = false;
    let unclear = 0;
    let comments = 0;
    for (let found = next.exec(html); found; found = next.exec(html)) {
        const [, slash, written] = found;
        if (!written) {
            if (++comments > MAX_COMMENTS) {
                yield undefined;
            }
            next.lastIndex = findEndOfComment(html, found.index);
            if (hasDrawing && html.startsWith('<![CDATA[', found.index)) {
                const end = html.indexOf(']]>', found.index);
                if (end < 0 || end + 3 !== next.lastIndex) {
                    yield undefined;
                }
            }
            continue;
        }
        const { end, endsItself } = findEndOfTag(html, next.lastIndex);
        if (end >= html.length) {
            return;
        }
        next.lastIndex = end + 1;
        const name = written.toLowerCase();
        yield { name, isEnd: !!slash, endsItself, tag: html.slice(found.index, end) };
        hasDrawing ||= name === 'svg' || name === 'math';
        if (!slash && HOLDS_TEXT.test(name)) {
            const begin = next.lastIndex;
            next.lastIndex = findEndOfText(html, begin, name);
            const content = hasDrawing ? html.slice(begin, next.lastIndex).replace(HIDDEN_ANYWHERE, '') : '';
            unclear += content.match(/<[a-z/?]/gi)?.length ?? 0;
            if (unclear > MAX_UNCLEAR || content.includes('<!')) {
                yield undefined;
            }
        }
    }
}

function findEndOfComment(html: string, start: number): number {
    if (!html.startsWith('<!--', start) || /^-?>/.test(html.slice(start + 4, start + 6))) {
        return html.indexOf('>', start) + 1 || html.length;
    }
    const end = /--!?>/g;
    end.lastIndex = start + 4;

    return end.exec(html) ? end.lastIndex : html.length;
}

function findEndOfTag(html: string, start: number): { end: number; endsItself: boolean } {
    if (html[start] === '>') {
        return { end: start, endsItself: false };
    }
    const first = html.indexOf('>', start);
    const attributes = html.slice(start, first);
    const endsItself = attributes.endsWith('/');
    if (first >= 0 && !/["']/.test(attributes) && !(endsItself && attributes.includes('='))) {
        return { end: first, endsItself };
    }
    let end = start;
    let last = start;
    ATTRIBUTE.lastIndex = start;
    while (ATTRIBUTE.test(html)) {
        last = end;
        end = ATTRIBUTE.lastIndex;
    }

    return { end, endsItself: /^[\t\n\f\r /]*\/$/.test(html.slice(last, end)) };
}

function findEndOfText(html: string, start: number, name: string): number {
    const end = new RegExp(`</${name}[\\t\\n\\f\\r />]`, 'gi');
    end.lastIndex = start;

    return (name !== 'plaintext' && end.exec(html)?.index) || html.length;
}
