import { signal } from '@angular/core';

import type { CoreScreen } from '@navigation/screen';

import type { AddonMessagesMember } from '../../providers/records';

/** One page of people. */
export interface AddonMessagesPeoplePage {
    people: AddonMessagesMember[];
    canLoadMore: boolean;
}

interface Source {
    /** Gives what is stored of the first page, or fails. */
    readStored?: () => Promise<AddonMessagesPeoplePage>;
    read: (first: number) => Promise<AddonMessagesPeoplePage>;
    /** Key of what to say of a failure that does not say why. */
    errorMessage: string;
}

/** People whom the site tells page by page: those stored show at once, and then those whom the site tells now. */
export class AddonMessagesPagedPeople {
    readonly people = signal<readonly AddonMessagesMember[]>([]);
    readonly canLoadMore = signal(false);
    readonly loadMoreError = signal(false);
    readonly loaded = signal(false);
    /** Changes with each new first page, so that answers for the one before are dropped. */
    private listNumber = 0;

    constructor(
        readonly screen: CoreScreen,
        private readonly source: Source,
    ) {}

    async start(): Promise<void> {
        const stored = await this.source.readStored?.().catch(() => undefined);
        if (stored) {
            this.people.set(stored.people);
            this.canLoadMore.set(stored.canLoadMore);
            this.loaded.set(true);
        }
        await this.load(true);
    }

    /** @param refresh Whether what comes takes the place of what is there, rather than following it. */
    async load(refresh = false): Promise<void> {
        const listNumber = refresh ? ++this.listNumber : this.listNumber;
        const first = refresh ? 0 : this.people().length;
        this.loadMoreError.set(false);
        try {
            const { people, canLoadMore } = await this.source.read(first);
            // A list that became shorter meanwhile goes on elsewhere.
            if (listNumber !== this.listNumber || first > this.people().length) {
                return;
            }
            const shown = refresh ? [] : this.people();
            const ids = new Set(shown.map(({ id }) => id));
            // Who came meanwhile moves the others on.
            this.people.set([...shown, ...people.filter(({ id }) => !ids.has(id))]);
            this.canLoadMore.set(canLoadMore);
            this.screen.loadError.set('');
        } catch (error) {
            if (listNumber !== this.listNumber) {
                return;
            }
            this.loadMoreError.set(true);
            this.screen.showLoadError(error, this.source.errorMessage, this.people().length > 0);
        }
        this.loaded.set(true);
    }

    async loadMore(complete?: () => void): Promise<void> {
        await this.load();
        complete?.();
    }

    change(userId: number, changes: Partial<AddonMessagesMember>): void {
        this.people.update((people) => people.map((person) => (person.id === userId ? { ...person, ...changes } : person)));
    }

    remove(userId: number): void {
        this.people.update((people) => people.filter(({ id }) => id !== userId));
    }
}
