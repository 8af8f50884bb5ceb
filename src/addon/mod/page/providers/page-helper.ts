import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseModuleContent } from '@core/course/providers/records';
import { CoreCourseTextFiles } from '@core/activity/providers/text-files';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreTextUtilsProvider } from '@providers/utils/text';

import { AddonModPageProvider } from './page';

const INDEX_PATH = '/mod_page/content/index.html';

/** Makes the text of a page out of its files. */
@Service()
export class AddonModPageHelperProvider {
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonModPageHelperProvider');
    private readonly sites = inject(CoreSitesProvider);
    private readonly textFiles = inject(CoreCourseTextFiles);
    private readonly textUtils = inject(CoreTextUtilsProvider);

    /** @param moduleId Id of the course module. */
    async getPageHtml(
        contents: CoreCourseModuleContent[] = [],
        moduleId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<string> {
        let index: CoreCourseModuleContent | undefined;
        const paths: Record<string, string> = {};
        for (const file of contents) {
            const { filename = '', filepath, fileurl = '' } = file;
            if (this.isMainPage(file)) {
                index = file;
            } else {
                const folder = filepath?.replace(/^\//, '') ?? '';
                paths[this.textUtils.decodeURIComponent(folder + filename)] = fileurl;
            }
        }
        if (!index?.fileurl) {
            this.logger.debug('Could not locate the index page');
            throw new CoreError();
        }

        const owner = { siteId, component: AddonModPageProvider.COMPONENT, moduleId };

        return this.textFiles.getHtml(index.fileurl, paths, owner, index.timemodified);
    }

    /** Whether a file is the text itself. */
    isMainPage({ filename, fileurl = '' }: CoreCourseModuleContent): boolean {
        return (
            filename === 'index.html' && [INDEX_PATH, encodeURIComponent(INDEX_PATH)].some((path) => fileurl.indexOf(path) > 0)
        );
    }
}
