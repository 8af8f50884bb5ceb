/** Language and locale of the device. */
export abstract class DeviceGlobalization {
    abstract getPreferredLanguage(): Promise<{ value: string }>;
    abstract getLocaleName(): Promise<{ value: string }>;
}
