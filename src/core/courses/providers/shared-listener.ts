import { inject, Service } from '@angular/core';

import { CoreEventName, CoreEventObserver, CoreEventsData, CoreEventsProvider } from '@providers/events';

interface SharedListener {
    observer: CoreEventObserver;
    callBacks: Set<(data: never) => void>;
}

/**
 * Listens to events of an account once for many cards. The bus logs each listener that comes or goes, and with hundreds of cards
 * that alone made the first letter of a filter wait.
 */
@Service()
export class CoreCoursesSharedListener {
    private readonly events = inject(CoreEventsProvider);
    private readonly listeners = new Map<string, SharedListener>();

    on<Name extends CoreEventName>(
        eventName: Name,
        callBack: (data: CoreEventsData[Name]) => void,
        siteId: string,
    ): CoreEventObserver {
        const key = `${eventName} ${siteId}`;
        const listener = this.listeners.get(key) ?? this.listen(eventName, siteId);
        this.listeners.set(key, listener);
        listener.callBacks.add(callBack);

        return {
            off: () => {
                if (listener.callBacks.delete(callBack) && !listener.callBacks.size) {
                    listener.observer.off();
                    this.listeners.delete(key);
                }
            },
        };
    }

    private listen<Name extends CoreEventName>(eventName: Name, siteId: string): SharedListener {
        const callBacks: SharedListener['callBacks'] = new Set();
        const notify = (data: CoreEventsData[Name]): void => [...callBacks].forEach((callBack) => callBack(data as never));

        return { callBacks, observer: this.events.on(eventName, notify, siteId) };
    }
}
