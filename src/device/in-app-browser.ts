import { Observable } from 'rxjs';

export type InAppBrowserEventType = 'loadstart' | 'loadstop' | 'exit';

export interface InAppBrowserEvent {
    type: InAppBrowserEventType;
    url: string;
}

/** Texts "yes" or "no" unless the device says otherwise. */
export type InAppBrowserOptions = Record<string, string>;

export interface InAppBrowserWindow {
    /** What happens in the window, as far as it can be seen. The stream ends when the window is closed. */
    on(event: InAppBrowserEventType): Observable<InAppBrowserEvent>;
    /** Brings the window to the front. False when the device keeps it from opening until the user asks for it. */
    show(): boolean;
    close(): void;
}

export interface FormField {
    name: string;
    value: string;
}

/** Whether it is another program that opens an address, and neither the app nor a page of the web. */
export const isForPrograms = (url: string): boolean => /^\s*(?:mailto|tel|sms|callto|geo|xmpp):/i.test(url);

/** Web pages outside the app's own page: in a browser over the app, or in the system's browser. */
export abstract class DeviceInAppBrowser {
    /**
     * What a site's sign-on page is to put in front of `://token=`, so that its answer comes back to the app. Ready to stand in
     * an address.
     */
    abstract getReturnScheme(): string;

    /** What came back like that and opened the app, from `://token=` on. Given once. */
    takeAnswer(): string | undefined {
        return undefined;
    }

    /**
     * Leaves the app for the page of a sign-on, where a window of its own would not find the way back: this one comes back with the answer.
     * False where one does.
     */
    leaveForSignOn(_url: string): boolean {
        return false;
    }

    /** Opens a window over the app whose page loads can be watched. */
    abstract open(url: string, options?: InAppBrowserOptions): InAppBrowserWindow;

    /** Hands the address to the system's browser. False when the device refuses until the user asks for it. */
    abstract openInSystem(url: string): boolean;

    /**
     * The same for a page that wants a form: posts the fields to the address. Nothing of them stays on the device. False as above.
     */
    abstract postInSystem(url: string, fields: readonly FormField[]): boolean;

    /**
     * Does work that ends with a window, and that begins in a tap. Some browsers open windows only then: there one opens at once, and
     * shows later what the work opens. It closes if the work opens nothing.
     */
    holdWindow<T>(work: () => Promise<T>): Promise<T> {
        return work();
    }

    /** Closes the window that is held: people are wanted in the app. */
    releaseWindow(): void {}

    /** Closes every window that `open` made. */
    abstract closeAll(): void;
}
