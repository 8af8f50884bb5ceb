import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/course/classes/activity-records';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreWSProvider } from '@providers/ws';

import { getChapterFiles } from './chapters';

export interface AddonModBookBook extends CoreCourseActivityRecord {
    /** 0 if chapters are reached by the table of contents only, 2 if the way to their neighbours carries titles. */
    navstyle?: number | string;
    numbering?: number | string;
}

/** Reads books: texts in chapters. */
@Service()
export class AddonModBookProvider {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly ws = inject(CoreWSProvider);
    readonly records = new CoreCourseActivityRecords<AddonModBookBook>({
        type: 'book',
        component: 'bvaModBook',
        method: 'mod_book_get_books_by_courses',
        list: 'books',
    });

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).canDownloadFiles();
    }

    /** The HTML of a chapter. */
    async getChapterContent({ id, contents }: CoreCourseModuleData, chapterId: string, siteId: string): Promise<string> {
        const { indexUrl, paths } = getChapterFiles(contents, chapterId);
        if (!indexUrl) {
            throw new CoreError();
        }
        const address = this.files.isAvailable()
            ? await this.filepool.downloadUrl(siteId, indexUrl, false, this.records.component, id)
            : await (await this.sites.getSite(siteId)).checkAndFixPluginfileURL(indexUrl);

        return this.domUtils.restoreSourcesInHtml(await this.ws.getText(address), paths);
    }

    /** @param id Of the book, not of its course module. */
    logView(id: number, chapterId?: string, name?: string, siteId?: string): Promise<void> {
        const params = { bookid: id, ...(chapterId && { chapterid: Number(chapterId) }) };

        return this.records.logView('mod_book_view_book', params, id, name, siteId);
    }
}
