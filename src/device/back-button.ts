import { Observable } from 'rxjs';

/** The device's own way back: a button, a gesture, or the browser's back button. */
export abstract class DeviceBackButton {
    abstract readonly pressed: Observable<unknown>;

    /** What the device does when there is nothing left to go back to. */
    abstract leaveApp(): void;
}
