import { Service } from '@angular/core';

import { CoreOfflineRow, CoreOfflineTable, integer, text } from '@providers/sync/offline-table';

import type { AddonModWikiPlace } from './records';
import { toPlace } from './wiki';

/** A new page that the site does not have yet. */
export type AddonModWikiNewPage = CoreOfflineRow<AddonModWikiOfflineProvider['pages']>;

/** Keeps new pages until the site has them. */
@Service()
export class AddonModWikiOfflineProvider {
    readonly pages = new CoreOfflineTable(
        'addon_mod_wiki_new_pages',
        {
            wikiid: integer,
            userid: integer,
            groupid: integer,
            /** 0 if the subwiki did not exist when the page was written. */
            subwikiid: integer,
            title: text,
            /** HTML. */
            cachedcontent: text,
            /** Milliseconds. */
            timecreated: integer,
        },
        // Not the id of the subwiki: that may come into being while the page waits.
        ['wikiid', 'userid', 'groupid', 'title'],
        { name: 'AddonModWikiOfflineProvider', version: 1 },
    );

    /** Those of a subwiki. */
    getPages(place: AddonModWikiPlace, siteId: string): Promise<AddonModWikiNewPage[]> {
        return this.pages.getAll(toPlace(place), siteId);
    }

    async getPage(place: AddonModWikiPlace, title: string, siteId: string): Promise<AddonModWikiNewPage | undefined> {
        return (await this.pages.getAll({ ...toPlace(place), title }, siteId))[0];
    }
}
