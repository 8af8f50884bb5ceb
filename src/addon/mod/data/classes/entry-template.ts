import type { Type } from '@angular/core';

import { escapeForRegex } from '@providers/utils/text-functions';
import { CoreHtmlCleaner } from '@singletons/html/cleaner';

/** What takes the place of a marker such as `[[Name]]` or `##edit##`. */
export interface AddonModDataTemplatePart<Entry> {
    /** Plain text. */
    text?(entry: Entry): string;
    /** The same for attributes, which hold an address where a page shows a picture. */
    attribute?(entry: Entry): string;
    /** Shows more than a text can, to entries for which `inputs` gives something. */
    component?: Type<unknown>;
    inputs?(entry: Entry): Record<string, unknown> | undefined;
}

/** A text that a component is to replace. */
export interface AddonModDataTemplatePlace<Entry> {
    element: Element;
    entry: Entry;
    part: AddonModDataTemplatePart<Entry>;
}

/** Header, entry and footer. */
export type AddonModDataTemplateHtml = readonly [header: string, entry: string, footer: string];

/** Around what is repeated. Of all elements only these may stand anywhere, also between the rows of a table. */
const START = '<template data-entry-border="start"></template>';
const END = '<template data-entry-border="end"></template>';

/** What of an entry stands beside the rows of a table, in a row of its own. */
const BESIDE = 'addon-mod-data-beside';

/** What markers are while the text is cleaned: names with blanks or signs would be taken apart in `id`, `for` and addresses. */
const TOKENS = /\uE000(\d+)\uE001/g;

const escapeHtml = (text: string) => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');

/** Shows entries in a teacher's HTML. It is cleaned and copied, never compiled: `{{ }}`, `(click)` and elements of the app mean nothing. */
export class AddonModDataEntryTemplate<Entry> {
    private readonly parts: AddonModDataTemplatePart<Entry>[];
    private readonly html: AddonModDataTemplateHtml;
    /** The parts that an entry shows, by their numbers. */
    private used = new Set<number>();
    private readonly numbers = new Map<string, number>();
    private pattern?: DocumentFragment;

    /** @param parts By the markers that they replace, whose letter case does not count. */
    constructor(html: AddonModDataTemplateHtml, parts: Record<string, AddonModDataTemplatePart<Entry>>) {
        this.parts = Object.values(parts);
        const { numbers } = this;
        for (const [index, name] of Object.keys(parts).entries()) {
            // Editors write "Q&A" as "Q&amp;A".
            for (const written of [name, escapeHtml(name)]) {
                const key = written.toLowerCase();
                // Of two fields with one name, the first has it.
                numbers.set(key, numbers.get(key) ?? index);
            }
        }
        const markers = new RegExp([...numbers.keys()].map(escapeForRegex).join('|') || '(?!)', 'gi');
        const mark = (found: string) => `\uE000${numbers.get(found.toLowerCase())!}\uE001`;
        this.html = [html[0], html[1].replace(/[\uE000\uE001]/g, '').replace(markers, mark), html[2]];
    }

    /** Whether entries have what a marker stands for. The page must be there. */
    uses(marker: string): boolean {
        return this.used.has(this.numbers.get(marker.toLowerCase()) ?? -1);
    }

