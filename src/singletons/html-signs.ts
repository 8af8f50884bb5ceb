// The purifier drops attributes that hold what ends a comment or a script: "2H2 + O2 --> 2H2O" in a field, `</title>` as an answer.
// The signs are out of its sight while it works, and come back where they do no harm.

/** No text holds these: they are no characters. */
const HIDDEN = { '<': '\uFDD0', '>': '\uFDD1' } as const;

const SUSPICIOUS = /--!?>|\]>|<\//;

/** @param element Whose attribute it is, if it goes into the page as a node. */
export function hideSigns(value: string, element?: Element): string {
    // Written and read again, drawings and formulas may end elsewhere than before.
    return SUSPICIOUS.test(value) && !element?.closest('svg, math')
        ? value.replaceAll('<', HIDDEN['<']).replaceAll('>', HIDDEN['>'])
        : value;
}

export function showSigns(element: Element): void {
    for (const attribute of element.attributes) {
        if (/[\uFDD0\uFDD1]/.test(attribute.value)) {
            attribute.value = attribute.value.replaceAll(HIDDEN['<'], '<').replaceAll(HIDDEN['>'], '>');
        }
    }
}

/** In HTML they are escaped, which not all browsers do in attributes. */
export const writeSigns = (html: string): string => html.replaceAll(HIDDEN['<'], '&lt;').replaceAll(HIDDEN['>'], '&gt;');
