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
        subwikiId: number | undefined,
        wikiId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<CoreSyncResult> {
        return this.sync.outbox.sync(this.getSubwikiBlockId(subwikiId, wikiId, userId, groupId), siteId);
    }

    syncSubwikiIfNeeded(
        subwikiId: number | undefined,
        wikiId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<CoreSyncResult | undefined> {
        return this.sync.outbox.syncIfNeeded(this.getSubwikiBlockId(subwikiId, wikiId, userId, groupId), siteId);
    }

    /** What a subwiki is called while somebody edits or synchronises it. */
    getSubwikiBlockId(_subwikiId: number | undefined, wikiId: number, userId?: number, groupId?: number): string {
        return getPlaceId(toPlace({ wikiid: wikiId, userid: userId, groupid: groupId }));
    }
}
