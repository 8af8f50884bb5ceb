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
    private keepsRest = true;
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
        const { entries, canLoadMore } = await this.read({ page: 0, from: 0 });
        if (!this.loads.show(load)) {
            return;
        }
        this.listNumber++;
        if (this.keepsRest && this.place.page > 1 && canLoadMore) {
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
        }
        this.firstCount = entries.length;
        this.keepsRest = true;
        this.loadMoreError.set(false);
    }

    /** Has the next beginning take the place of the whole list: for people who want to see it anew, from its top. */
    startOver(): void {
        this.keepsRest = false;
    }

    /** Takes away what the site's list has lost too, so that nothing is passed over further down. */
    remove(isGone: (entry: Entry) => boolean): void {
        const left = this.entries().filter((entry) => !isGone(entry));
        this.place = { ...this.place, from: this.place.from - (this.entries().length - left.length) };
        this.entries.set(left);
    }

    /** Forgets what is shown, before another list takes its place: one in another order, or of another search. */
    reset(): void {
        this.loads.show(this.loads.begin());
        this.listNumber++;
        this.place = { page: 0, from: 0 };
        this.entries.set([]);
        this.canLoadMore.set(false);
        this.loadMoreError.set(false);
    }

    /** Never fails: `loadMoreError` says so. */
    async loadMore(done: () => void): Promise<void> {
        const list = this.listNumber;
        const { page, from } = this.place;
        this.loadMoreError.set(false);
        try {
            const { entries, canLoadMore } = await this.read({ page, from });
            if (list === this.listNumber) {
                const isShown = this.createFilter(this.entries());
                this.entries.update((shown) => [...shown, ...entries.filter((entry) => !isShown(entry))]);
                this.place = { page: page + 1, from: from + entries.length };
                // A site may count entries that it does not give.
                this.canLoadMore.set(canLoadMore && entries.length > 0);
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
