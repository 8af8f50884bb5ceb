import { CoreUtils } from '../utils/utils';

/**
 * For what is read again once the site has taken some work. While that cannot be had, the work has to go on waiting, so this fails: the
 * app would show what was there before, and take the next correction for somebody else's. What the site refuses to tell now it will not
 * tell later.
 */
export async function readBack<T>(reading: Promise<T>): Promise<T | undefined> {
    try {
        return await reading;
    } catch (error) {
        if (!CoreUtils.instance.isWebServiceError(error)) {
            throw error;
        }

        return undefined;
    }
}
