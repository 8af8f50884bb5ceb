/*
 * Draws on two sources: the browser's online flag, read anew whenever the type is asked for, and
 * its connection object, taken once at construction and possibly missing. Events pass through a
 * Subject, so listening starts with the call itself, and a late subscriber gets nothing that came
 * before.
 */
import { fromEvent, merge, Observable, Subject } from 'rxjs';

import { DeviceConnection, DeviceConnectionType, DeviceNetwork } from '@device/network';

/** What some browsers of phones tell of the connection. */
interface ConnectionInformation extends EventTarget {
    type?: string;
}

const TYPES: Record<string, DeviceConnectionType> = {
    cellular: DeviceConnection.CELL,
    ethernet: DeviceConnection.ETHERNET,
    wifi: DeviceConnection.WIFI,
};

/** Follows the browser's word on the connection. Few browsers tell what kind of connection it is. */
export class BrowserNetwork extends DeviceNetwork {
    private readonly connection = (navigator as { connection?: ConnectionInformation }).connection;
    override readonly tellsType = this.connection?.type !== undefined;

    get type(): DeviceConnectionType | undefined {
        // Undefined means offline or a kind that TYPES lacks. The online flag goes first: 'wifi'
        // counts for nothing while offline.
        return navigator.onLine ? TYPES[this.connection?.type ?? ''] : undefined;
    }

    onConnect(): Observable<Event> {
        return this.listen('online');
    }

    onDisconnect(): Observable<Event> {
        return this.listen('offline');
    }

    onchange(): Observable<Event> {
        const changes = new Subject<Event>();
        // Without the object this Subject stays silent, and the merged stream carries the online
        // and offline events alone.
        if (this.connection) {
            fromEvent(this.connection, 'change').subscribe(changes);
        }

        return merge(this.onConnect(), this.onDisconnect(), changes);
    }

    private listen(eventName: 'online' | 'offline'): Observable<Event> {
        const events = new Subject<Event>();
        fromEvent(window, eventName).subscribe(events);

        return events;
    }
}
