import { NEVER, Observable } from 'rxjs';

import { DeviceQRScanner, QRScannerStatus } from '@device/qr-scanner';

/** Only the mobile app scans codes; a browser is never allowed to. */
export class BrowserQRScanner extends DeviceQRScanner {
    async prepare(): Promise<QRScannerStatus> {
        return { authorized: false };
    }

    scan(): Observable<string> {
        return NEVER;
    }

    async show(): Promise<void> {}

    async hide(): Promise<void> {}

    async destroy(): Promise<void> {}
}
