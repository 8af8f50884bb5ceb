import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { type CoreCourseTocNode, readToc } from '@core/activity/classes/table-of-contents';
import { CoreCourseTextFiles } from '@core/activity/providers/text-files';
import type { CoreCourseModuleContent } from '@core/course/providers/records';

import { AddonModBookProvider, type AddonModBookBook } from './book';
import { type AddonModBookChapterFiles, getChapterFiles, getChapters } from './chapters';

/** A line of the table of contents as scripts know it. */
interface AddonModBookTocEntry {
    id: string;
    title: string;
    level: number;
    /** Such as "2.1.". */
    number: string;
    hidden: boolean;
}

/** What scripts of sites find in `AddonModBookProvider` besides its own operations. */
@Service()
export class AddonModBookProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModBookBook> {
    private readonly textFiles = inject(CoreCourseTextFiles);

    constructor() {
        super(inject(AddonModBookProvider).records);
    }

    getBook(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModBookBook> {
        return this.get(courseId, moduleId, options);
    }

    getBookByField(courseId: number, key: string, value: unknown, options?: CoreActivityWSOptions): Promise<AddonModBookBook> {
        return this.find(courseId, key, value, options);
    }

    invalidateBookData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    getToc(contents?: CoreCourseModuleContent[]): CoreCourseTocNode[] {
        return readToc(contents);
    }

    getTocList(contents?: CoreCourseModuleContent[]): AddonModBookTocEntry[] {
        return getChapters(contents).map(({ id, title, mark, depth, isHidden }) => ({
            id,
            title,
            level: depth ?? 0,
            number: mark ?? '',
            hidden: !!isHidden,
        }));
    }

    /** The files of the chapters, by their ids. */
    getContentsMap(contents: CoreCourseModuleContent[] = []): Record<string, AddonModBookChapterFiles> {
        const ids = new Set(contents.map(({ filepath }) => /\/(\d+)\//.exec(filepath ?? '')?.[1]));

        return Object.fromEntries([...ids].flatMap((id) => (id ? [[id, getChapterFiles(contents, id)]] : [])));
    }

    getFirstChapter(chapters: AddonModBookTocEntry[]): string | undefined {
        return chapters[0]?.id;
    }

    getNextChapter(chapters: AddonModBookTocEntry[], chapterId: number | string): AddonModBookTocEntry | undefined {
        const place = findChapter(chapters, chapterId);

        return place < 0 ? undefined : chapters[place + 1];
    }

    getPreviousChapter(chapters: AddonModBookTocEntry[], chapterId: number | string): AddonModBookTocEntry | undefined {
        return chapters[findChapter(chapters, chapterId) - 1];
    }

    async getChapterContent(
        chapters: Record<string, AddonModBookChapterFiles>,
        chapterId: number | string,
        moduleId: number,
    ): Promise<string> {
        const { indexUrl, paths, timemodified } = chapters[chapterId] ?? {};
        if (!indexUrl) {
            throw new CoreError();
        }
        const owner = { siteId: this.sites.getCurrentSiteId(), component: this.records.component, moduleId };

        return this.textFiles.getHtml(indexUrl, paths, owner, timemodified);
    }
}

const findChapter = (chapters: AddonModBookTocEntry[], id: number | string) =>
    chapters.findIndex((chapter) => chapter.id === String(id));
