/** The number on the app's icon. */
export abstract class DeviceBadge {
    abstract set(badgeNumber: number): Promise<void>;
    abstract get(): Promise<number>;
    abstract clear(): Promise<void>;
    abstract increase(increaseBy: number): Promise<number>;
    abstract decrease(decreaseBy: number): Promise<number>;
    abstract isSupported(): Promise<boolean>;
    abstract hasPermission(): Promise<boolean>;
    abstract requestPermission(): Promise<boolean>;
}
