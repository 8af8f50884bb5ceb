import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type { AddonModWikiPlace, AddonModWikiSubwiki, AddonModWikiSubwikiPage, AddonModWikiWiki } from './records';
import { AddonModWikiProvider, toPlace, toPositiveNumber } from './wiki';
import { AddonModWikiSyncProvider } from './wiki-sync';

/** Whose pages are meant, as scripts say it. */
interface PlaceOptions extends CoreActivityWSOptions {
    subwikiId?: number;
    wikiId?: number;
    userId?: number;
    groupId?: number;
}

interface ListOptions {
    sortBy?: string;
    sortDirection?: 'ASC' | 'DESC';
    includeContent?: boolean;
}

/** What scripts of sites find in `AddonModWikiProvider` besides its own operations, or with other parameters. */
@Service()
export class AddonModWikiProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModWikiWiki> {
    private readonly app = inject(CoreAppProvider);
    private readonly sync = inject(AddonModWikiSyncProvider);
    private readonly translate = inject(TranslateService);
    private readonly wikis = inject(AddonModWikiProvider);

    constructor() {
        super(inject(AddonModWikiProvider).records);
    }

    getWiki(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModWikiWiki> {
        return this.records.get(courseId, cmId, options);
    }

    getWikiById(courseId: number, wikiId: number, options?: CoreActivityWSOptions): Promise<AddonModWikiWiki> {
        return this.records.find(courseId, 'id', wikiId, options);
    }

    getWikiByField(
        courseId: number,
        key: keyof AddonModWikiWiki,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModWikiWiki> {
        return this.records.find(courseId, key, value, options);
    }

    getSubwikiPages(wikiId: number, options: PlaceOptions & ListOptions = {}): Promise<AddonModWikiSubwikiPage[]> {
        const list = this.getList(options);

        return this.wikis.getSubwikiPages(this.getPlace({ ...options, wikiId }), { ...this.getReadOptions(options), list });
    }

    getSubwikiFiles(wikiId: number, options: PlaceOptions = {}): Promise<CoreWSExternalFile[]> {
        return this.wikis.getSubwikiFiles(this.getPlace({ ...options, wikiId }), this.getReadOptions(options));
    }

    /** Those of all its subwikis. */
    getWikiPageList(
        wiki: AddonModWikiWiki,
        options: CoreActivityWSOptions & ListOptions = {},
    ): Promise<AddonModWikiSubwikiPage[]> {
        const list = this.getList(options);

        return this.readAll(wiki, this.getReadOptions(options), (place, own) =>
            this.wikis.getSubwikiPages(place, { ...own, list }),
        );
    }

    getWikiFileList(wiki: AddonModWikiWiki, options?: CoreActivityWSOptions): Promise<CoreWSExternalFile[]> {
        return this.readAll(wiki, options, (place, own) => this.wikis.getSubwikiFiles(place, own));
    }

    async isTitleUsed(wikiId: number, subwikiId: number, title: string, options: CoreActivityWSOptions = {}): Promise<boolean> {
        const subwiki = await this.findSubwiki(wikiId, subwikiId, options);

        return !!subwiki && this.wikis.isTitleUsed(subwiki, title, options);
    }

    async wikiHasSubwiki(wikiId: number, subwikiId: number, options?: CoreActivityWSOptions): Promise<boolean> {
        return !!(await this.findSubwiki(wikiId, subwikiId, options));
    }

    sortPagesByTitle<T extends { title: string }>(pages: T[]): T[] {
        return [...pages].sort((a, b) => a.title.localeCompare(b.title));
    }

    newPageOnline(title: string, content: string, options: PlaceOptions = {}): Promise<number> {
        const place = { ...this.getPlace(options), subwikiid: toPositiveNumber(options.subwikiId) };

        return this.wikis.newPageOnline(title, content, place, options.siteId);
    }

    /** Gives the id of the new page, or -1 if it waits on the device. */
    async newPage(title: string, content: string, options: PlaceOptions = {}): Promise<number> {
        const { siteId = this.sites.getCurrentSiteId(), cmId } = options;
        let place = this.getPlace(options);
        const subwikiid = toPositiveNumber(options.subwikiId);
        if (place.wikiid && subwikiid) {
            // What waits is kept by whose it is.
            place = toPlace((await this.findSubwiki(place.wikiid, subwikiid, { cmId, siteId })) ?? place);
        } else if (!place.wikiid) {
            return this.newPageOnline(title, content, options);
        }
        const readingStrategy = CoreSitesReadingStrategy.PreferCache;
        if (!this.app.isOnline() && (await this.wikis.isTitleUsed(place, title, { cmId, siteId, readingStrategy }))) {
            throw new CoreError(this.translate.instant('addon.mod_wiki.pageexists'));
        }
        const page = { ...place, subwikiid, title, cachedcontent: content, timecreated: Date.now() };
        const result = await this.sync.outbox.submit(page, siteId);

        return result.sent ? result.answer : -1;
    }

    invalidateWikiData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    invalidateSubwikis(wikiId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${wikiId}:subwikis`, siteId);
    }

    invalidateSubwikiPages(wikiId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${wikiId}:pages`, siteId);
    }

    invalidateSubwikiFiles(wikiId: number, siteId?: string): Promise<void> {
        return this.records.invalidateAnswers(`${wikiId}:files`, siteId);
    }

    override async invalidateContent(moduleId: number, courseId: number, siteId?: string): Promise<void> {
        const { id } = await this.getWiki(courseId, moduleId, { siteId });
        await Promise.all([this.invalidateWikiData(courseId, siteId), this.records.invalidateAnswers(id, siteId)]);
    }

    private async readAll<T>(
        { id, coursemodule }: AddonModWikiWiki,
        options: CoreActivityWSOptions | undefined,
        read: (place: AddonModWikiPlace, options: CoreActivityWSOptions) => Promise<T[]>,
    ): Promise<T[]> {
        const own = { ...options, cmId: options?.cmId ?? coursemodule };
        const subwikis = await this.wikis.getSubwikis(id, own);

        return (await Promise.all(subwikis.map((subwiki) => read(subwiki, own)))).flat();
    }

    private async findSubwiki(
        wikiId: number,
        subwikiId: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModWikiSubwiki | undefined> {
        const subwikis = await this.wikis.getSubwikis(wikiId, options).catch(() => []);

        return subwikis.find(({ id }) => id === Number(subwikiId));
    }

    private getPlace({ wikiId, groupId, userId }: PlaceOptions): AddonModWikiPlace {
        return toPlace({ wikiid: wikiId, groupid: groupId, userid: userId });
    }

    private getList({ sortBy = 'title', sortDirection = 'ASC', includeContent = false }: ListOptions) {
        return { sortby: sortBy, sortdirection: sortDirection, includecontent: Number(includeContent) };
    }

    private getReadOptions({ cmId, readingStrategy, siteId }: PlaceOptions): CoreActivityWSOptions {
        return { cmId, readingStrategy, siteId };
    }
}
