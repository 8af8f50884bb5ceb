import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { isTitled } from './page-text';
import type {
    AddonModWikiPageContents,
    AddonModWikiPageSection,
    AddonModWikiPlace,
    AddonModWikiSubwiki,
    AddonModWikiSubwikiPage,
    AddonModWikiWiki,
} from './records';

const GET_PAGE = 'mod_wiki_get_page_contents';
const GET_PAGES = 'mod_wiki_get_subwiki_pages';

/** A subwiki of which the user has seen a page. */
export interface AddonModWikiShownSubwiki {
    subwiki: AddonModWikiSubwiki;
    module: CoreCourseModuleData;
    courseId: number;
    /** Whether the user may write new pages. */
    canCreate: boolean;
}

declare module '@providers/events' {
    interface CoreEventsData {
        /** The site has a new page of the user. */
        [AddonModWikiProvider.PAGE_CREATED_EVENT]: CoreEventSiteData & { pageId: number; subwikiId: number; pageTitle: string };
    }
}

/** Reads wikis, and writes their pages. */
@Service()
export class AddonModWikiProvider {
    static readonly COMPONENT = 'bvaModWiki';
    static readonly PAGE_CREATED_EVENT = 'addon_mod_wiki_page_created';
    /** How often a page that is being edited is locked anew, in milliseconds. Sites forget a lock after half a minute. */
    static readonly RENEW_LOCK_TIME = 25000;

    readonly records = new CoreCourseActivityRecords<AddonModWikiWiki>({
        type: 'wiki',
        component: AddonModWikiProvider.COMPONENT,
        method: 'mod_wiki_get_wikis_by_courses',
        list: 'wikis',
    });

    private readonly sites = inject(CoreSitesProvider);
    /** By account and id of the subwiki. */
    private readonly shown = new Map<string, AddonModWikiShownSubwiki>();

    /** Remembers where a subwiki belongs: links in its pages name no more than the subwiki. */
    noteShown(shown: AddonModWikiShownSubwiki, siteId: string): void {
        this.shown.set(`${siteId}#${shown.subwiki.id}`, shown);
    }

    getShown(subwikiId: number, siteId: string): AddonModWikiShownSubwiki | undefined {
        return this.shown.get(`${siteId}#${subwikiId}`);
    }

    /** All that the user may know of, also those without a page. */
    async getSubwikis(wikiId: number, options: CoreActivityWSOptions = {}): Promise<AddonModWikiSubwiki[]> {
        const { subwikis } = await this.records.read<{ subwikis: AddonModWikiSubwiki[] }>(
            `${wikiId}:subwikis`,
            'mod_wiki_get_subwikis',
            { wikiid: wikiId },
            { subwikis: [{}] },
            { updateFrequency: CoreSite.FREQUENCY_RARELY, ...options },
        );

        return subwikis.map((subwiki) => ({
            ...subwiki,
            ...toPlace({ ...subwiki, wikiid: wikiId }),
            id: toPositiveNumber(subwiki.id),
        }));
    }

