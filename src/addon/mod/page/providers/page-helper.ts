import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseModuleContent } from '@core/course/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreWSProvider } from '@providers/ws';
import { makeSingleton } from '@singletons/core.singletons';

import { AddonModPageProvider } from './page';

const INDEX_PATH = '/mod_page/content/index.html';

/** Makes the text of a page out of its files. */
@Service()
export class AddonModPageHelperProvider {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly filepool = inject(CoreFilepoolProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonModPageHelperProvider');
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly ws = inject(CoreWSProvider);

    /** @param moduleId Id of the course module. */
    async getPageHtml(
        contents: CoreCourseModuleContent[] = [],
        moduleId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<string> {
        let indexUrl: string | undefined;
        const paths: Record<string, string> = {};
        for (const file of contents) {
            const { filename = '', filepath, fileurl = '' } = file;
            if (this.isMainPage(file)) {
                indexUrl = fileurl;
            } else {
                const folder = filepath?.replace(/^\//, '') ?? '';
                paths[this.textUtils.decodeURIComponent(folder + filename)] = fileurl;
            }
        }
        if (!indexUrl) {
            this.logger.debug('Could not locate the index page');
            throw new CoreError();
        }

        const html = await this.ws.getText(await this.getUrlToRead(indexUrl, moduleId, siteId));

        // The text refers to its files by their names.
        return this.domUtils.restoreSourcesInHtml(html, paths);
    }

    /** Whether a file is the text itself. */
    isMainPage({ filename, fileurl = '' }: CoreCourseModuleContent): boolean {
        return (
            filename === 'index.html' && [INDEX_PATH, encodeURIComponent(INDEX_PATH)].some((path) => fileurl.indexOf(path) > 0)
        );
    }

    private async getUrlToRead(url: string, moduleId: number, siteId: string): Promise<string> {
        if (this.files.isAvailable()) {
            return this.filepool.downloadUrl(siteId, url, false, AddonModPageProvider.COMPONENT, moduleId);
        }

        return (await this.sites.getSite(siteId)).checkAndFixPluginfileURL(url);
    }
}

export class AddonModPageHelper extends makeSingleton(AddonModPageHelperProvider) {}
