import { signal } from '@angular/core';

import type { AddonBlockTimelineEvent, AddonBlockTimelinePage } from '../providers/timeline';

/** A list of events that grows page by page. */
export class AddonBlockTimelinePages {
    readonly events = signal<AddonBlockTimelineEvent[]>([]);
    /** Where the next page begins, if there is one. */
    readonly canLoadMore = signal<number | undefined>(undefined);
    readonly isLoading = signal(false);
    /** Whether the last attempt to load more failed. */
    readonly hasFailed = signal(false);

    private current?: AddonBlockTimelinePage;

    constructor(private readonly getPage: (afterEventId?: number) => Promise<AddonBlockTimelinePage>) {}

    /** Begins anew with a first page. */
    restart(page: AddonBlockTimelinePage = { events: [] }): void {
        this.current = page;
        this.events.set(page.events);
        this.canLoadMore.set(page.canLoadMore);
        this.isLoading.set(false);
        this.hasFailed.set(false);
    }

    /** Takes in a first page that came anew. What was loaded after it stays, so that nobody loses their place. */
    renew(page: AddonBlockTimelinePage = { events: [] }): void {
        const ids = new Set(page.events.map(({ id }) => id));
        const end = page.events.at(-1)?.timesort ?? 0;
        const rest = page.canLoadMore ? this.events().filter(({ id, timesort }) => timesort >= end && !ids.has(id)) : [];
        if (rest.length) {
            this.events.set([...page.events, ...rest]);
        } else {
            this.restart(page);
        }
    }

    /** One page at a time; one that comes after the list began anew is dropped. */
    async loadMore(): Promise<void> {
        const { current } = this;
        if (this.isLoading() || !this.canLoadMore()) {
            return;
        }
        this.isLoading.set(true);
        try {
            const { events, canLoadMore } = await this.getPage(this.canLoadMore());
            if (current === this.current) {
                const known = new Set(this.events().map(({ id }) => id));
                this.events.update((shown) => [...shown, ...events.filter(({ id }) => !known.has(id))]);
                this.canLoadMore.set(canLoadMore);
                this.hasFailed.set(false);
            }
        } catch (error) {
            if (current === this.current) {
                this.hasFailed.set(true);
                throw error;
            }
        } finally {
            if (current === this.current) {
                this.isLoading.set(false);
            }
        }
    }
}
