import { Observable } from 'rxjs';

export interface QRScannerStatus {
    /** Whether the camera may be used. */
    authorized: boolean;
}

/** Reads QR codes with the device's camera. */
export abstract class DeviceQRScanner {
    /** Asks for the camera. */
    abstract prepare(): Promise<QRScannerStatus>;
    /** The texts read, until the subscription ends. */
    abstract scan(): Observable<string>;
    /** Shows the picture of the camera behind the page. */
    abstract show(): Promise<void>;
    abstract hide(): Promise<void>;
    abstract destroy(): Promise<void>;
}
