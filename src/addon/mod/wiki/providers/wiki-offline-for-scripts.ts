import { inject, Service } from '@angular/core';

import type { AddonModWikiSubwiki } from './records';
import { toPlace, toPositiveNumber } from './wiki';
import { AddonModWikiNewPage, AddonModWikiOfflineProvider } from './wiki-offline';

/** What scripts of sites find in `AddonModWikiOfflineProvider` besides its own operations. */
@Service()
export class AddonModWikiOfflineProviderForScripts {
    private readonly offline = inject(AddonModWikiOfflineProvider);

    convertToPositiveNumber(id: unknown): number {
        return toPositiveNumber(id);
    }

    /** Keeps a page that the app sends with its next synchronisation. */
    async saveNewPage(
        title: string,
        content: string,
        subwikiId: number | undefined,
        wikiId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<void> {
        const place = toPlace({ wikiid: wikiId, userid: userId, groupid: groupId });
        const page = { ...place, subwikiid: toPositiveNumber(subwikiId), title, cachedcontent: content, timecreated: Date.now() };
        await this.offline.pages.put(page, siteId);
    }

    getAllNewPages(siteId?: string): Promise<AddonModWikiNewPage[]> {
        return this.offline.pages.getAll({}, siteId);
    }

    getSubwikiNewPages(
        _subwikiId: number | undefined,
        wikiId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<AddonModWikiNewPage[]> {
        return this.offline.pages.getAll(toPlace({ wikiid: wikiId, userid: userId, groupid: groupId }), siteId);
    }

    async getSubwikisNewPages(subwikis: AddonModWikiSubwiki[], siteId?: string): Promise<AddonModWikiNewPage[]> {
        return (await Promise.all(subwikis.map((subwiki) => this.offline.pages.getAll(toPlace(subwiki), siteId)))).flat();
    }

    async subwikisHaveOfflineData(subwikis: AddonModWikiSubwiki[], siteId?: string): Promise<boolean> {
        return (await this.getSubwikisNewPages(subwikis, siteId)).length > 0;
    }

    /** Fails if there is none. */
    getNewPage(
        title: string,
        _subwikiId: number | undefined,
        wikiId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<AddonModWikiNewPage> {
        return this.offline.pages.get({ ...toPlace({ wikiid: wikiId, userid: userId, groupid: groupId }), title }, siteId);
    }

    deleteNewPage(
        title: string,
        _subwikiId: number | undefined,
        wikiId: number,
        userId?: number,
        groupId?: number,
        siteId?: string,
    ): Promise<void> {
        return this.offline.pages.delete({ ...toPlace({ wikiid: wikiId, userid: userId, groupid: groupId }), title }, siteId);
    }
}
