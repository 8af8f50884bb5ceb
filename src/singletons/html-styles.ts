/** Only texts with such words in their styles can cost much. Words may be written with escapes. */
const HAS_EFFECTS = /filter|shadow|column|stroke|border-image|marker|transform-style|--|\\/i;

/** Texts do without these, and a few words with them can keep a browser busy for a minute. */
const LEFT_OUT = ['-webkit-text-stroke', 'backdrop-filter', 'border-image', 'marker-mid', 'transform-style'];

/** So can shadows and filters as wide as fifty pixels, of more than some four layers, or of a size that only the browser works out. */
const EXCESSIVE =
    /(?<![\d.])(?:[5-9]\d|\d{3,})(?:\.\d+)?px|\d(?!px|deg)[a-z]|(?<!blur|contrast|grayscale|invert|ness|opacity|rotate|saturate|sepia|shadow)\(|^.{100}/;

/** So can any, where something is made larger. */
const LARGER = /(?<!gray)scale|matrix|perspective|zoom/i;

/** More columns are of no use. Three hundred take a second, six hundred take twelve. */
const MAX_COLUMNS = 6;

/** What leaves columns too little room below, so that more and more begin beside the others. */
const LIMITS_HEIGHT = ['all', 'aspect-ratio', 'block-size', 'contain', 'height', 'max-block-size', 'max-height', 'position'];

/** Leaves out of a text what would keep a browser busy for long although there is little of it. To be asked before it enters the page. */
export function limitStyles(text: Element): void {
    const styled = [...text.querySelectorAll<HTMLElement>('[style]')].filter(({ style }) => style);
    const costly = styled.filter((element) => HAS_EFFECTS.test(element.getAttribute('style')!));
    // From now on, whoever looks for a name finds it.
    costly.forEach(
        (element) => element.getAttribute('style')!.includes('\\') && element.setAttribute('style', element.style.cssText),
    );
    const isLarger = costly.length > 0 && styled.some((element) => LARGER.test(element.getAttribute('style')!));

    for (const element of costly) {
        const { style } = element;
        const read = (name: string) => style.getPropertyValue(name);
        const isExcessive = (name: string) =>
            isLarger || EXCESSIVE.test(read(name).replace(/(?:rgba?|hsla?|url)\([^()]*\)/g, ''));
        // An author's own properties could hold each other a million times.
        const isOwn = (name: string) => name.startsWith('--') && /var\(|,|^[^]{100}/i.test(read(name));
        const left = [...LEFT_OUT, ...['box-shadow', 'filter', 'text-shadow'].filter(isExcessive), ...[...style].filter(isOwn)];
        const columns = `${read('column-count')} ${read('column-width')}`.trim();
        if (columns && (!(parseInt(columns) <= MAX_COLUMNS) || LIMITS_HEIGHT.some(read) || isStretched(element))) {
            left.push('columns', 'column-count', 'column-width');
        }
        left.filter((name) => !/^(?:none)?$/.test(read(name))).forEach((name) => style.removeProperty(name));
    }
}

/** Whether the element may be as high as something around it wants. */
const isStretched = (element: Element): boolean =>
    !!element.parentElement?.closest('[style*="flex" i], [style*="grid" i], [style*="column" i]');
