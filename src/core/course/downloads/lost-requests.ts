import { CoreUtils } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

/** Whether a request got lost on its way: the same again may succeed. */
export function isRequestLost(error: unknown): boolean {
    return error instanceof CoreWSError && !CoreUtils.instance.isWebServiceError(error);
}

/** Gives nothing where the site does not tell something, since not everybody may see everything. Fails when the request got lost. */
export async function unlessRefused<T>(reading: Promise<T>): Promise<T | undefined> {
    try {
        return await reading;
    } catch (error) {
        if (isRequestLost(error)) {
            throw error;
        }

        return undefined;
    }
}
