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
