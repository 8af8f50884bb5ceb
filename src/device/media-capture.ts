export interface DeviceCaptureOptions {
    /** How many recordings, 1 by default. */
    limit?: number;
    /** The longest recording, in seconds. */
    duration?: number;
    /** The largest recording, in bytes. Not every device keeps to it. */
    maxSize?: number;
    /** The types that are taken, the preferred one first. */
    mimetypes?: string[];
}

/** A recording or picture that was just made. */
export interface DeviceMediaFile {
    name: string;
    /** Its address or path. */
    fullPath: string;
    /** Its mimetype; may be empty. */
    type: string;
    lastModifiedDate: Date;
    size: number;
}

/** Why nothing was captured. */
export interface DeviceCaptureFailure {
    code: number;
    message?: string;
}

/** Records sound and film, and takes pictures. A failure is a `DeviceCaptureFailure`. */
export abstract class DeviceMediaCapture {
    static readonly CAPTURE_INTERNAL_ERR = 0;
    static readonly CAPTURE_APPLICATION_BUSY = 1;
    static readonly CAPTURE_INVALID_ARGUMENT = 2;
    /** The user went back without capturing anything. */
    static readonly CAPTURE_NO_MEDIA_FILES = 3;
    static readonly CAPTURE_PERMISSION_DENIED = 4;
    /** The device has no program that can do it. */
    static readonly CAPTURE_NOT_SUPPORTED = 20;

    abstract captureAudio(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]>;
    abstract captureVideo(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]>;
    abstract captureImage(options?: DeviceCaptureOptions): Promise<DeviceMediaFile[]>;
}
