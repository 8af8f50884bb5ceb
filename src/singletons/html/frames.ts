/**
 * Firefox lets any window replace the one around its opener. So there the limits hold for what a frame opens too, although pages
 * that keep to themselves then refuse to be opened.
 */
const isOpenerInDanger = 'mozInnerScreenX' in globalThis;

/** What films and exercises of other sites need. A page may not take the place of the app, whatever is tapped in it. */
export const FRAME_RIGHTS = [
    'allow-downloads',
    'allow-forms',
    'allow-popups',
    ...(isOpenerInDanger ? [] : ['allow-popups-to-escape-sandbox']),
    'allow-presentation',
    'allow-same-origin',
    'allow-scripts',
];

/** Abilities that a page may use inside the app. What users granted to the app otherwise is not meant for others. */
const FRAME_ABILITIES = /^\s*(?:autoplay|encrypted-media|fullscreen|picture-in-picture)\b/;

/** Elements that become members of `document` by their name, where they would hide its own. */
const NAMED = ['EMBED', 'IFRAME', 'IMG', 'OBJECT'];

/** What may be changed in them for as long as a text is shown. */
const CHANGED = ['allow', 'data', 'name', 'sandbox', 'src'];

const ABSENT = '(none)';

/** Attributes that begin like this hold what the author wrote. */
export const AUTHORED_PREFIX = 'data-authored-';

const authored = (name: string) => AUTHORED_PREFIX + name;

/** Changes an attribute so that `restoreEmbedded` can take it back. */
function change(element: Element, name: string, value: string | null): void {
    const before = element.getAttribute(name);
    if (before === value) {
        return;
    }
    if (!element.hasAttribute(authored(name))) {
        element.setAttribute(authored(name), before ?? ABSENT);
    }
    if (value === null) {
        element.removeAttribute(name);
    } else {
        element.setAttribute(name, value);
    }
}

/**
 * A path in a text is one of the author's site, and browsers would look for it at the app. So it waits beside the attribute for whoever
 * knows the site.
 *
 * @returns Whether the address is one.
 */
export function putPathAside(element: Element, name: string, address: string): boolean {
    const isPath = /^(?![\s\\/]*[\\/]{2})[^:?#]+(?:[?#]|$)/.test(address);
    if (isPath) {
        element.setAttribute(authored(name), address);
    }

    return isPath;
}

/** The path that a frame of a cleaned text leads to. */
export const getFramePath = (frame: Element): string | null =>
    frame.getAttribute('src') ? null : frame.getAttribute(authored('src'));

/** Keeps what a text embeds in its place, also if the author asked for more. */
export function confineEmbedded(element: Element): void {
    const tag = element.nodeName.toUpperCase();
    if (NAMED.includes(tag)) {
        change(element, 'name', null);
    }
    if (tag === 'IFRAME') {
        const wanted = element.getAttribute('sandbox')?.toLowerCase().split(/\s+/);
        change(element, 'sandbox', FRAME_RIGHTS.filter((right) => wanted?.includes(right) ?? true).join(' '));

        const abilities = element.getAttribute('allow')?.split(';') ?? [];
        const harmless = abilities.filter((ability) => FRAME_ABILITIES.test(ability));
        if (harmless.length < abilities.length) {
            change(element, 'allow', harmless.join(';').trim());
        }
    } else if (tag === 'OBJECT' || tag === 'EMBED') {
        // The page in it could replace the app, and there is no sandbox for these. Whoever shows the text puts a frame there.
        change(element, tag === 'OBJECT' ? 'data' : 'src', null);
    }
}

/** The address that an `object` or `embed` of a cleaned text had. */
export function getObjectAddress(element: Element): string | null {
    const address = element.getAttribute(authored(element.nodeName.toUpperCase() === 'OBJECT' ? 'data' : 'src'));

    return address === ABSENT ? null : address;
}

/** Gives embedded elements the attributes that their author wrote. */
export function restoreEmbedded(element: Element): void {
    if (!NAMED.includes(element.nodeName.toUpperCase())) {
        return;
    }
    for (const name of CHANGED) {
        const value = element.getAttribute(authored(name));
        element.removeAttribute(authored(name));
        if (value === ABSENT) {
            element.removeAttribute(name);
        } else if (value !== null) {
            element.setAttribute(name, value);
        }
    }
}
