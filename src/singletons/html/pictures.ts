import { limitEffects } from './effects';
import { change } from './frames';

/** So many letters the style sheets of a drawing may say of all its parts. */
const MAX_STYLES = 1_000_000;

/**
 * Does with drawings that are written into the address of a picture what is done with those of a text, and leaves out the ones of which
 * nothing stays. Nobody looks into them otherwise. To be asked before the text enters the page.
 */
export function limitPictures(text: Element): void {
    for (const element of text.querySelectorAll<HTMLElement>('[src], [poster], [srcset], [background], [style], image')) {
        for (const { name, localName, value } of [...element.attributes]) {
            const limited = replacePictures(element, localName, value);
            if (limited !== value) {
                change(element, name, limited || null);
            }
        }
    }
}

function replacePictures({ style }: HTMLElement, name: string, value: string): string {
    switch (name) {
        case 'style': {
            // As the browser has understood it, with quotes around every address.
            const written = style?.cssText ?? '';
            const limited = written.replace(/"(data:(?:[^"\\]|\\.)*)"/gis, (whole, escaped: string) => {
                const address = escaped.replace(/\\(.)/gs, '$1');
                const other = limitPicture(address);

                return other === address ? whole : `"${other}"`;
            });

            return limited === written ? value : limited;
        }
        case 'srcset':
            return value.replace(/data:\S*[^\s,]/gi, limitPicture);
        default:
            return /^(?:src|poster|background|href)$/.test(name) ? limitPicture(value) : value;
    }
}

/** Gives the same address where there is nothing to leave out. */
function limitPicture(address: string): string {
    const [, type = '', data = ''] = /^data:([^,]*),(.*)$/s.exec(URL.parse(address)?.href ?? '') ?? [];
    if (!/^\s*image\/svg/i.test(type)) {
        return address;
    }
    try {
        const text = parse(read(type, data));
        const written = text.innerHTML;
        limitEffects(text);
        // Drawings may hold others like that.
        limitPictures(text);
        const limited = text.innerHTML;

        return limited === written ? address : limited && `data:image/svg+xml,${encodeURIComponent(limited)}`;
    } catch {
        // Browsers cannot read it either, or it would keep them busy already.
        return '';
    }
}

function read(type: string, data: string): string {
    const text = data.replace(/#.*$/s, '').replace(/%([\da-f]{2})/gi, (_found, code) => String.fromCharCode(parseInt(code, 16)));
    const bytes = /;\s*base64\s*$/i.test(type) ? atob(text) : text;

    return new TextDecoder().decode(Uint8Array.from(bytes, (letter) => letter.charCodeAt(0)));
}

/** Gives an element that holds the drawing. What its style sheets say is written at each part, since only there it is looked at. */
function parse(drawing: string): Element {
    if (/<!ENTITY|<\?xml-stylesheet|@import[^;]*data:/i.test(drawing)) {
        throw new Error('One word may stand for a whole drawing.');
    }
    const page = new DOMParser().parseFromString(drawing, 'image/svg+xml');
    if (page.querySelector('parsererror')) {
        throw new Error('It is no drawing, or written with other letters.');
    }
    const sheets = [...page.querySelectorAll('style')];
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(sheets.map(({ textContent }) => textContent).join('\n'));
    let left = MAX_STYLES;
    // The last one counts, and a part's own style more than that.
    for (const { selectorText, style } of findRules(sheet).reverse()) {
        for (const part of page.querySelectorAll(selectorText)) {
            part.setAttribute('style', `${style.cssText};${part.getAttribute('style') ?? ''}`);
            left -= style.cssText.length;
        }
        if (left < 0) {
            throw new Error('There are too many styles.');
        }
    }
    const fonts = [...sheet.cssRules].filter(({ cssText }) => cssText.startsWith('@font-face'));
    sheets.forEach((element, index) => (element.textContent = index ? '' : fonts.map(({ cssText }) => cssText).join('\n')));
    const text = page.createElement('p');
    text.append(page.documentElement);

    return text;
}

/** Also those for certain screens, and those within others. */
const findRules = ({ cssRules = [] }: { cssRules?: Iterable<CSSRule> }): CSSStyleRule[] =>
    [...cssRules].flatMap((rule) => [...(rule instanceof CSSStyleRule ? [rule] : []), ...findRules(rule as CSSGroupingRule)]);
