import { Signal, signal } from '@angular/core';

/**
 * Follows a list that its owner may change in place, which signals do not notice: call `check` in `ngDoCheck`.
 */
export class CoreTrackedList<T> {
    private readonly current = signal<readonly T[]>([]);
    /** A copy of the list as it was at the last check. */
    readonly entries: Signal<readonly T[]> = this.current.asReadonly();

    check(list: readonly T[] | null | undefined): void {
        const known = this.current();
        const entries = list ?? [];
        if (entries.length !== known.length || entries.some((entry, index) => entry !== known[index])) {
            this.current.set([...entries]);
        }
    }
}
