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
}

/**
 * The failure of a web-service call. With an `errorcode` the site refused the call; an error that the app made (no network, an
 * answer that cannot be read) has a message only, so work that was to be sent is kept.
 */
export class CoreWSError extends CoreError implements CoreWSErrorFields {
    errorcode?: string;
    exception?: string;
    warningcode?: string;
    debuginfo?: string;
    backtrace?: string;
    available?: number;
    /** Whether the app leads the user to what there is to do about it, so that no dialog needs to tell of it. */
    isTreated?: boolean;

    constructor(fields: CoreWSErrorFields) {
        super(fields.message);
        this.name = 'CoreWSError';
        Object.assign(this, fields);
    }
    /** The message of an error is left out of JSON otherwise. */
    toJSON(): CoreWSErrorFields {
        const { name: _, isTreated: __, ...fields } = { ...this, message: this.message };

        return fields;
    }
}
