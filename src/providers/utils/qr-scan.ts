import { inject, Injector, Service } from '@angular/core';
import { Subscription } from 'rxjs';

import { CoreModals } from '@navigation/modals';
import { CoreCanceledError } from '@classes/canceled-error';
import { DeviceQRScanner } from '@device/qr-scanner';
import { CoreAppProvider } from '@providers/app';

/** By this class the app's styles let the camera's picture through. */
const SCANNING_CLASS = 'core-scanning-qr';

/** Reads QR codes. Reached through `CoreUtilsProvider`. */
@Service()
export class CoreQRScan {
    private readonly app = inject(CoreAppProvider);
    private readonly injector = inject(Injector);
    private readonly scanner = inject(DeviceQRScanner);

    /** The running scan; there is one at most. */
    private qrScanData?: { deferred: PromiseWithResolvers<string>; observable: Subscription };
    /** Counts requests to stop: one may come while the user is still being asked for the camera. */
    private stops = 0;

    canScanQR(): boolean {
        return this.app.isHandheld() && (this.app.isMobile() || this.app.canGetUserMedia());
    }

    /** Shows the scanning screen. Resolves with nothing when the user closed it. */
    async scanQR(title?: string): Promise<string | undefined> {
        return this.injector.get(CoreModals).open('CoreViewerQRScannerPage', { title }, { fullscreen: true });
    }

    /** Resolves with the first text read. Whoever asks during a scan gets that scan's result. */
    async startScanQR(): Promise<string> {
        if (!this.canScanQR()) {
            return Promise.reject("QRScanner isn't available in desktop apps.");
        }

        const { stops } = this;
        try {
            const { authorized } = await this.scanner.prepare();
            if (stops !== this.stops) {
                void this.scanner.destroy().catch(() => undefined);
                throw new CoreCanceledError();
            }
            if (!authorized) {
                throw 'The user denied camera access.';
            }

            return await (this.qrScanData?.deferred.promise ?? this.scan());
        } catch (error) {
            if (error && typeof error === 'object' && !(error as Error).message) {
                (error as Error).message = (error as { _message?: string })._message ?? '';
            }

            throw error;
        }
    }

    /** Ends the scan with a text or, when `isError` is set, a failure; with neither it counts as cancelled. */
    stopScanQR(data?: unknown, isError = false): void {
        this.stops++;
        const scan = this.qrScanData;
        if (!scan) {
            return;
        }

        this.qrScanData = undefined;
        document.body.classList.remove(SCANNING_CLASS);
        void this.scanner.hide().catch(() => undefined);
        void this.scanner.destroy().catch(() => undefined);
        scan.observable.unsubscribe();

        if (isError) {
            scan.deferred.reject(data);
        } else if (data !== undefined) {
            scan.deferred.resolve(data as string);
        } else {
            scan.deferred.reject(new CoreCanceledError());
        }
    }

    private async scan(): Promise<string> {
        const deferred = Promise.withResolvers<string>();
        const observable = new Subscription();
        const scan = { deferred, observable };
        this.qrScanData = scan;
        observable.add(this.scanner.scan().subscribe((text) => this.stopScanQR(text)));

        try {
            await this.scanner.show();
            if (this.qrScanData === scan) {
                document.body.classList.add(SCANNING_CLASS);
            }
        } catch (error) {
            this.stopScanQR(error, true);
        }

        return deferred.promise;
    }
}
