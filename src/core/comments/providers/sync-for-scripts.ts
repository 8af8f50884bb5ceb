import { inject, Service } from '@angular/core';

import { CoreCommentsSyncProvider } from './sync';

/** What scripts of sites find in `CoreCommentsSyncProvider` besides its own operations. */
@Service()
export class CoreCommentsSyncProviderForScripts {
    private readonly service = inject(CoreCommentsSyncProvider);

    syncAllComments(siteId?: string): Promise<void> {
        return this.service.syncOnSites('all comments', (id) => this.service.syncWaiting(id), [], siteId);
    }

    /** The same if something waits or the last time was long enough ago. */
    async syncCommentsIfNeeded(...item: Parameters<CoreCommentsSyncProvider['syncComments']>): Promise<string[] | undefined> {
        const [contextLevel, instanceId, component, itemId, area, siteId] = item;
        const id = this.service.getSyncId(contextLevel, instanceId, component, itemId, area);

        return (await this.service.isSyncNeeded(id, siteId)) ? this.service.syncComments(...item) : undefined;
    }
}
