export interface DeviceZipProgress {
    /** Entries of the archive that are done. */
    loaded: number;
    total: number;
}

/** Unpacks archives. */
export abstract class DeviceZip {
    /** Gives the names of all entries of an archive, as it writes them. Fails when it is damaged. */
    abstract list(source: string): Promise<string[]>;

    /** Gives the content of one entry. Fails when there is none of that name. */
    abstract read(source: string, name: string): Promise<Blob>;

    /** Unpacks an archive of the app's files, given by its address, into a folder. Gives 0, or -1 when anything failed. */
    abstract unzip(source: string, destination: string, onProgress?: (progress: DeviceZipProgress) => void): Promise<number>;
}
