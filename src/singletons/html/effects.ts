import { findReferences } from './references';

/** What filters are for: shadows and other colours. Other steps take seconds for a single picture. */
const STEPS = /^fe(?:Blend|ColorMatrix|ComponentTransfer|Composite|DropShadow|Flood|GaussianBlur|Merge|Offset)$/;

/** So much a text may have of these, also where its drawings repeat it. If there is more, it does without. */
const LIMITS: [name: string, most: number, count: (part: Element) => number][] = [
    ['marker-mid', 0, (part) => Number(read(part, 'marker-mid').includes('url'))],
    ['box-shadow', 50_000, (part) => addNumbers(read(part, 'box-shadow'))],
    ['text-shadow', 500_000, (part) => addNumbers(read(part, 'text-shadow')) * part.textContent.length],
    ['-webkit-text-stroke', 100_000, (part) => addNumbers(read(part, '-webkit-text-stroke')) * part.textContent.length],
    ['backdrop-filter', 150, (part) => countBlurs(part, 'backdrop-filter')],
    ['filter', 150, (part) => countBlurs(part, 'filter')],
    ['stroke-dasharray', 2_000_000, countDashes],
    ['svg', 200_000, () => 1],
];

/** More columns are of no use. Three hundred take a second, six hundred take twelve. */
const MAX_COLUMNS = 6;

/** What leaves columns too little room below, so that more and more begin beside the others. */
const LIMITS_HEIGHT = ['all', 'aspect-ratio', 'block-size', 'contain', 'height', 'max-block-size', 'max-height', 'position'];

/**
 * Leaves out of a text what would keep a browser busy for long although there is little of it. To be asked before the text enters the page.
 */
export function limitEffects(text: Element): void {
    const styled = [...text.querySelectorAll<HTMLElement>('[style]')];
    styled.filter((element) => /\\|--|column/i.test(element.getAttribute('style')!)).forEach(limitStyle);
    for (const step of text.querySelectorAll('filter > *')) {
        if (!STEPS.test(step.localName)) {
            step.replaceWith(makeStandIn(step));
        }
    }

    const drawings = Array.from(text.querySelectorAll('svg:not(svg svg)'), (drawing) => drawing.outerHTML);
    const written = `${drawings.join()}${styled.map((element) => element.getAttribute('style')).join()}`.toLowerCase();
    for (const [name, most, count] of LIMITS) {
        const word = name.replace('-mid', '');
        const parts = written.includes(word) ? text.querySelectorAll(`${name}, [${name}], [style*="${word}" i]`) : [];
        if (parts.length && countDrawn(text, parts, count) > most) {
            parts.forEach((part) => (part.localName === name ? part.remove() : leaveOut(part, name)));
        }
    }
}

const read = (part: Element, name: string): string =>
    (part as HTMLElement).style?.getPropertyValue(name) || part.getAttribute(name) || '';

function leaveOut(part: Element, name: string): void {
    part.removeAttribute(name);
    (part as HTMLElement).style?.removeProperty(name);
}

/** Gives a step of a filter that hands on what it gets, or nothing where the other one made something of its own. */
function makeStandIn(step: Element): Element {
    const makesOwn = /^fe(?:Image|Turbulence)$/i.test(step.localName);
    const standIn = step.ownerDocument.createElementNS(step.namespaceURI, makesOwn ? 'feFlood' : 'feOffset');
    for (const name of ['in', 'result'].filter((name) => step.hasAttribute(name))) {
        standIn.setAttribute(name, step.getAttribute(name)!);
    }
    if (makesOwn) {
        standIn.setAttribute('flood-opacity', '0');
    }

    return standIn;
}

function limitStyle(element: HTMLElement): void {
    const { parentElement, style } = element;
    if (element.getAttribute('style')!.includes('\\')) {
        // Written without escapes: whoever looks for a word finds it from now on.
        element.setAttribute('style', style?.cssText ?? '');
    }
    // An author's own properties could hold each other a million times.
    const own = [...(style ?? [])].filter(
        (name) => name.startsWith('--') && /var\(|url\(|,|^[^]{100}/i.test(read(element, name)),
    );
    own.forEach((name) => leaveOut(element, name));

    const columns = `${read(element, 'column-count')} ${read(element, 'column-width')}`.trim();
    if (
        columns &&
        (!(parseInt(columns) <= MAX_COLUMNS) ||
            LIMITS_HEIGHT.some((name) => read(element, name)) ||
            // It may be as high as something around it wants.
            parentElement?.closest('[style*="flex" i], [style*="grid" i], [style*="column" i]'))
    ) {
        ['columns', 'column-count', 'column-width'].forEach((name) => leaveOut(element, name));
    }
}

/** Goes through a text as a browser does, which draws what parts of a drawing refer to again for each of them. */
function countDrawn(text: Element, parts: Iterable<Element>, count: (part: Element) => number): number {
    const drawings = [...text.querySelectorAll('svg:not(svg svg)')];
    const targets = Map.groupBy(text.querySelectorAll('svg [id]'), ({ id }) => id);
    const inherited = drawings.some(({ outerHTML }) => /inherit/i.test(outerHTML)) ? /./ : /^(?:marker|pattern)$/;
    const counts = new Map<Element, number>();
    const countIn = (part: Element): number => {
        let sum = counts.get(part);
        if (sum === undefined) {
            // Until it is known: nobody needs drawings that hold themselves.
            counts.set(part, Infinity);
            let inside = 0;
            for (const child of part.children) {
                inside += countIn(child);
            }
            for (const id of findReferences(part)) {
                // Of several with that id, browsers take one. All that is in the part may have the same from it.
                const costs = (targets.get(id) ?? []).map(
                    (target) =>
                        countIn(target) * (1 + (inherited.test(target.localName) ? part.querySelectorAll('*').length : 0)),
                );
                inside += costs.reduce((most, cost) => Math.max(most, cost), 0);
            }
            // What lies in layers may be drawn twice for each.
            const isLayer = inside && (read(part, 'filter') || read(part, 'mask') || Number(read(part, 'opacity') || 1) !== 1);
            sum = count(part) + inside * (isLayer ? 2 : 1);
            counts.set(part, sum);
        }

        return sum;
    };

    return [...drawings, ...parts].reduce((sum, part) => sum + (counts.has(part) ? 0 : countIn(part)), 0);
}

/** What softens, or has more than one source, may double the time of what comes before it in the same filter. */
function countBlurs(part: Element, name: string): number {
    const blurs = read(part, name).match(/blur|shadow/g)?.length ?? 0;
    const sources = part.localName === 'filter' ? part.querySelectorAll('[in2], feDropShadow, feMergeNode').length : 0;

    return Number(/^fe(?:Drop|Gauss)/.test(part.localName)) + (blurs && 2 ** (blurs - 1)) + (sources && 2 ** (sources - 5));
}

/** By the numbers that say how long lines are, which are never too few, and by letters, whose lines nobody knows. */
function countDashes(part: Element): number {
    const dashes = addNumbers(read(part, 'stroke-dasharray'));

    return dashes && (addNumbers(part.outerHTML) + 100 * part.textContent.length) / dashes;
}

/** Without those in names, colours and addresses. */
function addNumbers(text: string): number {
    const plain = text.replace(/(?:rgb|hsl|url)a?\([^)]*\)|data:[^"]*/g, '');
    const numbers = plain.match(/(?<![a-z]{2}\w*|#\w*)\d*\.?\d+(?:e[-+]?\d+)?/gi) ?? [];

    return numbers.reduce((sum, number) => sum + Number(number), 0);
}
