import { inject } from '@angular/core';

import { CoreCourseModuleData } from '@core/course/providers/records';

import { CoreCourseTextFiles } from '../providers/text-files';
import { CoreCourseResourceDownload } from './resource-download';

/** Base of the downloads of resources whose contents are texts. What plays in a text comes along. */
export abstract class CoreCourseTextDownload extends CoreCourseResourceDownload {
    private readonly texts = inject(CoreCourseTextFiles);

    override async downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch?: boolean,
        dirPath?: string,
        siteId = this.sitesProvider.getCurrentSiteId(),
        isUnasked?: boolean,
    ): Promise<unknown> {
        const result = await super.downloadOrPrefetch(module, courseId, prefetch, dirPath, siteId, isUnasked);
        const owner = { siteId, component: this.component, moduleId: module.id };
        // The text can be read without.
        await this.utils.ignoreErrors(this.texts.downloadEmbedded(module.contents, owner, isUnasked));

        return result;
    }

    /** The app shows the texts themselves, and a book has one for each chapter. */
    protected override isPlayed(url: string): boolean {
        return !/mod_(?:page\/content|book\/chapter\/\d+)\/index\.html/i.test(url.replace(/%2F/gi, '/'));
    }
}
