/** A file that another program handed over. It may be gone before it is read. */
export interface DeviceIncomingFile {
    getFile(): Promise<File>;
}

/** Files that other programs hand to this app. */
export abstract class DeviceIncomingFiles {
    /** Whether the system offers this app to people who open or share a file. */
    abstract isAvailable(): boolean;
    /**
     * Hands over each file that does not lie in the app's own folder yet, also those that the app was started with.
     *
     * @param receive Keeps the files. What it fails with is for it to tell.
     */
    abstract listen(receive: (files: readonly DeviceIncomingFile[]) => Promise<void>): Promise<void>;
}
