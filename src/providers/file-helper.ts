import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

/** Downloads files and opens them. */
@Service()
export class CoreFileHelperProvider {
    /** Whether the site lets the app open files of this type. A record with no more than a name will do. */
    isOpenableInApp(_file: { filename?: string; name?: string }): boolean {
        throw new Error('Not built yet.');
    }

    /** Fails with a cancelled error when the user declines. */
    showConfirmOpenUnsupportedFile(_onlyDownload = false): Promise<void> {
        throw new Error('Not built yet.');
    }
}

export class CoreFileHelper extends makeSingleton(CoreFileHelperProvider) {}
