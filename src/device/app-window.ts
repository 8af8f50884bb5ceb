import { Observable } from 'rxjs';

/** What reaches the app from the window or shell that it runs in. */
export abstract class DeviceAppWindow {
    /** Addresses of the app's own scheme that were opened, among them the one that started it. */
    abstract readonly launched: Observable<string>;
    /** The user came back to the app. */
    abstract readonly focused: Observable<unknown>;
    /** The user went to something else. */
    abstract readonly left: Observable<unknown>;
    /** Whether the user has just had the app started afresh, to see what is new. */
    abstract readonly wasReloaded: boolean;
    /** Starts the app afresh. */
    abstract reload(): void;
    /** Whether there is a newer edition of the app. Never fails: as long as nobody can tell, there is none. */
    abstract hasUpdate(): Promise<boolean>;
    /** Starts the newest edition of the app that there is. Fails when it cannot be had now. */
    abstract update(): Promise<void>;
    /**
     * Starts the app afresh, but for each cause no more than once with the same build: what that does not mend, it never will. Gives
     * whether it does.
     */
    abstract reloadOnce(cause: string, build: number): boolean;
}
