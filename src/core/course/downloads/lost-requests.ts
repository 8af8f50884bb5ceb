import { CoreUtils } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

/** Whether a request got lost on its way: the same again may succeed. One for which the site has no function never left. */
export function isRequestLost(error: unknown): boolean {
    return error instanceof CoreWSError && error.errorcode !== 'functionmissing' && !CoreUtils.instance.isWebServiceError(error);
}

/** Gives nothing where the site does not tell something, since not everybody may see everything. Fails when the request got lost. */
export function unlessRefused<T>(reading: Promise<T>): Promise<T | undefined> {
    return unless(reading, (error) => !isRequestLost(error));
}

/**
 * The same for old attempts and the like. One over which the site itself fails, each time anew, must not keep all around it from ever
 * being downloaded.
 */
export function unlessUnreadable<T>(reading: Promise<T>): Promise<T | undefined> {
    return unless(reading, (error) => !isRequestLost(error) || isSiteFailure(error as CoreWSError));
}

async function unless<T>(reading: Promise<T>, isExpected: (error: unknown) => boolean): Promise<T | undefined> {
    try {
        return await reading;
    } catch (error) {
        if (isExpected(error)) {
            return undefined;
        }
        throw error;
    }
}

/**
 * Whether the site got the request, and broke down over it: with an error page, or with an exception that has no code. One that is only busy
 * answers 502 and the like.
 */
function isSiteFailure({ errorcode, exception, http_status: status = 0 }: CoreWSError): boolean {
    return status === 500 || (!!exception && !errorcode);
}
