import { inject, Service } from '@angular/core';

import { CoreCourseActivitySyncBaseProvider } from '@core/activity/classes/activity-sync-base';
import { CoreEventsProvider } from '@providers/events';
import { CoreSitesReadingStrategy } from '@providers/sites';
import { type CoreOutboxCandidates, type CoreOutboxQuestion, isSameWriting } from '@providers/sync/arrival';
import { combineResults, type CoreSyncResult } from '@providers/sync/base-sync';
import type { CoreOutboxStoredAnswers } from '@providers/sync/outbox';
import { getLastSecond } from '@providers/utils/time';

import { isTitled, readPlainPage } from './page-text';
import type { AddonModWikiSubwikiPage } from './records';
import { AddonModWikiProvider, getPlaceId } from './wiki';
import { AddonModWikiNewPage, AddonModWikiOfflineProvider } from './wiki-offline';

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonModWikiSyncProvider.MANUAL_SYNCED]: AddonModWikiSyncResult & { wikiId: number; sender: object };
    }
}

/** What became of the new pages of a subwiki. */
interface SentPages {
    created: { pageId?: number; title: string }[];
    discarded: { title: string; warning?: string }[];
}

export interface AddonModWikiSyncResult extends CoreSyncResult {
    siteId: string;
    /** Those in which something changed, by their ids. */
    subwikis: Record<number, SentPages>;
}

/** Sends new pages that were written offline. */
@Service()
export class AddonModWikiSyncProvider extends CoreCourseActivitySyncBaseProvider {
    static readonly AUTO_SYNCED = 'addon_mod_wiki_autom_synced';
    /** A screen has sent something itself, so that others of the same wiki are outdated. */
    static readonly MANUAL_SYNCED = 'addon_mod_wiki_manual_synced';

    private readonly events = inject(CoreEventsProvider);
    private readonly offline = inject(AddonModWikiOfflineProvider);
    private readonly wikis = inject(AddonModWikiProvider);

    readonly outbox = this.createActivityOutbox<AddonModWikiNewPage, number>({
        table: this.offline.pages,
        getItemId: getPlaceId,
        getActivityId: ({ wikiid }) => wikiid,
        getDraft: (page) => ({ subwiki: getPlaceId(page), pagetitle: page.title }),
        // The first one makes the subwiki, which must not happen twice.
        compare: (a, b) => a.timecreated - b.timecreated,
        send: async (page, { siteId }) => {
            const id = await this.wikis.newPageOnline(page.title, page.cachedcontent, page, siteId);
            // Links to what was missing lead somewhere now.
            await this.wikis.invalidatePage(undefined, siteId).catch(() => undefined);
            const data = { pageId: id, subwikiId: page.subwikiid, pageTitle: page.title };
            this.events.trigger(AddonModWikiProvider.PAGE_CREATED_EVENT, data, siteId);

            return id;
        },
        amend: async (page, id, { siteId }) => {
            await this.wikis.editPage(id, page.cachedcontent, undefined, siteId);
            await this.wikis.invalidatePage(id, siteId).catch(() => undefined);

            return id;
        },
        findOnSite: (page, options) => this.findPages(page, options),
        updateStored: (page, stored) => this.enterPage(page, stored),
        cleanUp: async (page, siteId) => {
            const site = await this.sitesProvider.getSite(siteId);
            // So that it can still be read if the connection goes again. Who waits to hear that it was sent need not wait for that.
            await site.outlasts(this.readContents(page, siteId));
        },
        describe: ({ title, cachedcontent }) => ({ name: title, text: cachedcontent }),
        getEventData: ({ subwikiid, userid, groupid }) => ({ subwikiId: subwikiid, userId: userid, groupId: groupid }),
        getResultData: ({ taken, refused }): SentPages & { subwikiId?: number } => ({
            subwikiId: [...taken, ...refused][0]?.row.subwikiid,
            created: taken.map(({ row, answer }) => ({ pageId: answer, title: row.title })),
            discarded: refused.map(({ row, warning }) => ({ title: row.title, warning })),
        }),
    });

    constructor() {
        super('AddonModWikiSyncProvider', AddonModWikiProvider.COMPONENT, 'wiki');
    }

    override async syncActivity(wikiId: number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<AddonModWikiSyncResult> {
        const results = (await this.syncItems(wikiId, siteId)) as (CoreSyncResult & SentPages & { subwikiId?: number })[];
        const subwikis = results
            .filter(({ subwikiId }) => subwikiId !== undefined)
            .map(({ subwikiId, created, discarded }) => [subwikiId, { created, discarded }]);

        return { ...combineResults(results), siteId, subwikis: Object.fromEntries(subwikis) };
    }

    /**
     * Titles are there only once, so a page that was sent again would be refused because of itself. The words must do to know it: sites make
     * links and marks of their own of a text. They don't have to tell who wrote a page, nor when: one that was changed since then will do.
     */
    private async findPages(page: AddonModWikiNewPage, options: CoreOutboxQuestion): Promise<CoreOutboxCandidates<number>> {
        const pages = (await this.wikis.getSubwikiPages(page, options)).filter(({ title }) => isTitled(title, page.title));
        const contents = await Promise.all(pages.map(({ id }) => this.wikis.getPageContents(id, options)));
        const written = readPlainPage(page.cachedcontent);
        const same = pages.filter((_page, index) => isSameWriting(written, readPlainPage(contents[index].cachedcontent)));
        const known = { userId: (await this.sitesProvider.getSite(options.siteId)).getUserId(), texts: [] };

        return {
            sent: known,
            found: same.map(({ id, timemodified }) => ({ ...known, id, time: Number(timemodified), answer: id })),
        };
    }

    private async readContents(page: AddonModWikiNewPage, siteId: string): Promise<void> {
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const pages = await this.wikis.getSubwikiPages(page, stored);
        const known = pages.find(({ title }) => isTitled(title, page.title));
        if (known) {
            await this.wikis.getPageContents(known.id, { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork });
        }
    }

    private enterPage(page: AddonModWikiNewPage, { answer, change }: CoreOutboxStoredAnswers<number>): void {
        if (!answer) {
            return;
        }
        change<{ pages: AddonModWikiSubwikiPage[] }>(this.wikis.getPagesKey(page), ({ pages }) => {
            if (!pages.some(({ id }) => id === answer)) {
                pages.push({
                    id: answer,
                    subwikiid: page.subwikiid,
                    title: page.title,
                    timemodified: getLastSecond(),
                    // The first page of a subwiki is always its front page.
                    firstpage: !pages.length,
                });
            }
        });
    }
}
