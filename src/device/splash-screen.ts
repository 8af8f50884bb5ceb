/** The picture that the device shows while the app starts. */
export abstract class DeviceSplashScreen {
    abstract show(): void;
    abstract hide(): void;
}
