import { limitEffects } from './effects';

/** So many letters the style sheets of a drawing may say of all its parts. */
const MAX_STYLES = 1_000_000;

/**
 * Leaves out drawings that are written into the address of a picture and would keep a browser busy for long, as they do in a text. Nobody
 * looks into them otherwise. To be asked before the text enters the page.
 */
export function leaveOutCostlyPictures(text: Element): void {
    for (const element of text.querySelectorAll<HTMLElement>('[src], [poster], [srcset], [background], [style], image')) {
        for (const { name, localName, value } of [...element.attributes]) {
            if (findPictures(element, localName, value).some(isCostly)) {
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
            return /^(?:src|poster|background|href)$/.test(name) ? [value] : [];
    }
}

function isCostly(address: string): boolean {
    const [, type = '', data = ''] = /^data:([^,]*),(.*)$/s.exec(URL.parse(address)?.href ?? '') ?? [];
    if (!/^\s*image\/svg/i.test(type)) {
        return false;
    }
    try {
        const text = parse(read(type, data));
        const written = text.innerHTML;
        limitEffects(text);
        // Drawings may hold others like that.
        leaveOutCostlyPictures(text);

        return text.innerHTML !== written;
    } catch {
        // Browsers cannot read it either, or it would keep them busy already.
        return true;
    }
}

function read(type: string, data: string): string {
    const bytes = data.replace(/#.*$/s, '').replace(/%([\da-f]{2})/gi, (_found, code) => String.fromCharCode(parseInt(code, 16)));

    return /;\s*base64\s*$/i.test(type) ? atob(bytes) : bytes;
}

/** Gives an element that holds the drawing. What its style sheets say is written at each part, since only there it is looked at. */
function parse(drawing: string): Element {
    if (/<!ENTITY/i.test(drawing)) {
        throw new Error('One word may stand for a whole drawing.');
    }
    const page = new DOMParser().parseFromString(drawing, 'image/svg+xml');
    const text = page.createElement('p');
    text.append(page.documentElement);
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(Array.from(text.querySelectorAll('style'), ({ textContent }) => textContent).join('\n'));
    let left = MAX_STYLES;
    for (const { selectorText, style } of findRules(sheet)) {
        for (const part of text.querySelectorAll(selectorText)) {
            part.setAttribute('style', `${part.getAttribute('style') ?? ''};${style.cssText}`);
            left -= style.cssText.length;
        }
        if (left < 0) {
            throw new Error('There are too many styles.');
        }
    }

    return text;
}

/** Also those for certain screens, and those within others. */
const findRules = ({ cssRules = [] }: { cssRules?: Iterable<CSSRule> }): CSSStyleRule[] =>
    [...cssRules].flatMap((rule) => [...(rule instanceof CSSStyleRule ? [rule] : []), ...findRules(rule as CSSGroupingRule)]);
