import { inject } from '@angular/core';

import { CoreCourseModuleData } from '@core/course/providers/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseTextFiles, isText } from '../providers/text-files';
import { CoreCourseResourceDownload } from './resource-download';

/** Base of the downloads of resources whose contents are texts. What plays in a text comes along. */
export abstract class CoreCourseTextDownload extends CoreCourseResourceDownload {
    private readonly texts = inject(CoreCourseTextFiles);

    /** With what plays in the texts, so that whoever is asked about the download is asked about all of it. */
    override async getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<CoreWSExternalFile[]> {
        const files = await super.getFiles(module, courseId, single, siteId);
        const record = await this.utils.ignoreErrors(this.records.get(courseId, module.id, { siteId }));
        if (!single && record?.content === undefined) {
            // Only the texts tell how much plays in them. To read all chapters of a course takes minutes, in which nobody has agreed yet.
            return [...files, ...files.filter(isText).map((text) => ({ ...text, filesize: undefined }))];
        }
        const owner = { siteId, component: this.component, moduleId: module.id };

        return [...files, ...(await this.texts.findEmbedded(module.contents, owner, record?.content))];
    }

    protected override downloadMore(
        { id, contents }: CoreCourseModuleData,
        siteId: string,
        isUnasked: boolean,
    ): Promise<boolean> {
        return this.texts.downloadEmbedded(contents, { siteId, component: this.component, moduleId: id }, isUnasked);
    }

    /** The app shows the texts themselves, and a book has one for each chapter. */
    protected override isPlayed(url: string): boolean {
        return !/mod_(?:page\/content|book\/chapter\/\d+)\/index\.html/i.test(url.replace(/%2F/gi, '/'));
    }
}