    /**
     * Gives the page without entries, and where the first belongs: before `end`. Nothing if an open quotation mark or the like in the HTML
     * swallows them.
     */
    createPage(): { page: DocumentFragment; end: Element } | undefined {
        // The header may open a table that the footer ends: rows alone would lose their tags. A border that comes first would be taken for
        // the head of a page.
        const [header, entry, footer] = this.html;
        const page = CoreHtmlCleaner.cleanToFragment(`<wbr>${header}${START}${entry}${END}${footer}`);
        // By name: beside the rows of a table, the end may come first.
        const [start, end] = ['start', 'end'].map((name) => page.querySelector(`template[data-entry-border=${name}]`));
        if (!start || !end) {
            return undefined;
        }
        if (start.parentElement?.matches('table, colgroup, thead, tbody, tfoot, tr')) {
            return this.createTable();
        }
        page.querySelector('wbr')?.remove();
        const range = page.ownerDocument.createRange();
        range.setStartAfter(start);
        range.setEndBefore(end);
        const around = range.commonAncestorContainer;
        const [isOpenBefore, isOpenAfter] = [start, end].map(({ parentElement }) => parentElement !== around);
        // What an entry leaves open ends with it, and does not hold all that follow.
        this.pattern = range.extractContents();
        // Entries that end what the one before began bring it along, empty: a row, or a box with a border.
        const [first, last] = [this.pattern.firstElementChild, this.pattern.lastElementChild];
        for (const [isOpen, edge] of [
            [isOpenBefore, first],
            [isOpenAfter, last],
        ] as const) {
            if (isOpen && edge && this.pattern.childElementCount > 1 && isHollow(edge)) {
                edge.remove();
            }
        }
        const place = page.ownerDocument.createElement('template');
        range.insertNode(place);
        removeEmpty(start);
        removeEmpty(end);

        return this.findMarkers() ? { page, end: place } : undefined;
    }

    /**
     * The same where the header opens a table. Browsers put whatever is no row before the table, where nobody could tell which entry it
     * belongs to. So it gets a row below those of its entry.
     */
    private createTable(): { page: DocumentFragment; end: Element } | undefined {
        const [header, entry, footer] = this.html;
        const page = CoreHtmlCleaner.cleanToFragment(`${header}${END}${footer}`);
        const end = page.querySelector('template[data-entry-border]')!;
        end.closest('colgroup')?.after(end);
        const opened = end.parentElement!;
        let isInRow = opened.matches('tr');

        const parsed = CoreHtmlCleaner.cleanToFragment(
            `<table data-entry-border>${isInRow ? '<tr>' : ''}${entry}${isInRow ? '</tr>' : ''}</table>`,
        );
        const table = parsed.querySelector<HTMLTableElement>('table[data-entry-border]')!;
        const rows = [...table.rows].filter((row) => row.cells.length);
        const cells = rows.flatMap((row) => [...row.cells]);
        if (isInRow && table.rows.length > 1) {
            // Each entry ends the row that the one before, or the header, has begun.
            opened.after(end);
            removeEmpty(opened);
            isInRow = false;
        }
        const around = end.parentElement!;
        table.remove();
        const beside = cells.length ? parsed : CoreHtmlCleaner.cleanToFragment(entry);
        this.pattern = page.ownerDocument.createDocumentFragment();
        this.pattern.append(...(isInRow ? cells : around.matches('table') ? table.children : rows));
        if (!isBlank(beside)) {
            const cell = page.ownerDocument.createElement('td');
            cell.className = BESIDE;
            cell.append(beside);
            if (isInRow) {
                this.pattern.append(cell);
            } else {
                cell.colSpan = Math.max(1, ...[...around.closest('table')!.rows, ...rows].map(countColumns));
                const row = page.ownerDocument.createElement('tr');
                row.append(cell);
                this.pattern.append(row);
            }
        }

        return this.findMarkers() ? { page, end } : undefined;
    }

    /** Gives whether any marker is left, if there was one. */
    private findMarkers(): boolean {
        const box = document.createElement('template');
        box.content.append(this.pattern!.cloneNode(true));
        this.used = new Set([...box.innerHTML.matchAll(TOKENS)].map(([, index]) => Number(index)));

        return this.used.size > 0 || !this.html[1].includes('\uE000');
    }

