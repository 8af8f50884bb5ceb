import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { inParts } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type { AddonModWikiPageContents, AddonModWikiSubwikiPage, AddonModWikiWiki } from './records';
import { AddonModWikiSubwikiList } from './subwiki-list';
import { AddonModWikiProvider } from './wiki';

/** Downloads wikis: all pages that the user may read, and their files. */
@Service()
export class AddonModWikiPrefetchHandler extends CoreCourseActivityDownload<AddonModWikiWiki> {
    override readonly updatesNames = /^.*files$|^pages$/;

    private readonly groups = inject(CoreGroupsProvider);
    private readonly subwikiList = inject(AddonModWikiSubwikiList);
    private readonly wikis = inject(AddonModWikiProvider);

    constructor() {
        super(inject(AddonModWikiProvider).records);
    }

    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId?: string,
    ): Promise<CoreWSExternalFile[]> {
        const [introFiles, files] = await Promise.all([
            super.getFiles(module, courseId, single, siteId),
            this.getWikiFiles(Number(module.instance), { cmId: module.id, siteId }).catch(() => []),
        ]);

        return [...introFiles, ...files];
    }

    override async getDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreFileSizeSum> {
        const options = { cmId: module.id, siteId, readingStrategy: CoreSitesReadingStrategy.OnlyNetwork };
        const [files, pages] = await Promise.all([
            super.getDownloadSize(module, courseId, single, siteId),
            this.getWikiPages(Number(module.instance), options).catch(() => []),
        ]);

        return { ...files, size: files.size + pages.reduce((sum, { contentsize }) => sum + (Number(contentsize) || 0), 0) };
    }

    /** Notes when each page was changed last, by the site's clock, so that the next download reads only what is newer. */
    protected override async downloadActivity(
        module: CoreCourseModuleData,
        courseId: number,
        single: boolean,
        siteId: string,
        isUpdate = false,
    ): Promise<string> {
        await super.downloadActivity(module, courseId, single, siteId, isUpdate);
        const options = { cmId: module.id, siteId, readingStrategy: CoreSitesReadingStrategy.PreferCache };
        const pages = await this.getWikiPages(Number(module.instance), options);

        return JSON.stringify(Object.fromEntries(pages.map(({ id, timemodified }) => [id, timemodified])));
    }

    protected async downloadAnswers(
        { id, coursemodule }: AddonModWikiWiki,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const { courseId, siteId } = options;
        const subwikis = await this.wikis.getSubwikis(id, options);
        const [files, pages] = await Promise.all([
            this.getWikiFiles(id, options),
            this.getWikiPages(id, options).then((pages) => this.downloadPages(pages, options)),
            this.groups.getActivityGroupInfo(coursemodule, undefined, undefined, siteId, true),
            this.subwikiList.loadNames(subwikis, courseId, siteId),
            // Links to pages tell no more than their wiki.
            this.courseProvider.getModuleBasicInfoByInstance(id, 'wiki', siteId),
        ]);

        return this.fileTexts.getFilesOfText(pages.map(({ cachedcontent }) => cachedcontent).join(''), files);
    }

    private async downloadPages(
        pages: AddonModWikiSubwikiPage[],
        options: CoreCourseDownloadOptions,
    ): Promise<AddonModWikiPageContents[]> {
        const times = await this.getEarlierTimes(options);
        const { PreferCache, OnlyNetwork } = CoreSitesReadingStrategy;

        return inParts(pages, ({ id, timemodified }) =>
            this.wikis.getPageContents(id, {
                ...options,
                readingStrategy: times[id] === timemodified ? PreferCache : OnlyNetwork,
            }),
        );
    }

    /** When the pages had been changed that the last download read, by their ids. */
    private async getEarlierTimes({ cmId, siteId }: CoreCourseDownloadOptions): Promise<Record<number, number>> {
        try {
            return JSON.parse((await this.packages.getPackageExtra(siteId, this.component, cmId)) ?? '{}');
        } catch {
            return {};
        }
    }

    private async getWikiPages(wikiId: number, options: CoreActivityWSOptions): Promise<AddonModWikiSubwikiPage[]> {
        const subwikis = await this.wikis.getSubwikis(wikiId, options);

        return (await inParts(subwikis, (subwiki) => this.wikis.getSubwikiPages(subwiki, options))).flat();
    }

    private async getWikiFiles(wikiId: number, options: CoreActivityWSOptions): Promise<CoreWSExternalFile[]> {
        const subwikis = await this.wikis.getSubwikis(wikiId, options);

        return (await inParts(subwikis, (subwiki) => this.wikis.getSubwikiFiles(subwiki, options))).flat();
    }
}
