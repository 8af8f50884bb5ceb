/** Phones stop an app, its transfers and its recordings when the screen goes dark because nobody touches it. */
export abstract class DeviceWakefulness {
    /** Keeps the screen on while people wait for something, where the device lets the app do so. */
    abstract during<T>(work: () => Promise<T>): Promise<T>;
}
