import { signal } from '@angular/core';

import { CoreLoads } from './loads';

/** A part of a list, as a site gives it. */
export interface CoreListPart<Entry> {
    entries: readonly Entry[];
    canLoadMore: boolean;
}

/** Where the next part begins, for sites that count pages as for those that count entries. */
export interface CoreListPlace {
    page: number;
    from: number;
    /** Whether entries have moved up into this part since it was read. What was stored before does not tell which. */
    isMoved?: boolean;
}

/**
 * A list that a site gives in parts, for `<core-infinite-loading>`. What was added or removed on the site meanwhile makes no entry show
 * twice, and what comes for a list that was begun anew is dropped.
 */
export class CorePagedList<Entry> {
    readonly entries = signal<readonly Entry[]>([]);
    readonly canLoadMore = signal(false);
    /** Whether the last part did not come. */
    readonly loadMoreError = signal(false);

    private place: CoreListPlace = { page: 0, from: 0 };
    /** How many entries the first part had. */
    private firstCount = 0;
    /** Whether more than the first part is shown. */
    private hasRest = false;
    /** What was removed since the beginning was read. A stored answer may still have it. */
    private removed: readonly Entry[] = [];
    private startsOver = false;
    /** The load that was to start over: whichever is shown from then on does. */
    private startingLoad = Infinity;
    private readonly loads = new CoreLoads();
    /** Changes whenever another beginning is shown. What was to follow the one before is dropped. */
    private listNumber = 0;

    /**
     * @param read Reads the part that begins at a place.
     * @param getId Tells entries apart.
     * @param tellError Hears why a further part did not come.
     */
    constructor(
        private readonly read: (place: CoreListPlace) => Promise<CoreListPart<Entry>>,
        private readonly getId: (entry: Entry) => unknown,
        private readonly tellError?: (error: unknown) => void,
    ) {}

    /** Reads the beginning anew. What was loaded after it stays, so that nobody loses their place. Fails if that does not come. */
    async load(): Promise<void> {
        const load = this.loads.begin();
        if (this.startsOver) {
            this.startsOver = false;
            this.startingLoad = load;
        }
        const { entries, canLoadMore } = await this.read({ page: 0, from: 0 }).catch((error: unknown) => {
            if (this.startingLoad === load) {
                // A later load that nobody asked for must not cost people their place.
                this.startingLoad = Infinity;
            }
            throw error;
        });
        if (!this.loads.show(load)) {
            return;
        }
        this.listNumber++;
        const keepsRest = load < this.startingLoad;
        if (!keepsRest) {
            this.startingLoad = Infinity;
        }
        if (keepsRest && this.hasRest && canLoadMore) {
            const shown = this.entries();
            const isRead = this.createFilter(entries);
            // New entries push others down; what is missing among those that stayed is gone.
            const lastKept = shown.slice(0, this.firstCount).findLastIndex(isRead);
            this.entries.set([...entries, ...shown.slice(lastKept + 1).filter((entry) => !isRead(entry))]);
            this.place = { ...this.place, from: this.entries().length };
        } else {
            this.entries.set(entries);
            this.canLoadMore.set(canLoadMore);
            this.place = { page: 1, from: entries.length };
            this.hasRest = false;
        }
        this.firstCount = entries.length;
        this.removed = [];
        this.loadMoreError.set(false);
    }

    /** Has the next beginning take the place of the whole list: for people who want to see it anew, from its top. */
    startOver(): void {
        this.startsOver = true;
    }

    /** Takes away what the site's list has lost too, so that nothing is passed over further down. */
    remove(isGone: (entry: Entry) => boolean): void {
        const gone = this.entries().filter(isGone);
        if (gone.length) {
            // What moved up into the page before is found by reading that again.
            const { from, page } = this.place;
            this.place = { page: Math.max(0, page - 1), from: Math.max(0, from - gone.length), isMoved: true };
            this.removed = [...this.removed, ...gone];
            this.entries.update((entries) => entries.filter((entry) => !gone.includes(entry)));
        }
    }

    /** Forgets what is shown, before another list takes its place: one in another order, or of another search. */
    reset(): void {
        this.loads.show(this.loads.begin());
        this.listNumber++;
        this.place = { page: 0, from: 0 };
        this.firstCount = 0;
        this.hasRest = false;
        this.removed = [];
        this.entries.set([]);
        this.canLoadMore.set(false);
        this.loadMoreError.set(false);
    }

    /** Never fails: `loadMoreError` says so. */
    async loadMore(done: () => void): Promise<void> {
        const list = this.listNumber;
        const place = this.place;
        this.loadMoreError.set(false);
        try {
            const { entries, canLoadMore } = await this.read(place);
            if (list === this.listNumber) {
                const isKnown = this.createFilter([...this.entries(), ...this.removed]);
                this.entries.update((shown) => [...shown, ...entries.filter((entry) => !isKnown(entry))]);
                // After `reset()`, this may be the first part.
                this.hasRest = this.firstCount > 0;
                this.firstCount ||= entries.length;
                // Nobody knows whether the site answered before or after a removal: then the next part begins where that left it.
                const isMoved = this.place !== place;
                if (!isMoved) {
                    this.place = { page: place.page + 1, from: place.from + entries.length };
                }
                // A site may count entries that it does not give.
                this.canLoadMore.set(isMoved || (canLoadMore && entries.length > 0));
            }
        } catch (error) {
            if (list === this.listNumber) {
                this.loadMoreError.set(true);
                this.tellError?.(error);
            }
        }
        done();
    }

    private createFilter(entries: readonly Entry[]): (entry: Entry) => boolean {
        const ids = new Set(entries.map(this.getId));

        return (entry) => ids.has(this.getId(entry));
    }
}
