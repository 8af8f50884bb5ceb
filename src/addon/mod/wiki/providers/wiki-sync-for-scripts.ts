import { inject, Service } from '@angular/core';

import type { CoreSyncResult } from '@providers/sync/base-sync';

import { toPlace, getPlaceId } from './wiki';
import { AddonModWikiSyncProvider } from './wiki-sync';

/** What scripts of sites call the operations of `AddonModWikiSyncProvider`. */
@Service()
export class AddonModWikiSyncProviderForScripts {
    private readonly sync = inject(AddonModWikiSyncProvider);

    syncAllWikis(siteId?: string): Promise<void> {
        return this.sync.syncAll(siteId);
    }

    syncWiki(wikiId: number, _courseId?: number, _cmId?: number, siteId?: string): Promise<CoreSyncResult> {
        return this.sync.syncActivity(wikiId, siteId);
    }

    syncSubwiki(
        _subwikiId: number | undefined,
        wikiId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<CoreSyncResult> {
        return this.sync.outbox.sync(getPlaceId(toPlace({ wikiid: wikiId, userid: userId, groupid: groupId })), siteId);
    }
}
