/** A refusal, in the form in which the site's web services answer it. */
export class SiteError extends Error {
    readonly errorcode: string;
    readonly exception: string;
    /**
     * Only set when the caller gave details; toJSON then leaves the key out altogether.
     */
    readonly debuginfo?: string;

    constructor(errorcode: string, message: string, details: { exception?: string; debuginfo?: string } = {}) {
        super(message);
        this.errorcode = errorcode;
        this.exception = details.exception ?? 'brelvo_exception';
        this.debuginfo = details.debuginfo;
    }

    /**
     * JSON.stringify calls this by itself. Without it the text would be lost, because the
     * `message` of an Error is not enumerable.
     */
    toJSON(): Record<string, string> {
        return {
            exception: this.exception,
            errorcode: this.errorcode,
            message: this.message,
            ...(this.debuginfo === undefined ? {} : { debuginfo: this.debuginfo }),
        };
    }
}

/**
 * The argument ends the sentence: notFound('user') reads "Can't find data record in database table
 * user."
 */
export const notFound = (what: string): SiteError =>
    new SiteError('invalidrecord', `Can't find data record in database table ${what}.`, {
        exception: 'dml_missing_record_exception',
    });

/**
 * The error code is the same for each action; only the text in brackets tells which one was
 * refused.
 */
export const notAllowed = (action: string): SiteError =>
    new SiteError('nopermissions', `Sorry, but you do not currently have permissions to do that (${action}).`, {
        exception: 'required_capability_exception',
    });

export const loginNeeded = (): SiteError =>
    new SiteError('requireloginerror', 'Course or activity not accessible. (Not enrolled)', {
        exception: 'require_login_exception',
    });
