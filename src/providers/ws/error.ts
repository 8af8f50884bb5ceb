import { CoreError } from '@classes/error';

/** The fields of a failure, as the site sends them. */
export interface CoreWSErrorFields {
    message?: string;
    errorcode?: string;
    exception?: string;
    warningcode?: string;
    debuginfo?: string;
    backtrace?: string;
    /** Of a call without a token: -1 the site lacks the function, 1 it ran the function, 0 not known. */
    available?: number;
    /** Of a refused upload: the name that the site gives the file. */
    filename?: string;
}

/**
 * The failure of a web-service call. What it means for work done offline is in its codes: what the site refused is given up, and
 * anything else is sent again. Whoever makes one says which, with `refused` or `notReached`.
 */
export class CoreWSError extends CoreError implements CoreWSErrorFields {
    errorcode?: string;
    exception?: string;
    warningcode?: string;
    debuginfo?: string;
    backtrace?: string;
    available?: number;
    filename?: string;
    /** The status with which the site answered, if it gave no data. */
    http_status?: number;
    /** Whether the app leads the user to what there is to do about it, so that no dialog needs to tell of it. */
    isTreated?: boolean;

    constructor(fields: CoreWSErrorFields) {
        super(fields.message);
        this.name = 'CoreWSError';
        Object.assign(this, fields);
    }

    /** The site took the request but did not do it, or it cannot be done any more. */
    static refused(message = ''): CoreWSError {
        return new CoreWSError({ message, errorcode: 'notdone' });
    }

    /** The request did not get through, or its answer cannot be read. */
    static notReached(message: string): CoreWSError {
        return new CoreWSError({ message });
    }

    /**
     * What to take a refusal for, if the request was led to another address: what it held, and the token too, was lost on the way.
     *
     * @param answered Where the answer came from, if that is known.
     */
    static unlessLost(error: unknown, asked: string, answered?: string | null): unknown {
        const [from, to] = [asked, answered ?? ''].map((url) => URL.parse(url));
        const isLost = !!from && !!to && (from.origin !== to.origin || from.pathname !== to.pathname);

        return isLost && error instanceof CoreWSError && error.errorcode
            ? new CoreWSError({ message: error.message, errorcode: 'invalidtoken' })
            : error;
    }

    /** The message of an error is left out of JSON otherwise. */
    toJSON(): CoreWSErrorFields {
        const { name: _, isTreated: __, ...fields } = { ...this, message: this.message };

        return fields;
    }
}
