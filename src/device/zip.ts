export interface DeviceZipProgress {
    /** Entries of the archive that are done. */
    loaded: number;
    total: number;
}

/** Unpacks archives. */
export abstract class DeviceZip {
    /** Unpacks an archive of the app's files, given by its address, into a folder. Gives 0, or -1 when anything failed. */
    abstract unzip(source: string, destination: string, onProgress?: (progress: DeviceZipProgress) => void): Promise<number>;
}
