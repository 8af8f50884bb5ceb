/** Base of the app's own errors. They are told apart by class. */
export class CoreError extends Error {
    constructor(message?: string) {
        super(message);
        this.name = new.target.name;
    }
}

/** What `timeoutPromise` fails with. */
export class CoreTimeoutError extends CoreError {
    readonly timeout = true;
}

/** The device has no room for a file. Its site has that all the same. */
export class CoreNoRoomError extends CoreError {}

/** What a failure may carry, whether the site answered it or the app made it. */
export interface CoreErrorRecord {
    message?: string;
    error?: unknown;
    content?: unknown;
    body?: unknown;
    exception?: string;
    errorcode?: string;
    /** Set in the warnings that a site puts into an otherwise successful answer. */
    warningcode?: string;
    debuginfo?: string;
    backtrace?: string;
}

/** Errors travel as plain texts too. */
export type CoreAnyError = string | CoreErrorRecord | null | undefined;
