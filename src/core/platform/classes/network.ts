import { fromEvent, merge, Observable, Subject } from 'rxjs';

import { DeviceNetwork } from '@device/network';

/** Follows the browser's word on the connection. A browser does not tell what kind of connection it is. */
export class BrowserNetwork extends DeviceNetwork {
    readonly type = undefined;

    onConnect(): Observable<Event> {
        return this.listen('online');
    }

    onDisconnect(): Observable<Event> {
        return this.listen('offline');
    }

    onchange(): Observable<Event> {
        return merge(this.onConnect(), this.onDisconnect());
    }

    private listen(eventName: 'online' | 'offline'): Observable<Event> {
        const events = new Subject<Event>();
        fromEvent(window, eventName).subscribe(events);

        return events;
    }
}
