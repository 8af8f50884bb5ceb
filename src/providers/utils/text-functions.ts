// What both the text service and its helpers need.

export function concatenatePaths(leftPath: string | null | undefined, rightPath: string | null | undefined): string {
    if (!leftPath || !rightPath) {
        return leftPath || rightPath || '';
    }

    return `${leftPath.replace(/\/$/, '')}/${rightPath.replace(/^\//, '')}`;
}

export function escapeForRegex(text: string): string {
    return text.replace(/[-/\\^$*+?.()|[\]{}]/g, '\\$&');
}

/** A text in lower case. By itself, "İ" leaves a dot of its own beside that of the "i", which no other text has. */
export const toLowerCase = (text: string): string => text.toLowerCase().replaceAll('i\u0307', 'i');

/**
 * What remains of a text when case and accents do not count. Searches on the device compare both sides so. Vowels that a script writes as
 * signs, as that of Hindi does, stay.
 */
export function foldLetters(text: string): string {
    return text
        .toLowerCase()
        .normalize('NFD')
        .replace(/\p{Script=Inherited}/gu, '')
        .replaceAll('ı', 'i');
}

/** Decodes what can be decoded; a text with a broken escape comes back as it is. */
export function decodeUriPart(text: string): string {
    try {
        return decodeURIComponent(text);
    } catch {
        return text;
    }
}

/** Rounds half up as people do on paper: 1.005 gives 1.01, although its nearest binary number lies below. */
export function roundToDecimals(value: number, decimals: number): number {
    const shift = (number: number, places: number) => {
        const [mantissa, exponent = '0'] = String(number).split('e');

        return Number(`${mantissa}e${Number(exponent) + places}`);
    };

    return Number.isFinite(value) ? shift(Math.round(shift(value, decimals)), -decimals) : value;
}

/** A number as people write it whose language has this decimal separator. */
export function writeNumber(value: number | string, separator: string): string {
    return String(value).replace('.', () => separator);
}

/**
 * The number that somebody typed, written as programs read it, or an empty text where it could be two. Keypads have a point or a comma,
 * whatever the language, and its own digits.
 *
 * @param separator The decimal separator of the language. Without one, there are no thousands, and whatever parts the digits is one.
 */
export function readTypedNumber(typed: string, separator?: string): string {
    const text = typed
        .normalize('NFKC')
        .replace(/[\s\u066c]/g, '')
        .replace(/[\u0660-\u0669\u06f0-\u06f9]/g, (digit) => String(digit.charCodeAt(0) & 0xf))
        .replace('\u2212', '-')
        .replace('\u066b', '.')
        .replaceAll('\u060c', ',');
    const grouped = separator ? /^([+-]?\d{1,3})((?:\.\d{3})+|(?:,\d{3})+)(?:([.,])(\d*))?$/.exec(text) : undefined;
    if (!grouped) {
        return text.replace(',', '.');
    }

    const [, start, groups, mark, decimals = ''] = grouped;
    const digits = groups.replace(/\D/g, '');
    if (mark || groups.length > digits.length + 1) {
        return mark === groups[0] ? '' : `${start}${digits}.${decimals}`;
    }

    // "1,250" is a thousand to some, and little more than one to others.
    const isDecimal = groups[0] === separator!.replace('\u066b', '.') || /^[+-]?0$/.test(start);

    return isDecimal ? `${start}.${digits}` : '';
}
