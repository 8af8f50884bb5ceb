import { Observable } from 'rxjs';

export interface DevicePushOptions {
    android?: Record<string, unknown>;
    ios?: Record<string, unknown>;
    windows?: Record<string, unknown>;
}

export interface DevicePushChannel {
    id: string;
    description?: string;
    importance?: number;
    sound?: string;
    vibration?: boolean;
    visibility?: number;
}

/** What the events of a registration carry. */
export interface DevicePushEvents {
    registration: { registrationId: string; registrationType?: string };
    notification: {
        title?: string;
        message?: string;
        count?: string;
        sound?: string;
        image?: string;
        additionalData: Record<string, unknown> & { foreground?: boolean; coldstart?: boolean; dismissed?: boolean };
    };
    error: Error;
}

/** This device's registration at the push service. */
export interface DevicePushRegistration {
    on<Name extends keyof DevicePushEvents>(event: Name): Observable<DevicePushEvents[Name]>;
    setApplicationIconBadgeNumber(count: number): Promise<void>;
    getApplicationIconBadgeNumber(): Promise<number>;
    unregister(): Promise<void>;
    finish(id?: string): Promise<void>;
    clearAllNotifications(): Promise<void>;
    subscribe(topic: string): Promise<void>;
    unsubscribe(topic: string): Promise<void>;
}

export abstract class DevicePush {
    abstract init(options: DevicePushOptions): DevicePushRegistration;
    abstract hasPermission(): Promise<{ isEnabled: boolean }>;
    abstract createChannel(channel?: DevicePushChannel): Promise<void>;
    abstract deleteChannel(id?: string): Promise<void>;
    abstract listChannels(): Promise<DevicePushChannel[]>;
    /** Absent where there are no statistics. */
    logEvent?(name: string, data: Record<string, unknown>, filter: boolean): Promise<void>;
    setAnalyticsCollection?(enabled: boolean): Promise<void>;
}
