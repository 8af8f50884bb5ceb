import { getScrollElement } from '@providers/utils/dom-scroll';

/** How long after a movement of the page people may still be scrolling, in milliseconds: some browsers never tell the end. */
const MOVEMENT = 200;

/**
 * Keeps the row that somebody reads in its place when those above it grow or shrink, in browsers that do not do so by themselves.
 * A page that moves is left alone, since that would stop it under the finger.
 */
export class CorePlaceKeeper {
    private readonly scroller: HTMLElement;
    private readonly sizes = new ResizeObserver(() => this.settle());
    private scrollTop = 0;
    private movedAt = 0;
    /** What was at the upper edge, from a block of rows down to a paragraph, which may be drawn anew, and how far below the edge. */
    private places: ReadonlyArray<{ element: Element; top: number }> = [];

    constructor(
        private readonly list: HTMLElement,
        content: HTMLElement,
    ) {
        this.scroller = getScrollElement(content);
        this.scroller.addEventListener('scroll', this.noteMovement, { passive: true });
        this.sizes.observe(list);
    }

    stop(): void {
        this.scroller.removeEventListener('scroll', this.noteMovement);
        this.sizes.disconnect();
    }

    private readonly noteMovement = (): void => {
        this.movedAt = performance.now();
        this.note();
    };

    private settle(): void {
        const place = this.places.findLast(({ element }) => element.isConnected && element.getClientRects().length);
        const { scrollTop } = this.scroller;
        // Whoever has moved the page since knew how high the rows are by now.
        if (place && scrollTop === this.scrollTop && performance.now() - this.movedAt > MOVEMENT) {
            const shift = this.getTop(place.element) - place.top;
            // Even to set the same place again would end a movement that was only just begun.
            if (Math.abs(shift) >= 1) {
                this.scroller.scrollTop += shift;
            }
        }
        this.note();
    }

    private note(): void {
        this.scrollTop = this.scroller.scrollTop;
        const places = [];
        // At the very top people want to see what is new.
        let next = this.scrollTop > 0 ? this.findFirst(this.list) : undefined;
        while (next) {
            const top = this.getTop(next);
            places.push({ element: next, top });
            next = top < 0 ? this.findFirst(next) : undefined;
        }
        this.places = places;
    }

    /** The first child that ends below the upper edge. */
    private findFirst({ children }: Element): Element | undefined {
        const edge = this.scroller.getBoundingClientRect().top;

        return [...children].find((child) => child.getBoundingClientRect().bottom > edge);
    }

    private getTop(element: Element): number {
        return element.getBoundingClientRect().top - this.scroller.getBoundingClientRect().top;
    }
}
