const ROW = 'ion-item';

/**
 * Leads people with a keyboard from the row of a list to the item that it opens beside it, and back to that row: hundreds of others
 * may lie between them.
 */
export class CoreSplitViewKeyboardWay {
    private isGoingBack = false;

    constructor(
        private readonly host: HTMLElement,
        private readonly details: HTMLElement,
    ) {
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

    /** Whether somebody has chosen a row with the keyboard. Those with a mouse stay where they are. */
    isTaken(): boolean {
        return !!document.activeElement?.matches(`${ROW}.ion-focused`) && this.isInList(document.activeElement);
    }

    /** The next stop of the keyboard is the first control of the item. */
    goToItem(): void {
        const page = this.details.querySelector<HTMLElement>('.ion-page:not(.ion-page-hidden)');
        if (page && this.isInList(document.activeElement)) {
            page.tabIndex = -1;
            page.focus({ preventScroll: true });
        }
    }

    private isInList(element: Element | null): boolean {
        return this.host.contains(element) && !this.details.contains(element);
    }
}
