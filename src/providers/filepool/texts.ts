import { inject, Service } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { convertToElement, extractUrlsFromCSS, findDownloadableFiles, replaceUrlsInCSS } from '@providers/utils/dom-html';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { describeError } from '@providers/utils/secrets';

import { CoreFilepoolFiles } from './files';
import { CoreFilepoolComponentId } from './records';

/** Finds the files that texts and style sheets refer to. */
@Service()
export class CoreFilepoolTexts {
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly files = inject(CoreFileProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFilepoolProvider');

    async treatCSSCode(
        siteId: string,
        fileUrl: string,
        cssCode: string,
        component?: string,
        componentId?: CoreFilepoolComponentId,
        revision?: number,
    ): Promise<string> {
        const replacements = new Map<string, string>();
        const download = async (reference: string) => {
            // The text is used elsewhere than where it came from.
            const url = URL.parse(reference, fileUrl)?.href ?? reference;
            if (reference.startsWith('#') || !this.urls.isHttpURL(url) || this.urls.isLocalFileUrl(url)) {
                return;
            }
            try {
                const request = { siteId, url, component, componentId, revision };
                replacements.set(reference, await this.filepool.downloadUrl(request, false));
            } catch (error) {
                this.logger.warn('A file of a style sheet could not be downloaded', describeError(error));
                replacements.set(reference, url);
            }
        };
        const references = new Set(extractUrlsFromCSS(cssCode));
        const [path] = await Promise.all([this.filepool.getFilePathByUrl(siteId, fileUrl), ...[...references].map(download)]);

        const treated = replaceUrlsInCSS(cssCode, (url) => replacements.get(url));
        if (treated !== cssCode) {
            await this.files.writeFile(path, treated);
        }

        return treated;
    }

    extractDownloadableFilesFromHtml(html: string): string[] {
        const element = convertToElement(html);

        return [
            ...findDownloadableFiles(element, (url) => this.urls.isDownloadableUrl(url)),
            ...this.pluginFiles.getDownloadableFilesFromHTML(element),
        ];
    }
}
