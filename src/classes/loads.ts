/**
 * Several loads of one screen may be under way at once, as when something is sent while the user refreshes. One that took longer than
 * the next would show how things were before.
 */
export class CoreLoads {
    private last = 0;
    private shown = 0;

    /** Gives the number of a load that begins. */
    begin(): number {
        return ++this.last;
    }

    /** Whether a newer load is shown already. */
    isOutdated(load: number): boolean {
        return load < this.shown;
    }

    /** To be asked when a load has brought all: whether that may be shown. From then on, nothing older may. */
    show(load: number): boolean {
        const isShown = !this.isOutdated(load);
        if (isShown) {
            this.shown = load;
        }

        return isShown;
    }
}
