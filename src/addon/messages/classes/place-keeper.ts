/** How near the end counts as being there, in pixels. */
const NEARNESS = 5;

/**
 * Keeps what the user looks at in its place, whatever comes above it or changes its height. At the end it stays at the end. Not every
 * browser does so by itself.
 */
export class AddonMessagesPlaceKeeper {
    private readonly resizes = new ResizeObserver(() => this.settle());
    private isAtEnd = true;
    /** Where the scroller was, and how high, when the place was last noted. */
    private scrollTop = 0;
    private height = 0;
    /** A row that was in view then, and how far below the top of the view one of its edges was. */
    private anchor?: { row: Element; edge: 'top' | 'bottom'; place: number };

    /**
     * @param scroller What scrolls.
     * @param content All that it holds.
     * @param list The blocks of rows.
     * @param settled Is told whenever the view has moved, with whether it is at the end.
     */
    constructor(
        private readonly scroller: HTMLElement,
        content: Element,
        private readonly list: Element,
        private readonly settled: (isAtEnd: boolean) => void,
    ) {
        scroller.style.setProperty('overflow-anchor', 'none');
        scroller.addEventListener('scroll', this.settle, { passive: true });
        this.resizes.observe(scroller);
        this.resizes.observe(content);
    }

    scrollToEnd(): void {
        this.isAtEnd = true;
        this.scroller.scrollTop = this.scroller.scrollHeight;
        this.settle();
    }

    stop(): void {
        this.resizes.disconnect();
        this.scroller.removeEventListener('scroll', this.settle);
    }

    /** The user may have scrolled, and rows may have changed, since the place was noted: only the latter is made good. */
    private readonly settle = (): void => {
        const { scroller, anchor } = this;
        if (!scroller.clientHeight) {
            // Another page covers it. Whoever comes back goes on where they were.
            return;
        }
        const growth = scroller.clientHeight - this.height;
        const moved = scroller.scrollTop - this.scrollTop;
        // Browsers move a view that changes its height, as when a keyboard opens and the tabs below make room, and one whose rows become
        // lower, as on a phone that is turned. Nobody has scrolled then: who scrolls up does not arrive at the end.
        const scrolled = growth || (moved < -NEARNESS && this.getRest() < 1) ? 0 : moved;
        if (this.isAtEnd && scrolled >= 0) {
            scroller.scrollTop = scroller.scrollHeight;
        } else if (anchor?.row.isConnected) {
            // What is at the foot of the view stays there when the keyboard takes a part of it.
            const shift = this.getPlace(anchor.row, anchor.edge) - (anchor.place - scrolled) - growth;
            if (Math.abs(shift) >= 1) {
                scroller.scrollTop += shift;
            }
        }
        this.note();
        this.settled(this.isAtEnd);
    };

    private note(): void {
        this.isAtEnd = this.getRest() < NEARNESS;
        this.scrollTop = this.scroller.scrollTop;
        this.height = this.scroller.clientHeight;
        this.anchor = this.findAnchor();
    }

    /** How much there is below the view. */
    private getRest(): number {
        const { scrollHeight, scrollTop, clientHeight } = this.scroller;

        return scrollHeight - scrollTop - clientHeight;
    }

    /** The foot of the first row in view: above it a date or a name may go when older messages come. */
    private findAnchor(): typeof this.anchor {
        const row = this.findFirstVisible();
        if (!row) {
            return undefined;
        }
        const bottom = this.getPlace(row, 'bottom');

        // A row that is longer than the view may still grow at its end.
        return bottom <= this.height
            ? { row, edge: 'bottom', place: bottom }
            : { row, edge: 'top', place: this.getPlace(row, 'top') };
    }

    private findFirstVisible(): Element | undefined {
        const block = this.findFirstIn(this.list);

        return block && this.findFirstIn(block);
    }

    private findFirstIn({ children }: Element): Element | undefined {
        const { top } = this.scroller.getBoundingClientRect();
        let [low, high] = [0, children.length];
        while (low < high) {
            const middle = (low + high) >> 1;
            if (children[middle].getBoundingClientRect().bottom > top) {
                high = middle;
            } else {
                low = middle + 1;
            }
        }

        return children[low];
    }

    private getPlace(row: Element, edge: 'top' | 'bottom'): number {
        return row.getBoundingClientRect()[edge] - this.scroller.getBoundingClientRect().top;
    }
}
