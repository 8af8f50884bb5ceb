import { Observable } from 'rxjs';

export type DeviceOrientation =
    'portrait-primary' | 'portrait-secondary' | 'landscape-primary' | 'landscape-secondary' | 'portrait' | 'landscape' | 'any';

export abstract class DeviceScreenOrientation {
    abstract readonly type: DeviceOrientation;

    abstract onChange(): Observable<unknown>;
    /** Fails where the orientation cannot be held. */
    abstract lock(orientation: DeviceOrientation): Promise<void>;
    abstract unlock(): void;
}
