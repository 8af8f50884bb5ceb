import { DestroyRef, Directive, effect, ElementRef, inject, input, linkedSignal, type Signal } from '@angular/core';

import { onIdle } from '@singletons/idle';

/** How many rows a block takes in at its end. */
export const ROWS_OF_BLOCK = 16;

/** Rows that stand together in an element of their own. */
export interface CoreRowBlock<Row> {
    id: number;
    rows: readonly Row[];
}

/**
 * Puts rows that follow each other into blocks. A row stays in the block it was in, as moving it would draw it anew, with all that
 * somebody is writing in it. Only one that was moved to another place in the list may change.
 */
export function groupRows<Row>(
    rows: readonly Row[],
    getKey: (row: Row) => unknown,
    before: ReadonlyArray<CoreRowBlock<Row>> = [],
): Array<CoreRowBlock<Row>> {
    const homes = new Map(before.flatMap(({ id, rows: known }) => known.map((row) => [getKey(row), id] as const)));
    const lastPlaces = new Map(rows.map((row, place) => [homes.get(getKey(row)), place]));
    const used = new Set<number>();
    const blocks: Array<{ id: number; rows: Row[] }> = [];
    let next = Math.max(0, ...before.map(({ id }) => id + 1));

    rows.forEach((row, place) => {
        const home = homes.get(getKey(row));
        const block = blocks.at(-1);
        const isOpen = block && (block.rows.length < ROWS_OF_BLOCK || lastPlaces.get(block.id)! > place);
        if (block && (home === block.id || (isOpen && (home === undefined || used.has(home))))) {
            block.rows.push(row);
        } else {
            const id = home === undefined || used.has(home) ? next++ : home;
            used.add(id);
            blocks.push({ id, rows: [row] });
        }
    });

    const known = new Map(before.map((block) => [block.id, block]));

    // What did not change stays the same object, so that it is not drawn anew.
    return blocks.map((block) => {
        const old = known.get(block.id);
        const isSame = old?.rows.length === block.rows.length && old.rows.every((row, place) => row === block.rows[place]);

        return isSame ? old : block;
    });
}

/** The blocks of rows that change. */
export function followRows<Row>(
    source: () => readonly Row[],
    getKey: (row: Row) => unknown,
): Signal<ReadonlyArray<CoreRowBlock<Row>>> {
    return linkedSignal<readonly Row[], ReadonlyArray<CoreRowBlock<Row>>>({
        source,
        computation: (rows, previous) => groupRows(rows, getKey, previous?.value),
    });
}

/**
 * A block of rows that costs nothing while it is far from the screen: browsers go through all rows for each frame and each tap otherwise.
 * It is as high as it was when it was last drawn, so that nothing moves. Single rows are too many for that. It stands for itself all the
 * time, since to change that would have the whole page laid out anew.
 */
@Directive({ selector: '[coreRowBlock]', host: { style: 'contain: content; contain-intrinsic-block-size: auto 1000px' } })
export class CoreRowBlockDirective {
    /** What its height follows from, such as how many rows it has. When that changes, it is drawn also where nobody sees it. */
    readonly coreRowBlock = input.required<number | string>();

    private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    private readonly widths = new ResizeObserver(([entry]) => this.look(entry.borderBoxSize[0].inlineSize));
    /** How wide it was when it was last drawn. */
    private width = 0;
    private stay?: () => void;

    constructor() {
        effect(() => {
            this.coreRowBlock();
            // Browsers draw what is on screen by themselves, and keep what somebody reads there in its place only while its style stays.
            if (this.host.style.getPropertyValue('content-visibility') && isInWindow(this.host)) {
                return;
            }
            this.draw();
            this.widths.unobserve(this.host);
            this.widths.observe(this.host);
        });
        inject(DestroyRef).onDestroy(() => {
            this.stay?.();
            this.widths.disconnect();
        });
    }

    /** Draws it wherever it is, so that the browser knows its height. */
    private draw(): void {
        this.width = 0;
        this.stay?.();
        this.host.style.removeProperty('content-visibility');
    }

    private look(width: number): void {
        // Pages below others have no size.
        if (!width || width === this.width) {
            return;
        }
        this.draw();
        this.width = width;
        // Texts are shown a moment after their row.
        this.stay = onIdle(() => this.host.style.setProperty('content-visibility', 'auto'), 1000);
    }
}

function isInWindow(element: Element): boolean {
    const { top, bottom, left, right } = element.getBoundingClientRect();

    return bottom > 0 && top < innerHeight && right > 0 && left < innerWidth;
}
