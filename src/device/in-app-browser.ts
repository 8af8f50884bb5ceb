import { Observable } from 'rxjs';

export interface InAppBrowserEvent {
    type: InAppBrowserEventType;
    url: string;
}

export type InAppBrowserEventType = 'loadstart' | 'loadstop' | 'exit';

/** Texts "yes" or "no" unless the device says otherwise. */
export type InAppBrowserOptions = Record<string, string>;

export interface InAppBrowserWindow {
    /** What happens in the window. The stream ends when the window is closed. */
    on(event: InAppBrowserEventType): Observable<InAppBrowserEvent>;
    close(): void;
}

/** Web pages outside the app's own page: in a browser over the app, or in the system's browser. */
export abstract class DeviceInAppBrowser {
    /** Whether the addresses of the pages shown are reported, and with them returns to the app's own scheme. */
    abstract readonly reportsAddresses: boolean;

    /** Opens a window over the app whose page loads can be watched. */
    abstract open(url: string, options?: InAppBrowserOptions): InAppBrowserWindow;

    /** Hands the address to the system's browser. */
    abstract openInSystem(url: string): void;

    /** Closes every window that `open` made. */
    abstract closeAll(): void;
}
