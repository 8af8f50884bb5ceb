export abstract class DeviceStatusBar {
    abstract overlaysWebView(overlays: boolean): void;
    abstract backgroundColorByHexString(color: string): void;
    /** Light text, for dark backgrounds. */
    abstract styleLightContent(): void;
    /** Dark text. */
    abstract styleDefault(): void;
}
