import { countRepeated, limitEffects, MAX_REPEATED } from './effects';

/** An entity may hold others, and so a whole drawing may stand in one word. */
const ENTITIES = /<!ENTITY/i;
const XLINK = 'http://www.w3.org/1999/xlink';
/** Drawings may hold others like that. */
const DEEPEST = 5;

/**
 * Leaves out drawings that are written into the address of a picture and would keep a browser busy for long, as they do in a text. Nobody
 * looks into them otherwise. To be asked before the text enters the page.
 */
export function leaveOutCostlyPictures(text: Element): void {
    for (const element of text.querySelectorAll<HTMLElement>('[src], [poster], [srcset], [background], [style], image')) {
        for (const { name, value } of [...element.attributes]) {
            if (findPictures(element, name, value).some((address) => isCostly(address))) {
                element.removeAttribute(name);
            }
        }
    }
}

function findPictures({ style }: HTMLElement, name: string, value: string): string[] {
    switch (name) {
        case 'style':
            // As the browser has understood it, with quotes around every address.
            return Array.from((style?.cssText ?? '').matchAll(/"(data:(?:[^"\\]|\\.)*)"/gis), ([, address]) =>
                address.replace(/\\(.)/gs, '$1'),
            );
        case 'srcset':
            return value.match(/data:\S+/gi) ?? [];
        default:
            return /^(?:src|poster|background|(?:xlink:)?href)$/.test(name) ? [value] : [];
    }
}

function isCostly(address: string, depth = 0): boolean {
    const [, type = '', data = ''] = /^data:([^,]*),(.*)$/s.exec(URL.parse(address)?.href ?? '') ?? [];
    if (!/^\s*image\/svg/i.test(type)) {
        return false;
    }
    const drawing = read(type, data);
    if (drawing === undefined) {
        // Browsers cannot read it either.
        return false;
    }
    if (ENTITIES.test(drawing) || depth > DEEPEST) {
        return true;
    }
    const root = new DOMParser().parseFromString(drawing, 'image/svg+xml').documentElement;
    const parts = [root, ...root.querySelectorAll('*')];
    for (const part of parts) {
        // In a file of its own, anything may stand in place of "xlink".
        const reference = part.getAttributeNS(XLINK, 'href');
        if (reference && !part.hasAttribute('href')) {
            part.setAttribute('href', reference);
        }
    }

    const written = root.outerHTML;
    limitEffects(root);

    return (
        root.outerHTML !== written ||
        countRepeated(root) > MAX_REPEATED ||
        parts.some((part) => isCostly(part.getAttribute('href') ?? '', depth + 1))
    );
}

function read(type: string, data: string): string | undefined {
    const bytes = data.replace(/#.*$/s, '').replace(/%([\da-f]{2})/gi, (_found, code) => String.fromCharCode(parseInt(code, 16)));
    try {
        return /;\s*base64\s*$/i.test(type) ? atob(bytes) : bytes;
    } catch {
        return undefined;
    }
}
