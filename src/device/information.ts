/** What the app runs on. */
export abstract class DeviceInformation {
    /** Around the app: the phone's or tablet's device bridge, the desktop shell, or a browser. */
    abstract readonly shell: 'phone' | 'desktop' | 'browser';
    abstract readonly system: 'ios' | 'android' | 'mac' | 'windows' | 'linux' | 'other';
    /** Version of the device bridge; absent outside a phone build. */
    abstract readonly bridgeVersion?: string;
    /** Version of the operating system, where it can be told. */
    abstract readonly systemVersion?: string;
    abstract readonly model?: string;
    readonly manufacturer?: string;
    /** Identifies the device; absent where there is no such thing. */
    abstract readonly uuid?: string;
}
