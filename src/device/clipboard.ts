export abstract class DeviceClipboard {
    abstract copy(text: string): Promise<void>;
    abstract paste(): Promise<string>;
}
