import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreCourseTextFiles } from '@core/activity/providers/text-files';
import { CoreTagItem } from '@core/tag/providers/tag';
import { CoreSitesProvider } from '@providers/sites';

import { getChapterFiles } from './chapters';

export interface AddonModBookBook extends CoreCourseActivityRecord {
    /** 0 if chapters are reached by the table of contents only, 2 if the way to their neighbours carries titles. */
    navstyle?: number | string;
    numbering?: number | string;
}

export interface AddonModBookChapter {
    html: string;
    tags: CoreTagItem[];
}

/** Reads books: texts in chapters. */
@Service()
export class AddonModBookProvider {
    static readonly COMPONENT = 'bvaModBook';

    private readonly sites = inject(CoreSitesProvider);
    private readonly textFiles = inject(CoreCourseTextFiles);
    readonly records = new CoreCourseActivityRecords<AddonModBookBook>({
        type: 'book',
        component: AddonModBookProvider.COMPONENT,
        method: 'mod_book_get_books_by_courses',
        list: 'books',
    });

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).canDownloadFiles();
    }

    async getChapter({ id, contents }: CoreCourseModuleData, chapterId: string, siteId: string): Promise<AddonModBookChapter> {
        const { indexUrl, timemodified, paths, tags } = getChapterFiles(contents, chapterId);
        if (!indexUrl) {
            throw new CoreError();
        }
        const owner = { siteId, component: AddonModBookProvider.COMPONENT, moduleId: id };

        return { html: await this.textFiles.getHtml(indexUrl, paths, owner, timemodified), tags };
    }

    /** @param id Of the book, not of its course module. */
    logView(id: number, chapterId?: string, name?: string, siteId?: string): Promise<void> {
        const params = { bookid: id, ...(chapterId && { chapterid: Number(chapterId) }) };

        return this.records.logView('mod_book_view_book', params, id, name, siteId);
    }
}
