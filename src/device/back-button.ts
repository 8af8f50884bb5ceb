import { Observable } from 'rxjs';

/** The device's own way back: a button, a gesture, or the browser's back button. */
export abstract class DeviceBackButton {
    abstract readonly pressed: Observable<unknown>;

    /** Tells how many presses the app has something to do for, as it is now. Those beyond may lead out of it unasked. */
    abstract expectPresses(count: number): void;

    /** What the device does when there is nothing left to go back to. */
    abstract leaveApp(): void;
}
