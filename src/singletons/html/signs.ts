// The purifier drops attributes that hold what ends a comment or a script: "2H2 + O2 --> 2H2O" in a field, `</title>` as an answer.
// The signs are out of its sight while it works, and come back where they do no harm.

/** These are no characters. Where a text holds them all the same, somebody wants to get past the purifier. */
const HIDDEN = { '<': '\uFDD0', '>': '\uFDD1' } as const;
const SMUGGLED = /[\uFDD0\uFDD1]/g;

const SUSPICIOUS = /--!?>|\]>|<\//;

const hide = (value: string) => value.replaceAll('<', HIDDEN['<']).replaceAll('>', HIDDEN['>']);

export const withoutSmuggled = (value: string): string => value.replace(SMUGGLED, '\uFFFD');

/** @param element Whose attribute it is, if it goes into the page as a node. */
export function hideSigns(value: string, element?: Element): string {
    // Written and read again, drawings and formulas may end elsewhere than before.
    return SUSPICIOUS.test(value) && !element?.closest('svg, math') ? hide(value) : value;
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

/** The HTML of cleaned nodes that is read again without being cleaned. The nodes are used up. */
export function writeNodes(box: Element): string {
    for (const element of box.querySelectorAll('*')) {
        for (const attribute of element.attributes) {
            attribute.value = hide(attribute.value);
        }
    }

    return writeSigns(box.innerHTML);
}
