/** Some browsers remove what an app has stored when it was not used for a while. */
export abstract class DeviceLastingStorage {
    /** Asks for the storage to stay. Called whenever there is something that people would miss. */
    abstract ask(): void;
}
