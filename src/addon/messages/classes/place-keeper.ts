/** How near the end counts as being there, in pixels. */
const NEARNESS = 5;

/**
 * Keeps what the user looks at in its place, whatever comes above it or changes its height. At the end it stays at the end. Not every
 * browser does so by itself.
 */
export class AddonMessagesPlaceKeeper {
    private readonly resizes = new ResizeObserver(() => this.keepPlace());
    private isAtEnd = true;
    private height = 0;
    /** A row in view, and how far below the top of the view it begins. */
    private anchor?: { row: Element; top: number };

    /**
     * @param scroller What scrolls.
     * @param content All that it holds.
     * @param list The rows.
     * @param scrolled Is told whenever the view moves, with whether it is at the end.
     */
    constructor(
        private readonly scroller: HTMLElement,
        content: Element,
        private readonly list: Element,
        private readonly scrolled: (isAtEnd: boolean) => void,
    ) {
        scroller.style.setProperty('overflow-anchor', 'none');
        scroller.addEventListener('scroll', this.note, { passive: true });
        this.resizes.observe(scroller);
        this.resizes.observe(content);
    }

    scrollToEnd(): void {
        this.isAtEnd = true;
        this.scroller.scrollTop = this.scroller.scrollHeight;
    }

    stop(): void {
        this.resizes.disconnect();
        this.scroller.removeEventListener('scroll', this.note);
    }

    private readonly note = (): void => {
        const { scrollHeight, scrollTop, clientHeight } = this.scroller;
        if (clientHeight !== this.height) {
            // The keyboard is opening or closing: the place is put right in a moment.
            return;
        }
        this.isAtEnd = scrollHeight - scrollTop - clientHeight < NEARNESS;
        this.noteAnchor();
        this.scrolled(this.isAtEnd);
    };

    private keepPlace(): void {
        const { scroller, anchor } = this;
        const growth = scroller.clientHeight - this.height;
        if (this.isAtEnd) {
            scroller.scrollTop = scroller.scrollHeight;
        } else if (anchor?.row.isConnected) {
            // What is at the foot of the view stays there when the keyboard takes a part of it.
            scroller.scrollTop += this.getTop(anchor.row) - anchor.top - growth;
        }
        this.height = scroller.clientHeight;
        this.noteAnchor();
        this.scrolled(this.isAtEnd);
    }

    /** Finds the first row that ends in the view. */
    private noteAnchor(): void {
        const rows = this.list.children;
        let [low, high] = [0, rows.length];
        while (low < high) {
            const middle = (low + high) >> 1;
            if (this.getTop(rows[middle]) + rows[middle].clientHeight > 0) {
                high = middle;
            } else {
                low = middle + 1;
            }
        }
        const row = rows[low];
        this.anchor = row && { row, top: this.getTop(row) };
    }

    private getTop(row: Element): number {
        return row.getBoundingClientRect().top - this.scroller.getBoundingClientRect().top;
    }
}
