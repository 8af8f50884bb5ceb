import { inject, Service } from '@angular/core';

import { CoreModals } from '@navigation/modals';
import { DeviceCamera, DeviceCameraOptions } from '@device/camera';
import { DeviceCaptureOptions, DeviceMediaCapture, DeviceMediaFile } from '@device/media-capture';
import { CoreAppProvider } from '@providers/app';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';

/** What the capture page makes: "image" for the camera, which wants its address, "captureimage" for the media capture. */
export type CoreCaptureType = 'audio' | 'video' | 'image' | 'captureimage';

interface CaptureFormat {
    mimetype: string;
    extension: string;
}

/** What the capture page is told. */
export interface CoreCaptureParams extends Partial<CaptureFormat> {
    type: CoreCaptureType;
    facingMode?: 'user';
    /** 0 to 1. */
    quality?: number;
    /** Whether a picture is given as a data URL and not as a file. */
    returnDataUrl?: boolean;
    /** In milliseconds. */
    maxTime?: number;
    /** In bytes. */
    maxSize?: number;
}

/**
 * What browsers can record, the best first. The last of each kind are for those that know no other. Where the sound is not named,
 * Firefox says yes, and then records no film that has any.
 */
const formats: Record<'audio' | 'video', CaptureFormat[]> = {
    video: [
        { mimetype: 'video/webm;codecs=vp9,opus', extension: 'webm' },
        { mimetype: 'video/webm;codecs=vp8,opus', extension: 'webm' },
        { mimetype: 'video/webm;codecs=vp9', extension: 'webm' },
        { mimetype: 'video/webm;codecs=vp8', extension: 'webm' },
        { mimetype: 'video/ogg', extension: 'ogv' },
        { mimetype: 'video/mp4', extension: 'mp4' },
    ],
    audio: [
        { mimetype: 'audio/webm', extension: 'weba' },
        { mimetype: 'audio/ogg', extension: 'ogg' },
        { mimetype: 'audio/mp4', extension: 'm4a' },
    ],
};

/** Captures pictures, sound and film inside the app, where no program of the device does it. */
@Service()
export class CorePlatformCaptureHelperProvider {
    private readonly app = inject(CoreAppProvider);
    private readonly modals = inject(CoreModals);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);

    captureMedia(type: 'image', options?: DeviceCameraOptions): Promise<string>;
    captureMedia(type: 'audio' | 'video' | 'captureimage', options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]>;
    async captureMedia(
        type: CoreCaptureType,
        options: DeviceCameraOptions & DeviceCaptureOptions = {},
    ): Promise<string | DeviceMediaFile[]> {
        const params: CoreCaptureParams = {
            type,
            ...(type === 'image' ? this.getPictureParams(options) : {}),
            ...(type === 'audio' || type === 'video' ? this.getMimeTypeAndExtension(type, options.mimetypes) : {}),
            ...(options.duration ? { maxTime: options.duration * 1000 } : {}),
            ...(options.maxSize ? { maxSize: options.maxSize } : {}),
        };
        const result = await this.modals.open('CorePlatformCaptureMediaPage', params, { fullscreen: true });
        if (typeof result === 'string' || Array.isArray(result)) {
            return result;
        }

        // The device's back button closes the page without a word.
        throw result ?? { code: DeviceMediaCapture.CAPTURE_NO_MEDIA_FILES };
    }

    /** The first accepted type that can be recorded, or else the best there is; nothing where nothing can be recorded. */
    getMimeTypeAndExtension(type: 'audio' | 'video', mimetypes: string[] = []): Partial<CaptureFormat> {
        if (!this.app.canRecordMedia()) {
            return {};
        }
        const mimetype = mimetypes.find((entry) => entry.startsWith(`${type}/`) && MediaRecorder.isTypeSupported(entry));

        return mimetype
            ? { mimetype, extension: this.mimetypes.getExtension(mimetype) }
            : (formats[type].find((format) => MediaRecorder.isTypeSupported(format.mimetype)) ?? {});
    }

    private getPictureParams(options: DeviceCameraOptions): Partial<CoreCaptureParams> {
        const { sourceType = DeviceCamera.CAMERA, quality = -1 } = options;
        if (sourceType !== DeviceCamera.CAMERA) {
            throw 'This source type is not supported in desktop.';
        }

        return {
            ...(options.encodingType === DeviceCamera.PNG
                ? { mimetype: 'image/png', extension: 'png' }
                : { mimetype: 'image/jpeg', extension: 'jpeg' }),
            ...(options.cameraDirection === DeviceCamera.FRONT ? { facingMode: 'user' } : {}),
            ...(quality >= 0 && quality <= 100 ? { quality: quality / 100 } : {}),
            returnDataUrl: options.destinationType === DeviceCamera.DATA_URL,
        };
    }
}
