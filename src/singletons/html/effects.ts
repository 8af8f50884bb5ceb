import { findReferences } from './references';

/** Of filters that lie over each other, each may double the time: 24 take minutes. */
const MAX_FILTERS = 10;

/** Layers of shadows, each counted once, and once more for every ten letters that throw it. */
const MAX_SHADOWS = 5000;

/** More columns are of no use. Three hundred take a second, six hundred take twelve. */
const MAX_COLUMNS = 6;

/** What leaves columns too little room below, so that more and more begin beside the others. */
const LIMITS_HEIGHT = ['all', 'aspect-ratio', 'block-size', 'contain', 'height', 'max-block-size', 'max-height', 'position'];

/** How many parts of drawings are drawn again because others refer to them. Four million take a quarter of a minute. */
export const MAX_REPEATED = 100_000;

/** Only texts with such words in their styles can cost much. Words may be written with escapes. */
const HAS_EFFECTS = /filter|shadow|column|--|\\/i;

/**
 * Leaves out of a text what would keep a browser busy for long although there is little of it, because it is drawn again and again. To be
 * asked before the text enters the page.
 */
export function limitEffects(text: Element): void {
    const filters = new Map<Element, number>();
    let shadows = 0;
    for (const element of text.querySelectorAll<HTMLElement>('[filter], [style]')) {
        const { style } = element;
        const filter = element.getAttribute('filter') ?? '';
        if (!style || !(filter || HAS_EFFECTS.test(element.getAttribute('style')!))) {
            continue;
        }
        const read = (...names: string[]) => names.map((name) => style.getPropertyValue(name)).join(' ');
        const leaveOut = (...names: string[]) => names.forEach((name) => style.removeProperty(name));

        // An author's own properties could hold each other a million times.
        leaveOut(...[...style].filter((name) => name.startsWith('--') && /var\(|,|^[^]{100}/i.test(read(name))));

        const own = count(`${filter} ${read('filter', 'backdrop-filter')}`, /\(/g);
        const all = own && own + findAround(element, filters);
        if (all > MAX_FILTERS) {
            element.removeAttribute('filter');
            leaveOut('filter', 'backdrop-filter');
        } else if (all) {
            filters.set(element, all);
        }

        for (const name of ['box-shadow', 'text-shadow']) {
            if (read(name) && shadows <= MAX_SHADOWS) {
                const letters = name === 'text-shadow' ? element.textContent!.length : 0;
                shadows += count(`,${read(name).replace(/\([^()]*\)/g, '')}`, /,/g) * (1 + letters / 10);
            }
            if (shadows > MAX_SHADOWS) {
                leaveOut(name);
            }
        }

        const columns = read('column-count', 'column-width').trim();
        if (columns && (!(parseInt(columns) <= MAX_COLUMNS) || read(...LIMITS_HEIGHT).trim() || isStretched(element))) {
            leaveOut('columns', 'column-count', 'column-width');
        }
    }

    if (countRepeated(text) > MAX_REPEATED) {
        text.querySelectorAll('svg').forEach((drawing) => drawing.remove());
    }
}

const count = (text: string, what: RegExp): number => text.match(what)?.length ?? 0;

function findAround(element: Element, filters: ReadonlyMap<Element, number>): number {
    let around = element.parentElement;
    while (around && !filters.has(around)) {
        around = around.parentElement;
    }

    return (around && filters.get(around)) ?? 0;
}

/** Whether the element may be as high as something around it wants. */
const isStretched = (element: Element): boolean =>
    !!element.parentElement?.closest('[style*="flex" i], [style*="grid" i], [style*="column" i], [style*="\\\\"]');

export function countRepeated(text: Element): number {
    const targets = Map.groupBy(text.querySelectorAll('svg [id]'), ({ id }) => id);
    const costs = new Map<string, number>();
    const countIn = (element: Element): number => {
        let repeated = 0;
        for (const part of [element, ...element.querySelectorAll('*')]) {
            for (const id of findReferences(part)) {
                const cost = findCost(id);
                // What it refers to may be meant for all that is in it.
                repeated += cost && cost * (1 + part.querySelectorAll('*').length);
            }
            if (repeated > MAX_REPEATED) {
                break;
            }
        }

        return repeated;
    };
    const findCost = (id: string): number => {
        const known = costs.get(id);
        if (known !== undefined) {
            return known;
        }
        // Until it is known: nobody needs drawings that hold themselves.
        costs.set(id, Infinity);
        const cost = (targets.get(id) ?? []).reduce(
            (sum, target) => sum + countSteps(target) + target.querySelectorAll('*').length + countIn(target),
            0,
        );
        costs.set(id, cost);

        return cost;
    };

    return targets.size ? countIn(text) : 0;
}

/** How many steps a filter takes, if it is one: each begins anew with all that came before what it works on. */
function countSteps(target: Element): number {
    const results = new Map<string | null, number>();
    let last = 1;
    for (const step of target.localName === 'filter' ? target.children : []) {
        const nodes = step.querySelectorAll('feMergeNode');
        const sources = nodes.length ? [...nodes].map((node) => node.getAttribute('in')) : [step.getAttribute('in')];
        const others = step.hasAttribute('in2') ? [step.getAttribute('in2')] : [];
        last = [...sources, ...others].reduce((sum, name) => sum + (name ? (results.get(name) ?? 1) : last), 1);
        results.set(step.getAttribute('result'), last);
    }

    return last;
}
