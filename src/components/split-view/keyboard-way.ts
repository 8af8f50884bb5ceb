const ROW = 'ion-item';

/**
 * Leads people with a keyboard or a screen reader from the row of a list to the item that it opens beside it, and back to that row:
 * hundreds of others may lie between them.
 */
export class CoreSplitViewKeyboardWay {
    private isGoingBack = false;
    private pressed?: Element;

    constructor(
        private readonly host: HTMLElement,
        private readonly details: HTMLElement,
    ) {
        host.addEventListener('click', (event) => this.notePressed(event), true);
        details.addEventListener('keydown', ({ key, shiftKey }) => (this.isGoingBack = key === 'Tab' && shiftKey));
        host.addEventListener('focusin', ({ target, relatedTarget }) => {
            const cameFromItem = this.isGoingBack && details.contains(relatedTarget as Node | null);
            this.isGoingBack = false;
            if (cameFromItem && !details.contains(target as Node) && (target as Element).closest(ROW)) {
                // A row that is gone, since its work is done, had the others below it.
                const row =
                    host.querySelector<HTMLElement>(`${ROW}[aria-current='true']`) ?? host.querySelector<HTMLElement>(ROW);
                row?.shadowRoot?.querySelector<HTMLElement>('[part="native"]')?.focus();
            }
        });
    }

    /** Whether somebody has pressed a row or a button of the list without a pointer. Those with a mouse stay where they are. */
    isTaken(): boolean {
        return !!this.pressed?.matches(':focus') && this.isInList(document.activeElement);
    }

    /** What opens now does so by itself. */
    leave(): void {
        this.pressed = undefined;
    }

    /** The next stop of the keyboard is the first control of the item. */
    goToItem(): void {
        const page = this.details.querySelector<HTMLElement>('.ion-page:not(.ion-page-hidden)');
        if (page && this.isInList(document.activeElement)) {
            page.tabIndex = -1;
            page.focus({ preventScroll: true });
        }
    }

    private notePressed(event: MouseEvent): void {
        // Neither keys nor screen readers count clicks. After a search, the first result opens by itself.
        const isChosen = !event.detail && !(event.target as Element).closest('form');
        this.pressed = isChosen ? (event.composedPath()[0] as Element) : undefined;
    }

    private isInList(element: Element | null): boolean {
        return this.host.contains(element) && !this.details.contains(element);
    }
}
