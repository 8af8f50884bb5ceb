import { inject } from '@angular/core';

import { CoreCourseModuleData } from '@core/course/providers/records';

import { CoreCourseTextFiles } from '../providers/text-files';
import { CoreCourseResourceDownload } from './resource-download';

/** Base of the downloads of resources whose contents are texts. What plays in a text comes along. */
export abstract class CoreCourseTextDownload extends CoreCourseResourceDownload {
    private readonly texts = inject(CoreCourseTextFiles);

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
