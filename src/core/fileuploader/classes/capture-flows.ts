import { inject } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreCanceledError } from '@classes/canceled-error';
import { DeviceCamera, DeviceCameraOptions } from '@device/camera';
import { DeviceInformation } from '@device/information';
import { DeviceCaptureFailure, DeviceMediaCapture } from '@device/media-capture';
import { CoreAppProvider } from '@providers/app';
import { CoreLoggerProvider } from '@providers/logger';

import { CoreFileUploaderOptions, CoreFileUploaderProvider } from '../providers/fileuploader';

/** A file that was just captured, and how to upload it. */
export interface CapturedFile {
    uri: string;
    options: CoreFileUploaderOptions;
}

/** Gets pictures and recordings from the device, of the types that are accepted. */
export class CaptureFlows {
    private readonly app = inject(CoreAppProvider);
    private readonly device = inject(DeviceInformation);
    private readonly translate = inject(TranslateService);
    private readonly uploader = inject(CoreFileUploaderProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFileUploaderProvider');

    /** @param maxSize In bytes. */
    async getPicture(fromAlbum: boolean, maxSize: number, mimetypes?: string[]): Promise<CapturedFile> {
        const uri = await this.uploader
            .getPicture({
                quality: 50,
                destinationType: DeviceCamera.FILE_URI,
                correctOrientation: true,
                maxSize,
                ...(fromAlbum ? this.getAlbumOptions(mimetypes) : { encodingType: this.getEncoding(mimetypes) }),
            })
            .catch((error) =>
                this.treatImageError(error, `core.fileuploader.${fromAlbum ? 'errorgettingimagealbum' : 'errorcapturingimage'}`),
            );
        this.checkType(mimetypes, uri);

        return { uri, options: this.uploader.getCameraUploadOptions(uri, fromAlbum) };
    }

    /** @param maxSize In bytes. */
    async record(isAudio: boolean, maxSize: number, mimetypes?: string[]): Promise<CapturedFile> {
        const defaultKey = `core.fileuploader.${isAudio ? 'errorcapturingaudio' : 'errorcapturingvideo'}`;
        const options = { limit: 1, maxSize, mimetypes };
        const [media] = await (isAudio ? this.uploader.captureAudio(options) : this.uploader.captureVideo(options))
            .catch(async (error) => {
                if (isAudio && isNoAppError(error) && this.needsOwnRecorder()) {
                    return [await this.uploader.captureAudioInApp(maxSize)];
                }
                throw error;
            })
            .catch((error) => this.treatCaptureError(error, defaultKey));
        this.checkType(mimetypes, media.fullPath);

        const needsScheme = this.app.isMobile() && !/^[a-z]+:/.test(media.fullPath);

        return {
            uri: needsScheme ? `file://${media.fullPath}` : media.fullPath,
            options: this.uploader.getMediaUploadOptions(media),
        };
    }

    private getAlbumOptions(mimetypes?: string[]): DeviceCameraOptions {
        const accepts = (kind: string) => !mimetypes || mimetypes.some((type) => type.startsWith(kind));
        const [images, videos] = [accepts('image'), accepts('video')];

        return {
            sourceType: DeviceCamera.PHOTO_LIBRARY,
            popoverOptions: {
                x: 10,
                y: 10,
                width: window.innerWidth - 200,
                height: window.innerHeight - 200,
                arrowDir: DeviceCamera.ARROW_ANY,
            },
            mediaType:
                images !== videos
                    ? images
                        ? DeviceCamera.PICTURE
                        : DeviceCamera.VIDEO
                    : // On Android this would offer files of any kind.
                      this.app.isIOS()
                      ? DeviceCamera.ALLMEDIA
                      : undefined,
        };
    }

    private getEncoding(mimetypes: string[] = []): number | undefined {
        if (mimetypes.includes('image/jpeg')) {
            return DeviceCamera.JPEG;
        }

        return mimetypes.includes('image/png') ? DeviceCamera.PNG : undefined;
    }

    private checkType(mimetypes: string[] | undefined, path: string): void {
        const invalid = this.uploader.isInvalidMimetype(mimetypes, path);
        if (invalid) {
            throw invalid;
        }
    }

    /** Whether the device may lack a program that records sound, although the app may use the microphone. */
    private needsOwnRecorder(): boolean {
        return this.app.isMobile() && !(this.app.isAndroid() && parseInt(this.device.systemVersion ?? '', 10) >= 10);
    }

    private treatCaptureError(error: DeviceCaptureFailure | undefined, defaultKey: string): never {
        if (!error) {
            throw new Error('Error capturing media');
        }
        if (error.code === DeviceMediaCapture.CAPTURE_NO_MEDIA_FILES) {
            throw new CoreCanceledError();
        }
        this.logger.error('Error while recording audio/video: ', error);
        const key = isNoAppError(error) ? 'core.fileuploader.errornoapp' : defaultKey;
        throw new Error((!isNoAppError(error) && error.message) || this.translate.instant(key));
    }

    /** Phones fail with a text, and the app's own camera like a recorder. */
    private treatImageError(error: string | DeviceCaptureFailure | undefined, defaultKey: string): never {
        const isCancelled =
            typeof error === 'string'
                ? /no image selected/i.test(error)
                : error?.code === DeviceMediaCapture.CAPTURE_NO_MEDIA_FILES;
        if (isCancelled) {
            throw new CoreCanceledError();
        }
        this.logger.error('Error getting image: ', error);
        throw (typeof error === 'string' ? error : error?.message) || this.translate.instant(defaultKey);
    }
}

function isNoAppError(error?: DeviceCaptureFailure): boolean {
    return error?.code === DeviceMediaCapture.CAPTURE_NOT_SUPPORTED;
}
