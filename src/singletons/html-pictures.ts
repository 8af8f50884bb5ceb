import { limitDrawings } from './html-drawings';
import { limitStyles } from './html-styles';

/** What could hide the rest of a drawing, or change it later: words that stand for others, style sheets elsewhere, and movements. */
const UNCLEAR = /<!ENTITY|<\?xml-stylesheet|<(?:[\w-]+:)?(?:animate|link|set)\b/i;

/** What a style sheet could say of all parts at once, also of those inside the parts that it refers to. */
const COSTLY = /\\|@import|clip-path|column|dash|filter|marker|mask|shadow|text-stroke|var\(|url\(\s*["']?#([^"')]+)/gi;

/** An address that loads nothing. */
const NOTHING = 'data:,';

/**
 * Leaves out of drawings that are written into the address of a picture what would keep a browser busy for long, as in a text. To be asked
 * before the text enters the page.
 */
export function limitPictures(text: Element): void {
    for (const element of text.querySelectorAll<HTMLElement>('[src], [poster], [srcset], [background], [style], image')) {
        for (const attribute of element.attributes) {
            const limited = limitValue(element, attribute);
            if (limited !== attribute.value) {
                attribute.value = limited;
            }
        }
    }
}

function limitValue({ style }: HTMLElement, { localName, value }: Attr): string {
    switch (localName) {
        case 'style':
            // As the browser has understood it, with quotes around every address.
            return /data:|\\/i.test(value)
                ? (style?.cssText ?? '').replace(
                      /"(data:(?:[^"\\]|\\.)*)"/gis,
                      (_, address: string) => `"${limitPicture(address.replace(/\\(.)/gs, '$1'))}"`,
                  )
                : value;
        case 'srcset':
            return value.replace(/data:\S+/gi, limitPicture);
        default:
            return /^(?:src|poster|background|href)$/.test(localName) ? limitPicture(value) : value;
    }
}

/** Gives the address as it is, or one with what is left of the drawing. */
function limitPicture(address: string): string {
    const [, type = '', data = ''] = /^data:([^,]*),(.*)$/s.exec(URL.parse(address)?.href ?? '') ?? [];
    if (!/^\s*image\/svg/i.test(type)) {
        return address;
    }
    const drawing = read(type, data);
    const page = new DOMParser().parseFromString(drawing, 'image/svg+xml');
    if (UNCLEAR.test(drawing) || page.querySelector('parsererror')) {
        return NOTHING;
    }
    const picture = page.createElement('p');
    picture.append(page.documentElement);
    const before = picture.innerHTML;
    for (const sheet of picture.querySelectorAll('style')) {
        const isGradient = (id: string) => !!picture.querySelector(`[id="${CSS.escape(id)}"]`)?.localName.endsWith('Gradient');
        sheet.textContent = sheet.textContent.replace(COSTLY, (found, id) => (id && isGradient(id) ? found : 'off'));
    }
    limitStyles(picture);
    limitDrawings(picture);
    limitPictures(picture);
    const after = picture.innerHTML;

    return after === before ? address : after ? `data:image/svg+xml,${encodeURIComponent(after)}` : NOTHING;
}

function read(type: string, data: string): string {
    const bytes = data.replace(/#.*$/s, '').replace(/%([\da-f]{2})/gi, (_found, code) => String.fromCharCode(parseInt(code, 16)));
    try {
        const binary = /;\s*base64\s*$/i.test(type) ? atob(bytes) : bytes;

        return new TextDecoder().decode(Uint8Array.from(binary, (byte) => byte.charCodeAt(0)));
    } catch {
        return '';
    }
}
