import { CoreTextUtils } from '@providers/utils/text';

/** Elements on which authors may choose colours, sizes and the like. */
const STYLEABLE = new Set(
    'span p div h1 h2 h3 h4 h5 h6 table thead tbody tfoot tr td th col colgroup figure ul ol li'.split(' '),
);
const SCHEMES = ['ftp', 'http', 'https', 'mailto'];

export const escapeText = (text: unknown): string => CoreTextUtils.instance.escapeHTML(text as string, false);

/**
 * Leaves of a text what its author may use, in the same way as the site does, so that it looks the same without a network. It plays
 * on an origin of its own all the same.
 *
 * @param styles Patterns of whole values of `style`.
 */
export function filterMarkup(text: string, allowedTags: Iterable<string>, styles: readonly RegExp[]): string {
    const tags = new Set(allowedTags);

    return text
        .replace(/&\s*\{[^}]*(\}\s*;?|$)/g, '')
        .replaceAll('&', '&amp;')
        .replace(/&amp;#([0-9]+;)/g, '&#$1')
        .replace(/&amp;#[Xx](0*)((?:[1-9A-Fa-f][0-9A-Fa-f]*)?);/g, decodeHexadecimal)
        .replace(/&amp;([A-Za-z][A-Za-z0-9]*;)/g, '&$1')
        .replace(/<(?=[^a-zA-Z!/])|<!--(?:(?!<!--).)*?-->|<[^>]*(?:>|$)|>/g, (token) => filterTag(token, tags, styles));
}

/** Digits come in pairs; zeros before them go, unless one of them makes a pair. */
function decodeHexadecimal(written: string, zeros: string, digits: string): string {
    const kept = digits.length % 2 ? zeros.slice(0, 1) + digits : digits || zeros.slice(0, 2);

    return kept.length && kept.length % 2 === 0 ? `&#x${kept};` : written;
}

function filterTag(token: string, tags: ReadonlySet<string>, styles: readonly RegExp[]): string {
    if (token === '<' || !token.startsWith('<')) {
        return token === '<' ? '&lt;' : '&gt;';
    }
    const [, slash, name = '!--', attributes = '', comment] = /^<\s*(\/\s*)?([a-zA-Z0-9-]+)([^>]*)>?|^(<!--.*?-->)$/.exec(
        token,
    ) ?? [undefined, undefined, ''];
    if (!tags.has(name.toLowerCase())) {
        return '';
    }
    if (comment) {
        return comment;
    }
    if (slash) {
        return `</${name}>`;
    }
    const rest = attributes.replace(/\s?\/\s*$/, '');
    const kept = filterAttributes(rest, STYLEABLE.has(name) ? styles : [])
        .join(' ')
        .replace(/[<>]/g, '');

    return `<${name}${kept && ` ${kept}`}${rest === attributes ? '' : ' /'}>`;
}

/** An attribute whose name is no plain word takes along what follows it up to the next blank. */
function filterAttributes(text: string, styles: readonly RegExp[]): string[] {
    const kept: string[] = [];
    const malformed = /^(?:"[^"]*(?:"|$)|'[^']*(?:'|$)|\S)*\s*/;
    let rest = text.trimStart();
    while (rest) {
        const [start = '', name = ''] = /^([a-zA-Z-]+)/.exec(rest) ?? [];
        const isBad = /^(?:style$|on)/i.test(name);
        const after = rest.slice(start.length);
        const [equals] = /^\s*=\s*/.exec(after) ?? [];
        if (!name) {
            rest = rest.replace(malformed, '');
        } else if (equals === undefined) {
            if (after && !/^\s/.test(after)) {
                rest = after.replace(malformed, '');
                continue;
            }
            if (!isBad) {
                kept.push(name.toLowerCase());
            }
            rest = after.trimStart();
        } else {
            const written = after.slice(equals.length);
            const [whole, double, single, bare] = /^(?:"([^"]*)"|'([^']*)'|([^\s"']+))(?:\s+|$)/.exec(written) ?? [];
            if (whole === undefined) {
                rest = written.replace(malformed, '');
                continue;
            }
            if (!isBad) {
                kept.push(`${name.toLowerCase()}="${filterValue(double ?? single ?? bare)}"`);
            } else if (/^style$/i.test(name) && double !== undefined && styles.some((style) => style.test(double))) {
                kept.push(`style="${double}"`);
            }
            rest = written.slice(whole.length);
        }
    }

    return kept;
}

/** The value without schemes that could run something, whatever it is the value of. */
function filterValue(value: string): string {
    let address = CoreTextUtils.instance.decodeHTMLEntities(value);
    for (;;) {
        const colon = address.indexOf(':');
        const scheme = address.slice(0, colon);
        if (colon < 1 || /[/?#]/.test(scheme) || SCHEMES.includes(scheme.toLowerCase())) {
            return escapeText(address);
        }
        address = address.slice(colon + 1);
    }
}
