import { inject, Service } from '@angular/core';

import type { CoreCourseModuleContent } from '@core/course/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolTexts } from '@providers/filepool/texts';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { convertToElement } from '@providers/utils/dom-html';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSProvider } from '@providers/ws';
import type { CoreWSExternalFile } from '@providers/ws/records';

/** Whose file it is. */
export interface CoreCourseTextFileOwner {
    siteId: string;
    component: string;
    /** Id of the course module. */
    moduleId: number;
}

/** Reads texts that sites keep as files, such as pages and the chapters of books. */
@Service()
export class CoreCourseTextFiles {
    private readonly domUtils = inject(CoreDomUtilsProvider);
    private readonly files = inject(CoreFileProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly fileTexts = inject(CoreFilepoolTexts);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly pluginFiles = inject(CorePluginFileDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly ws = inject(CoreWSProvider);

    /**
     * @param paths The addresses of the files that the text refers to by their paths.
     * @param timemodified When the text was changed last, in seconds: its address stays the same.
     */
    async getHtml(
        url: string,
        paths: Record<string, string>,
        owner: CoreCourseTextFileOwner,
        timemodified?: number,
    ): Promise<string> {
        return this.domUtils.restoreSourcesInHtml(await this.readText(url, owner, timemodified), paths);
    }

    /**
     * Downloads what texts among these files show from elsewhere: pictures and the like, and packages, if those are so small that nobody
     * has to be asked.
     *
     * @param isUnasked Whether films and sounds wait until somebody plays them. Then this gives whether there were none.
     */
    async downloadEmbedded(
        contents: CoreCourseModuleContent[] = [],
        owner: CoreCourseTextFileOwner,
        isUnasked = false,
    ): Promise<boolean> {
        const { siteId, component, moduleId } = owner;
        const urls = new Set<string>();
        const media = new Map<string, CoreWSExternalFile>();
        for (const { fileurl, filename, timemodified } of contents) {
            if (fileurl && /\.html?$/i.test(filename ?? '')) {
                // One that the site withholds shows nothing.
                const text = await this.utils.ignoreErrors(this.readText(fileurl, owner, timemodified), '');
                // Packages stand in frames. All of a long text would take its time.
                const tags = text.slice(0, text.lastIndexOf('>') + 1).match(/<(?:iframe|img|audio|video|source)\b[^>]*>/gi);
                const shown = tags?.join('</iframe>') ?? '';
                this.pluginFiles.getDownloadableFilesFromHTML(convertToElement(shown)).forEach((url) => urls.add(url));
                this.fileTexts
                    .getFilesOfText(shown, contents)
                    .slice(contents.length)
                    .forEach((file) => media.set(file.fileurl!, file));
            }
        }
        const files = await Promise.all(
            [...urls].map(async (fileurl) => ({ fileurl, size: await this.pluginFiles.getFileSize({ fileurl }, siteId) })),
        );
        const small = files.filter(({ size }) => size && this.filepool.shouldDownload(size));
        const shown = [...media.values()];
        const wanted = isUnasked
            ? await this.filepool.chooseUnasked({ siteId, component, componentId: moduleId }, shown, true)
            : new Set(shown);
        await this.fileLists.downloadOrPrefetchFiles({
            siteId,
            files: [...wanted, ...small.map(({ fileurl }) => ({ fileurl }))],
            prefetch: true,
            component,
            componentId: moduleId,
        });

        return wanted.size === shown.length;
    }

    private async readText(url: string, owner: CoreCourseTextFileOwner, timemodified?: number): Promise<string> {
        return this.ws.getText(await this.getAddress(url, owner, timemodified));
    }

    private async getAddress(
        url: string,
        { siteId, component, moduleId }: CoreCourseTextFileOwner,
        timemodified?: number,
    ): Promise<string> {
        const site = await this.sites.getSite(siteId);
        if (!this.files.isAvailable()) {
            return site.checkAndFixPluginfileURL(url);
        }
        try {
            return (await this.filepool.obtain({ siteId, url, component, componentId: moduleId, timemodified })).url;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                throw error;
            }

            // A full device keeps nobody from reading what the site still gives.
            return site.checkAndFixPluginfileURL(url);
        }
    }
}
