import { effect, type Injector, untracked } from '@angular/core';
import { Observable } from 'rxjs';

/** Scripts of sites follow what changes by streams, where the app has signals. Each gives what is there at once, and then all that is new. */
export function toStream<T>(read: () => T, injector: Injector): Observable<T> {
    return new Observable((subscriber) => {
        let last = untracked(read);
        subscriber.next(last);
        const following = effect(
            () => {
                const value = read();
                if (value !== last) {
                    last = value;
                    untracked(() => subscriber.next(value));
                }
            },
            { injector, manualCleanup: true },
        );

        return () => following.destroy();
    });
}
