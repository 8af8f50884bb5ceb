import { computed, signal } from '@angular/core';

import { CoreCanceledError } from '@classes/canceled-error';

/** The search that a screen waits for. What it finds is dropped once the user has cleared the field or searches for something else. */
export class CoreOngoingSearch {
    private readonly latest = signal<Promise<unknown> | undefined>(undefined);

    readonly isRunning = computed(() => !!this.latest());

    /** Gives what was found. Fails as an action that was cancelled, of which nobody is told, when that is not wanted any more. */
    async run<Found>(search: Promise<Found>): Promise<Found> {
        this.latest.set(search);
        const [outcome] = await Promise.allSettled([search]);
        if (this.latest() !== search) {
            throw new CoreCanceledError();
        }
        this.latest.set(undefined);
        if (outcome.status === 'rejected') {
            throw outcome.reason;
        }

        return outcome.value;
    }

    cancel(): void {
        this.latest.set(undefined);
    }
}
