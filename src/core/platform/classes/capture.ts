/*
 * Passes camera and capture calls on to a helper whose module comes by dynamic import; each
 * capturing method awaits it, then names the kind of media it wants.
 */
import { Injectable } from '@angular/core';

import { DeviceCamera, DeviceCameraOptions } from '@device/camera';
import { DeviceCaptureOptions, DeviceMediaCapture, DeviceMediaFile } from '@device/media-capture';
import { injectLazy } from '@singletons/lazy-service';

/**
 * Called from field initialisers, so injectLazy runs while an instance is being created, not when
 * this module loads.
 */
const injectHelper = () =>
    injectLazy(() => import('../providers/capture-helper').then((m) => m.CorePlatformCaptureHelperProvider));

@Injectable()
export class BrowserCamera extends DeviceCamera {
    private readonly helper = injectHelper();

    async getPicture(options?: DeviceCameraOptions): Promise<string> {
        return (await this.helper()).captureMedia('image', options);
    }

    async cleanup(): Promise<void> {}
}

@Injectable()
export class BrowserMediaCapture extends DeviceMediaCapture {
    private readonly helper = injectHelper();

    async captureAudio(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]> {
        return (await this.helper()).captureMedia('audio', options);
    }

    async captureVideo(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]> {
        return (await this.helper()).captureMedia('video', options);
    }

    /**
     * The kind is not 'image': getPicture asks for that one and gives a string, where this gives a
     * list of files.
     */
    async captureImage(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]> {
        return (await this.helper()).captureMedia('captureimage', options);
    }
}
