import type { CoreDelegateHandler } from '@providers/delegate';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';

/** A handler of a plug-in. The site decides whether it takes part: by what it sends, and by the features that it switches off. */
export class CoreSitePluginsBaseHandler implements CoreDelegateHandler {
    readonly name: string;

    constructor(protected readonly origin: CoreSitePluginsHandlerOrigin) {
        this.name = origin.name;
    }

    isEnabled(): boolean {
        return true;
    }
}
