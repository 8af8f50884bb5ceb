import SparkMD5 from 'spark-md5';

/**
 * Ids of a text stand beside those of the app and of other texts, and every one becomes a member of `window`. So they get a
 * prefix, and whatever refers to them inside the text gets it too.
 */
export const ID_PREFIX = 'qltext-';

/** Attributes that hold ids, separated by blanks. */
const ID_LISTS = new Set([
    'aria-activedescendant',
    'aria-controls',
    'aria-describedby',
    'aria-details',
    'aria-errormessage',
    'aria-flowto',
    'aria-labelledby',
    'aria-owns',
    'for',
    'headers',
    'id',
    'list',
]);

/** How drawings refer to their gradients, masks and the like. */
const DRAWING_REFERENCE = /(url\(\s*["']?#)([^"')]+)/g;

/** What links and screen readers get to by its id. All else in a drawing is there for the drawing. */
const REACHED_FROM_OUTSIDE = /^(?:desc|svg|title)$/;

const SVG = 'http://www.w3.org/2000/svg';

/** Nobody else can write it, so that no text reaches the parts of another's drawings. */
const DRAWING_PREFIX = `${ID_PREFIX}${crypto.getRandomValues(new Uint32Array(1))[0].toString(36)}-`;
const PREFIX = new RegExp(`^(?:${DRAWING_PREFIX}\\w+-|${ID_PREFIX})`);

/** Names the drawings of a text, each time alike. */
export const nameDrawings = (html: string): string => `${DRAWING_PREFIX}${SparkMD5.hash(html)}-`;

function changeIds(element: Element, name: string, value: string, change: (id: string) => string, changePart = change): string {
    const isInDrawing = element.namespaceURI === SVG;
    if (ID_LISTS.has(name)) {
        return name === 'id'
            ? (isInDrawing && !REACHED_FROM_OUTSIDE.test(element.localName) ? changePart : change)(value)
            : value.replace(/\S+/g, change);
    }
    if (!isInDrawing && name !== 'style') {
        // A link names its place as its author did: whoever follows it knows the prefix.
        return value;
    }

    // Browsers read on over a line break.
    return /^(?:xlink:)?href$/.test(name) && element.localName !== 'a'
        ? value.replace(/^(\s*#)([^]+)/, (_found, hash, id) => hash + changePart(id))
        : value.replace(DRAWING_REFERENCE, (_found, start, id) => start + changePart(id));
}

/** @param drawings From `nameDrawings`. */
export function addIdPrefix(element: Element, name: string, value: string, drawings: string): string {
    const add = (prefix: string, known: string) => (id: string) => (!id || id.startsWith(known) ? id : prefix + id);

    return changeIds(element, name, value, add(ID_PREFIX, ID_PREFIX), add(drawings, DRAWING_PREFIX));
}

export function removeIdPrefix(element: Element, name: string, value: string): string {
    return changeIds(element, name, value, (id) => id.replace(PREFIX, ''));
}

/** The place that a link `#fragment` in a text leads to: in the same text, or else in another one of the page. */
export function findTextTarget(link: Element, fragment: string): Element | null {
    const name = CSS.escape(fragment);
    const selector = `[id="${ID_PREFIX}${name}"], [id="${name}"], a[name="${name}"]`;
    const text = link.closest('core-format-text');
    const page = link.closest('ion-content') ?? link.ownerDocument;

    return name ? (text?.querySelector(selector) ?? page.querySelector(selector)) : null;
}
