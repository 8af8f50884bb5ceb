import { OpenElements } from './open';
import { readTags } from './tags';

/**
 * What a text may cost to be read. Browsers take time for every tag by the number of elements that are open around it: a text
 * nested 60,000 deep keeps them busy for 8 seconds, the longest pages of a course come to a tenth of this.
 */
const MAX_COST = 2_000_000;

/** Shorter ones cannot cost so much. */
const ALWAYS_CHEAP = 1000;

/** Neither can fewer tags, whatever they are. */
const FEW_TAGS = 100;

/** Marks that nobody ends are made anew in every paragraph that follows: 7,000 characters of them take 20 seconds. */
const MADE_ANEW = /^(?:b|big|code|em|font|i|s|small|strike|strong|tt|u)$/;

/** Of marks that are the same, browsers repeat no more. */
const MAX_SAME = 3;

/**
 * What an element costs besides, to be drawn: 15,000 pictures, 20,000 headings or 300,000 marks keep a phone busy for half a minute. Of
 * some, each takes time by those before it: 1,000 moving texts or 12,000 quotations keep a fast computer busy for as long.
 */
const DRAWING: [kinds: RegExp, cost: number][] = [
    [/^marquee$/, 10_000],
    [/^(?:audio|embed|iframe|object|video)$/, 2000],
    [/^q$/, 1000],
    [/^img$/, 400],
    [/^(?:del|ins|s|strike|u)$/, 200],
    [/^(?:button|details|h\d|input|option|select|textarea)$/, 100],
];

/** Only in drawings and formulas a tag can end itself: elsewhere, browsers take `<path/>` for one that stays open. */
const DRAWINGS = /^(?:svg|math)$/;

/** What ends them, wherever it stands. */
const ENDS_DRAWING =
    /^(?:b|big|blockquote|body|br|center|code|dd|div|dl|dt|em|embed|font|h\d|head|hr|i|img|li|listing|menu|meta|nobr|ol|p|pre|ruby|s|small|span|strike|strong|sub|sup|table|tt|u|ul|var)$/;

/** What holds HTML inside of them. */
const HOLDS_HTML = /^(?:annotation-xml|desc|foreignobject|mi|mn|mo|ms|mtext|title)$/;

const getDrawingCost = (name: string): number => DRAWING.find(([kinds]) => kinds.test(name))?.[1] ?? 5;

export function isCheapToRead(html: string): boolean {
    if (html.length < ALWAYS_CHEAP || html.split('<', FEW_TAGS).length < FEW_TAGS) {
        return true;
    }
    const open = new OpenElements();
    const marks: { name: string; tag: string; place: ReturnType<OpenElements['getPlace']> }[] = [];
    let cost = 0;
    let isInDrawing = false;
    let heldBy = '';
    for (const read of readTags(html)) {
        if (!read) {
            return false;
        }
        const { endsItself, isEnd, name, tag } = read;
        if (!isEnd && endsItself && (DRAWINGS.test(name) || (isInDrawing && !ENDS_DRAWING.test(name)))) {
            cost += open.length + getDrawingCost(name);
            if (cost > MAX_COST) {
                return false;
            }
            continue;
        }
        // Other tags in there may keep it from ending where it says so.
        const comesBack = isEnd && name === heldBy;
        heldBy = isInDrawing && !isEnd && HOLDS_HTML.test(name) ? name : '';
        isInDrawing = DRAWINGS.test(name) ? !isEnd : comesBack || (isInDrawing && !heldBy && !ENDS_DRAWING.test(name));
        if (isEnd) {
            const last = marks.findLastIndex((mark) => mark.name === name);
            if (last >= 0 && open.reaches(marks[last].place)) {
                marks.splice(last, 1);
            }
            open.end(name);
        } else {
            open.begin(name);
            if (MADE_ANEW.test(name) && marks.filter((mark) => mark.tag === tag).length < MAX_SAME) {
                marks.push({ name, tag, place: open.getPlace() });
            }
        }
        cost += open.length + marks.length ** 2 + (isEnd ? 0 : getDrawingCost(name));
        if (cost > MAX_COST) {
            return false;
        }
    }

    return true;
}

/** To be asked before any text of others is parsed: without its tags one that is too dear costs nothing, and can still be read. */
export function limitCost(html: string): string {
    return isCheapToRead(html) ? html : replaceTags(html, ' ');
}

/**
 * Puts something else in place of each tag. Behind the last ">" nothing is one, and to look for its end from every "<" there would take
 * many seconds.
 */
export function replaceTags(html: string, replacement = ''): string {
    const end = html.lastIndexOf('>') + 1;

    return html.slice(0, end).replace(/<[^>]+>/g, () => replacement) + html.slice(end);
}
