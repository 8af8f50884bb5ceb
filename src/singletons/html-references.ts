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

const SVG = 'http://www.w3.org/2000/svg';

function changeIds(element: Element, name: string, value: string, change: (id: string) => string): string {
    if (ID_LISTS.has(name)) {
        return name === 'id' ? change(value) : value.replace(/\S+/g, change);
    }
    if (element.namespaceURI !== SVG) {
        // A link names its place as its author did: whoever follows it knows the prefix.
        return value;
    }

    return /^(?:xlink:)?href$/.test(name) && element.localName !== 'a'
        ? value.replace(/^(\s*#)(.+)/, (_found, hash, id) => hash + change(id))
        : value.replace(DRAWING_REFERENCE, (_found, start, id) => start + change(id));
}

export function addIdPrefix(element: Element, name: string, value: string): string {
    return changeIds(element, name, value, (id) => (!id || id.startsWith(ID_PREFIX) ? id : ID_PREFIX + id));
}

export function removeIdPrefix(element: Element, name: string, value: string): string {
    return changeIds(element, name, value, (id) => (id.startsWith(ID_PREFIX) ? id.slice(ID_PREFIX.length) : id));
}

/** The place that a link `#fragment` in a text leads to: in the same text, or else in another one of the page. */
export function findTextTarget(link: Element, fragment: string): Element | null {
    const name = CSS.escape(fragment);
    const selector = `[id="${ID_PREFIX}${name}"], [id="${name}"], a[name="${name}"]`;
    const text = link.closest('core-format-text');
    const page = link.closest('ion-content') ?? link.ownerDocument;

    return name ? (text?.querySelector(selector) ?? page.querySelector(selector)) : null;
}
