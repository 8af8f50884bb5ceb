/** Hands files of the app to another program of the device. */
export abstract class DeviceFileOpener {
    /** Completes with whether the file was handed over: browsers open no window long after a tap. */
    abstract open(path: string, mimeType?: string): Promise<boolean>;
    abstract appIsInstalled(packageId: string): Promise<boolean>;
    abstract uninstall(packageId: string): Promise<void>;
}
