import { findReferences } from './html-references';

/** What the drawings and blurs of a text may cost, in letters: so many take some three seconds. */
const MAX_COST = 10_000_000;

/** The same for a dash of a line. */
const DASH = 3;

/** What every part costs. */
const PART = 100;

/** With other steps, a filter of two lines takes a minute. */
const ODD_STEPS =
    'filter > :not(feBlend, feColorMatrix, feComponentTransfer, feComposite, feDropShadow, feFlood, feGaussianBlur, feMerge, feOffset)';
/** So does one with more than ten of these: each may double the time. */
const HEAVY_STEPS = 'feBlend, feComposite, feDropShadow, feGaussianBlur, feMergeNode';

const BLURRED = ':is([filter*="("], [style*="blur(" i], [style*="drop-shadow(" i], [style*="filter" i][style*="url(" i])';
const DASHED = ':is([stroke-dasharray], [style*="stroke-dasharray" i])';

/** These may be as large as the screen, however few letters they have. */
const LAYERS = { [`svg ${BLURRED}`]: 1_000_000, pattern: 500_000, [BLURRED]: 100_000 };

/** What all that is in a part has from it, if it does not ask for more. */
const INHERITED = /^(?:marker|pattern|(?:linear|radial)Gradient)$/;

/** How long these are, only a browser knows. */
const UNMEASURED = 'text, use, [vector-effect*="scaling" i], [style*="scaling" i]';
const GEOMETRY = /^(?:d|height|pathLength|points|r|style|width|[cr]?[xy]|[xy][12])$/;

type Part = Element & Partial<ElementCSSInlineStyle>;

/**
 * Leaves out of the drawings in a text, or of one in a file of its own, what would keep a browser busy for long although there is little of
 * it. To be asked before the text enters the page, and after `limitStyles`.
 */
export function limitDrawings(text: Element): void {
    const remove = (parts: string) => text.querySelectorAll(parts).forEach((part) => part.remove());
    remove(ODD_STEPS);
    text.querySelectorAll('filter').forEach((filter) => filter.querySelectorAll(HEAVY_STEPS).length > 10 && filter.remove());
    text.querySelectorAll('[marker-mid]').forEach((line) => line.removeAttribute('marker-mid'));

    if (isTooCostly(text)) {
        remove('pattern');
        for (const part of text.querySelectorAll<Part>(`${BLURRED}, ${DASHED}`)) {
            for (const name of ['filter', 'stroke-dasharray']) {
                part.removeAttribute(name);
                part.style?.removeProperty(name);
            }
        }
        if (isTooCostly(text)) {
            remove('svg');
        }
    }
}

/** Goes the way of a browser, which draws what other parts refer to again for each of them. */
function isTooCostly(text: Element): boolean {
    const targets = Map.groupBy(text.querySelectorAll('svg [id]'), ({ id }) => id);
    const drawn: [place: Element, times: number][] = [[text, 1]];
    const inherited = /inherit/i.test(text.innerHTML) ? /./ : INHERITED;
    let cost = text.querySelector(`${BLURRED} ${BLURRED} ${BLURRED}`) ? Infinity : 0;
    for (let next = drawn.pop(); next; next = drawn.pop()) {
        const [place, times] = next;
        for (const part of [place, ...place.querySelectorAll(`${BLURRED}, svg, svg *`)]) {
            cost += times * countCost(part);
            if (cost > MAX_COST) {
                return true;
            }
            for (const target of findReferences(part).flatMap((id) => targets.get(id) ?? [])) {
                const heirs = inherited.test(target.localName) ? part.querySelectorAll('*').length : 0;
                drawn.push([target, times * (1 + heirs)]);
            }
        }
    }

    return false;
}

/** What a part costs without those in it, and those that it refers to. */
function countCost(part: Element): number {
    const letters = part.localName === 'text' || !part.childElementCount ? part.outerHTML.length : 0;
    const [, layer = 0] = Object.entries(LAYERS).find(([parts]) => part.matches(parts)) ?? [];

    return PART + letters + layer + DASH * countDashes(part);
}

/** How many dashes a line may have. */
function countDashes(line: Element): number {
    const dashed = line.closest<Part>(DASHED);
    const dashes = dashed?.style?.getPropertyValue('stroke-dasharray') || dashed?.getAttribute('stroke-dasharray') || 'none';
    if (dashes === 'none') {
        return 0;
    }
    let length = line.matches(UNMEASURED) ? Infinity : 1;
    for (const { name, value } of line.attributes) {
        const numbers = GEOMETRY.test(name) ? readNumbers(value) : [];
        // Curves that go on from the one before ("T") may swing ever wider.
        length += add(numbers) * (name === 'd' && /t/i.test(value) ? numbers.length : 1);
    }

    return length / (dashes.includes('(') ? 0 : add(readNumbers(dashes)));
}

const readNumbers = (text: string): number[] => (text.match(/\d*\.?\d+(?:e[-+]?\d+)?/gi) ?? []).map(Number);
const add = (numbers: readonly number[]): number => numbers.reduce((sum, number) => sum + number, 0);
