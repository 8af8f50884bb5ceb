/** What browsers make of each unit, and of each name, whatever text size people have chosen in the app. */
const PIXELS: Record<string, number> = {
    px: 1,
    pt: 4 / 3,
    'x-small': 10,
    small: 13,
    medium: 16,
    large: 18,
    'x-large': 24,
    'xx-large': 32,
};

/** Word processors, and many editors, write the size of all words. Here it follows the text size that people have chosen. */
export function followTextSize(text: ParentNode): void {
    // Those in a drawing are as large as its other parts.
    for (const { style } of text.querySelectorAll<HTMLElement>(':is([style*="font" i], [style*="line-height" i]):not(svg *)')) {
        for (const property of ['font-size', 'line-height']) {
            const [, number, unit] = /^([\d.]*)([a-z-]+)$/.exec(style?.getPropertyValue(property)) ?? [];
            if (PIXELS[unit]) {
                style.setProperty(property, `${(Number(number || 1) * PIXELS[unit]) / 16}rem`);
            }
        }
    }
}