    /** @param options `list` says how they are sorted, and whether they come with their texts, where that is not as usual. */
    async getSubwikiPages(
        place: AddonModWikiPlace,
        { list, ...options }: CoreActivityWSOptions & { list?: object } = {},
    ): Promise<AddonModWikiSubwikiPage[]> {
        const { pages } = await this.records.read<{ pages: AddonModWikiSubwikiPage[] }>(
            this.getPagesAbout(place),
            GET_PAGES,
            { ...this.getPlaceParams(place), options: { sortby: 'title', sortdirection: 'ASC', includecontent: 0, ...list } },
            { pages: [{ id: 0, title: '' }] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return pages;
    }

    async getSubwikiFiles(place: AddonModWikiPlace, options: CoreActivityWSOptions = {}): Promise<CoreWSExternalFile[]> {
        const { files } = await this.records.read<{ files: CoreWSExternalFile[] }>(
            `${place.wikiid}:files:${getPlaceId(place)}`,
            'mod_wiki_get_subwiki_files',
            this.getPlaceParams(place),
            { files: [] },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return files;
    }

    async getPageContents(pageId: number, options: CoreActivityWSOptions = {}): Promise<AddonModWikiPageContents> {
        const { page } = await this.records.read<{ page: AddonModWikiPageContents }>(
            `page:${pageId}`,
            GET_PAGE,
            { pageid: pageId },
            { page: { id: 0, wikiid: 0, title: '', cachedcontent: '' } },
            { updateFrequency: CoreSite.FREQUENCY_SOMETIMES, ...options },
        );

        return { ...page, ...toPlace(page) };
    }

    /** Whether the site has a page with exactly this title. What the device knows will do to say that it has none. */
    async isTitleUsed(place: AddonModWikiPlace, title: string, options: CoreActivityWSOptions): Promise<boolean> {
        const isUsed = async (readingStrategy: CoreSitesReadingStrategy) => {
            const pages = await this.getSubwikiPages(place, { ...options, readingStrategy }).catch(() => []);

            return pages.some((page) => isTitled(page.title, title));
        };

        return (await isUsed(CoreSitesReadingStrategy.PreferCache)) && (await isUsed(CoreSitesReadingStrategy.PreferNetwork));
    }

    /**
     * Gives what is to be edited of a page, and locks it for the user: for half a minute, or until it is saved.
     *
     * @param section Name of the section, or nothing for the whole page.
     * @param lockOnly Whether only the lock is needed.
     */
    async getPageForEditing(
        pageId: number,
        section?: string,
        lockOnly = false,
        siteId?: string,
    ): Promise<AddonModWikiPageSection> {
        const site = await this.sites.getSite(siteId);
        const { pagesection } = await site.write<{ pagesection?: AddonModWikiPageSection }>(
            'mod_wiki_get_page_for_editing',
            {
                pageid: pageId,
                ...(section ? { section } : {}),
                ...(lockOnly && site.isVersionGreaterEqualThan('3.2') ? { lockonly: 1 } : {}),
            },
            { isUrgent: true },
        );
        if (!pagesection) {
            throw new CoreError();
        }

        return pagesection;
    }

    async editPage(pageId: number, content: string, section?: string, siteId?: string): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const params = { pageid: pageId, content, ...(section ? { section } : {}) };
        const { pageid } = await site.write<{ pageid?: number }>('mod_wiki_edit_page', params);
        if (!pageid) {
            throw new CoreError();
        }

        return pageid;
    }

    /** Enters what was saved of a page into its stored answer, for whoever has lost the connection since. */
    async enterText(pageId: number, cachedcontent: string, siteId: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const key = this.records.getAnswerKey(`page:${pageId}`, GET_PAGE);
        await site.changeStored<{ page: AddonModWikiPageContents }>(key, ({ page }) => Object.assign(page, { cachedcontent }));
    }

    /** Gives the id of the new page. */
    async newPageOnline(
        title: string,
        content: string,
        { subwikiid, ...place }: AddonModWikiPlace & { subwikiid: number },
        siteId?: string,
    ): Promise<number> {
        const site = await this.sites.getSite(siteId);
        const { pageid } = await site.write<{ pageid?: number }>('mod_wiki_new_page', {
            title,
            content,
            contentformat: 'html',
            ...(subwikiid > 0 ? { subwikiid } : toPlace(place)),
        });
        if (!pageid) {
            throw CoreWSError.refused();
        }

        return pageid;
    }

    /** Makes old what is stored of one page, or of all: those that name a new page show it as missing. */
    invalidatePage(pageId?: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(pageId ? `page:${pageId}` : 'page', siteId);
    }

    logView(id: number, name: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_wiki_view_wiki', { wikiid: id }, id, name, siteId);
    }

    logPageView(pageId: number, id: number, name: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_wiki_view_page', { pageid: pageId }, id, name, siteId);
    }

    /** The key of the stored list of pages. */
    getPagesKey(place: AddonModWikiPlace): string {
        return this.records.getAnswerKey(this.getPagesAbout(place), GET_PAGES);
    }

    private getPagesAbout(place: AddonModWikiPlace): string {
        return `${place.wikiid}:pages:${getPlaceId(place)}`;
    }

    private getPlaceParams({ wikiid, groupid, userid }: AddonModWikiPlace) {
        return { wikiid, groupid: groupid || -1, userid };
    }
}

/** An id as a number; 0 for all that is none. */
export const toPositiveNumber = (id: unknown): number => Math.max(0, Math.trunc(Number(id)) || 0);

/** Just the ids, in the form in which they are compared and sent. */
export const toPlace = ({ wikiid, groupid, userid }: Partial<AddonModWikiPlace>): AddonModWikiPlace => ({
    wikiid: toPositiveNumber(wikiid),
    groupid: toPositiveNumber(groupid),
    userid: toPositiveNumber(userid),
});

/** Names a subwiki, also before it exists: the site gives it an id only with its first page. */
export const getPlaceId = ({ wikiid, groupid, userid }: AddonModWikiPlace): string => `${wikiid}:${userid}:${groupid}`;
