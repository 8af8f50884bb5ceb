import { Service } from '@angular/core';

import { makeSingleton } from '@singletons/core.singletons';

/** Asks the features which of them can open a link. */
@Service()
export class CoreContentLinksDelegate {
    /** The address of the site that a link leads into, when some feature knows the link. */
    getSiteUrl(_url?: string): string | undefined {
        throw new Error('Not built yet.');
    }
}

export class CoreContentLinks extends makeSingleton(CoreContentLinksDelegate) {}
