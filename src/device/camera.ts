export interface DeviceCameraOptions {
    /** 0 to 100, the device's own when it is not given. */
    quality?: number;
    /** `PHOTO_LIBRARY` or `CAMERA`, the default. */
    sourceType?: number;
    /** `DATA_URL` or `FILE_URI`, the default. */
    destinationType?: number;
    /** `JPEG` or `PNG`; the device's own when it is not given. */
    encodingType?: number;
    /** What may be picked from the album: `PICTURE`, `VIDEO` or `ALLMEDIA`. */
    mediaType?: number;
    /** `FRONT` or `BACK`, the default. */
    cameraDirection?: number;
    /** The largest picture, in bytes. Not every device keeps to it. */
    maxSize?: number;
    /** Whether a picture taken sideways is turned. */
    correctOrientation?: boolean;
    /** Where a large screen shows the album. */
    popoverOptions?: { x: number; y: number; width: number; height: number; arrowDir: number };
}

/** Takes pictures, and picks them from the album of the device. */
export abstract class DeviceCamera {
    static readonly PHOTO_LIBRARY = 0;
    static readonly CAMERA = 1;
    static readonly DATA_URL = 0;
    static readonly FILE_URI = 1;
    static readonly JPEG = 0;
    static readonly PNG = 1;
    static readonly PICTURE = 0;
    static readonly VIDEO = 1;
    static readonly ALLMEDIA = 2;
    static readonly BACK = 0;
    static readonly FRONT = 1;
    static readonly ARROW_ANY = 15;

    /** Gives the address of the picture. */
    abstract getPicture(options?: DeviceCameraOptions): Promise<string>;
    /** Removes what the device keeps of earlier pictures. */
    abstract cleanup(): Promise<void>;
}
