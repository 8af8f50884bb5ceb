import { inject, Injectable } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';
import { Observable } from 'rxjs';

import { DeviceQRScanner, QRScannerStatus } from '@device/qr-scanner';

/** How long the phone rests between two looks at the picture, in milliseconds. */
const REST = 80;
/** A longer side of the picture only costs time, in pixels. */
const MAX_SIDE = 1280;

/** Reads QR codes in the picture of the camera. What reads them is loaded when somebody scans. */
@Injectable()
export class BrowserQRScanner extends DeviceQRScanner {
    private readonly translate = inject(TranslateService);
    private readonly video = document.createElement('video');
    private decode?: typeof import('qr/decode.js').decodeQR;

    async prepare(): Promise<QRScannerStatus> {
        if (this.video.srcObject) {
            return { authorized: true };
        }
        this.decode = (await import('qr/decode.js')).decodeQR;
        try {
            this.video.srcObject = await navigator.mediaDevices.getUserMedia({
                video: { facingMode: 'environment', width: { ideal: MAX_SIDE } },
            });
        } catch (error) {
            switch ((error as Error).name) {
                case 'NotAllowedError':
                    return { authorized: false };
                case 'NotFoundError':
                // Safari's word for it.
                case 'OverconstrainedError':
                    throw new Error(this.translate.instant('core.platform.errornocapturedevice'));
                case 'NotReadableError':
                    throw new Error(this.translate.instant('core.platform.errorcapturebusy'));
                default:
                    throw error;
            }
        }

        return { authorized: true };
    }

    scan(): Observable<string> {
        return new Observable((subscriber) => {
            const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
            const look = () => {
                const text = this.read(context);
                if (text) {
                    subscriber.next(text);
                }
            };
            const timer = setInterval(look, REST);

            return () => clearInterval(timer);
        });
    }

    async show(): Promise<void> {
        const { video } = this;
        // Safari plays nothing within a page, nor by itself, without these.
        video.playsInline = true;
        video.muted = true;
        video.className = 'core-scanner-picture';
        document.body.append(video);
        await video.play();
    }

    async hide(): Promise<void> {
        this.video.remove();
    }

    async destroy(): Promise<void> {
        (this.video.srcObject as MediaStream | null)?.getTracks().forEach((track) => track.stop());
        this.video.srcObject = null;
    }

    /** Gives the text of a code that the camera sees now. */
    private read(context: CanvasRenderingContext2D): string | undefined {
        const { videoWidth, videoHeight } = this.video;
        if (!videoWidth) {
            return undefined;
        }
        const scale = Math.min(1, MAX_SIDE / Math.max(videoWidth, videoHeight));
        const width = Math.round(videoWidth * scale);
        const height = Math.round(videoHeight * scale);
        Object.assign(context.canvas, { width, height });
        context.drawImage(this.video, 0, 0, width, height);
        try {
            return this.decode!(context.getImageData(0, 0, width, height));
        } catch {
            // There is none in the picture.
            return undefined;
        }
    }
}
