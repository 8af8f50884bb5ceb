import { Observable } from 'rxjs';

/** The connection types that a device reports. */
export const DeviceConnection = {
    UNKNOWN: 'unknown',
    ETHERNET: 'ethernet',
    WIFI: 'wifi',
    CELL_2G: '2g',
    CELL_3G: '3g',
    CELL_4G: '4g',
    CELL: 'cellular',
    NONE: 'none',
} as const;

export type DeviceConnectionType = (typeof DeviceConnection)[keyof typeof DeviceConnection];

export abstract class DeviceNetwork {
    /** Absent where the device does not tell, as in most browsers. */
    abstract readonly type?: DeviceConnectionType;
    /** Whether the device ever tells the type. */
    readonly tellsType: boolean = true;

    /** Each call gives a stream of its own, with the events from then on. */
    abstract onConnect(): Observable<unknown>;
    abstract onDisconnect(): Observable<unknown>;
    abstract onchange(): Observable<unknown>;
}
