import { Service, signal } from '@angular/core';

/** What people must know about the stored data, besides which tab has them. */
@Service()
export class CoreStoreHealth {
    /** Whether anything stays on the device once the page is closed. */
    readonly isKept = signal(true);

    /** Whether the device has no space for anything new. What is there can be read. */
    readonly isFull = signal(false);

    /** Set when a database was damaged and has been replaced by what could be read of it, until the user has been told. */
    readonly rescue = signal<{ needsRestart: boolean } | undefined>(undefined);
}
