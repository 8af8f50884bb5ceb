/** A file that was chosen, where the device gives its address and not the file itself. The app may remove it. */
export interface DeviceChosenFile {
    uri: string;
    /** "File" where the device does not tell. */
    name: string;
    mediaType: string;
}

/** Lets the user choose any file of the device. */
export abstract class DeviceFileChooser {
    /**
     * Gives nothing when the user chose none. It must be called right after a tap, or browsers open nothing.
     *
     * @param accept Mimetypes, separated by commas; all files without it.
     */
    abstract getFile(accept?: string): Promise<DeviceChosenFile | File | undefined>;
}
