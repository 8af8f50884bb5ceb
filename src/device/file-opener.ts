/** Hands files of the app to another program of the device. */
export abstract class DeviceFileOpener {
    /** Completes when the file was handed over. */
    abstract open(path: string, mimeType?: string): Promise<void>;
    abstract appIsInstalled(packageId: string): Promise<boolean>;
    abstract uninstall(packageId: string): Promise<void>;
}
