import { inject, Service } from '@angular/core';

import { CoreFileProvider } from '@providers/file';
import { CoreLoggerProvider } from '@providers/logger';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSiteRegistry } from '@providers/sites/registry';
import { convertToElement, extractUrlsFromCSS, findDownloadableFiles, replaceUrlsInCSS } from '@providers/utils/dom-html';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { describeError } from '@providers/utils/secrets';
import { CoreWSExternalFile } from '@providers/ws/records';

import { CoreFilepoolFiles } from './files';
import { CoreFilepoolIdentity } from './identity';
import { CoreFilepoolComponentId } from './records';

/** Finds the files that texts and style sheets refer to. */
@Service()
export class CoreFilepoolTexts {
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly files = inject(CoreFileProvider);
    private readonly identity = inject(CoreFilepoolIdentity);
    private readonly registry = inject(CoreSiteRegistry);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreFilepoolProvider');

    /** A style sheet that works without a network: what it refers to is downloaded, and its own stored file rewritten. */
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
                replacements.set(reference, await this.filepool.download(request));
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

    /** The addresses of the files that an HTML text shows or links to. */
    extractDownloadableFilesFromHtml(html: string): string[] {
        const element = convertToElement(html);

        return [...this.findFiles(element), ...this.pluginFiles.getDownloadableFilesFromHTML(element)];
    }

    /**
     * What to download for a text: the files that come with it, and what else it shows. Who copies a text into another activity leaves
     * its pictures where they were.
     *
     * @param listed The files that the site says belong to it. Where it says nothing, all count that the text links to.
     */
    getFilesOfText(html = '', listed?: readonly CoreWSExternalFile[]): CoreWSExternalFile[] {
        if (!listed) {
            return this.extractDownloadableFilesFromHtml(html).map((fileurl) => ({ fileurl }));
        }
        if (!/<(?:img|audio|video|source)\b/i.test(html)) {
            return [...listed];
        }
        const element = convertToElement(html);
        element.querySelectorAll('a').forEach((link) => link.removeAttribute('href'));
        const known = new Set(listed.map(({ fileurl, url }) => this.identity.getFileIdByUrl(fileurl || url || '')));
        const pictures = new Set([...element.querySelectorAll('img')].map(({ src }) => src));
        const others = this.findFiles(element).filter((fileurl) => !known.has(this.identity.getFileIdByUrl(fileurl)));

        // Nobody has to be asked for a picture, although its size is not known.
        return [...listed, ...others.map((fileurl) => (pictures.has(fileurl) ? { fileurl, filesize: 0 } : { fileurl }))];
    }

    /** The site also draws pictures for texts, such as formulas. */
    private findFiles(element: HTMLElement): string[] {
        // A download may go on when another account is open, or none.
        const sites = [...this.registry.sites.values()];
        const drawn = [...element.querySelectorAll('img')]
            .map(({ src }) => src)
            .filter((src) => sites.some((site) => site.containsUrl(src)));

        return [...new Set([...findDownloadableFiles(element, (url) => this.urls.isDownloadableUrl(url)), ...drawn])];
    }
}