    /** Gives entries with texts in all places, each in nodes of its own. The page must be there. */
    createEntries(entries: readonly Entry[]): { copies: DocumentFragment[]; places: AddonModDataTemplatePlace<Entry>[] } {
        const places: AddonModDataTemplatePlace<Entry>[] = [];
        const copies = entries.map((entry) => {
            const copy = this.pattern!.cloneNode(true) as DocumentFragment;
            this.fill(copy, entry, places);
            // Nobody needs a row for what an entry does not have.
            for (const cell of copy.querySelectorAll(`.${BESIDE}`)) {
                if (isBlank(cell)) {
                    (cell.closest('tr') ?? cell).remove();
                }
            }

            return copy;
        });
        cleanAttributes(copies.flatMap((copy) => [...copy.querySelectorAll('[data-filled]')]));

        return { copies, places };
    }

    private fill(copy: DocumentFragment, entry: Entry, places: AddonModDataTemplatePlace<Entry>[]): void {
        // No iterator: documents keep those up to date for ever, which makes 500 entries slow to move.
        const walker = copy.ownerDocument.createTreeWalker(copy, NodeFilter.SHOW_TEXT);
        const texts: Text[] = [];
        while (walker.nextNode()) {
            texts.push(walker.currentNode as Text);
        }
        for (const text of texts.filter(({ data }) => data.includes('\uE000'))) {
            // Every second piece is the number of a part.
            const pieces = text.data.split(TOKENS).map((piece, index) => {
                const part = index % 2 ? this.parts[Number(piece)] : undefined;
                const value = part ? (part.text?.(entry) ?? '') : piece;
                if (!part?.component || !part.inputs?.(entry) || text.parentElement?.closest('option, textarea, svg, math')) {
                    return value;
                }
                const element = copy.ownerDocument.createElement('span');
                element.textContent = value;
                places.push({ element, entry, part });

                return element;
            });
            text.replaceWith(...pieces);
        }
        for (const element of copy.querySelectorAll('*')) {
            for (const attribute of [...element.attributes].filter(({ value }) => value.includes('\uE000'))) {
                attribute.value = attribute.value.replace(TOKENS, (_found, index) => this.describe(Number(index), entry));
                element.setAttribute('data-filled', '');
            }
        }
    }

    private describe(index: number, entry: Entry): string {
        const part = this.parts[index];

        return part?.attribute?.(entry) ?? part?.text?.(entry) ?? '';
    }
}

const countColumns = ({ cells }: HTMLTableRowElement): number => [...cells].reduce((sum, { colSpan }) => sum + colSpan, 0);

/** Removes an element, and whatever holds nothing without it. */
function removeEmpty(element: Element): void {
    for (let rest: Element | null = element; rest && !rest.hasChildNodes();) {
        const around: Element | null = rest.parentElement;
        rest.remove();
        rest = around;
    }
}

const isHollow = (part: Element): boolean =>
    !part.textContent!.trim() && !part.querySelector('img, hr, input, select, textarea, button, audio, video, iframe, svg');

const isBlank = (part: ParentNode & Node): boolean =>
    !part.textContent!.trim() && !part.querySelector(':not(br, wbr, :is(p, div, b, i, u, em, strong, font, center):empty)');

/** What students write may turn a harmless attribute into a harmful one (`href`, `style`). All at once: each cleaning has its price. */
function cleanAttributes(elements: Element[]): void {
    elements.forEach((element, index) => element.setAttribute('data-filled', String(index)));
    // Cells lose their tags outside a table, and everything else leaves it.
    const html = elements.map((element) => `<table>${(element.cloneNode() as Element).outerHTML}</table>`).join('');
    const cleaned = [...CoreHtmlCleaner.cleanToFragment(html).querySelectorAll('[data-filled]')];
    const byNumber = new Map(cleaned.map((element) => [element.getAttribute('data-filled'), element]));
    for (const element of elements) {
        const attributes = byNumber.get(element.getAttribute('data-filled'))?.attributes ?? [];
        element.getAttributeNames().forEach((name) => element.removeAttribute(name));
        [...attributes].forEach(({ name, value }) => name !== 'data-filled' && element.setAttribute(name, value));
    }
}
