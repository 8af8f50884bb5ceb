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
import { inParts } from '@providers/utils/promises';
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

export const isText = ({ fileurl, filename }: CoreWSExternalFile): boolean => !!fileurl && /\.html?$/i.test(filename ?? '');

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
     * Downloads what texts among these files show from elsewhere.
     *
     * @param isUnasked Whether somebody has only opened the activity. Then what `CoreFilepoolUnasked` does not accept waits until it is
     * played, and this gives whether there was none of it.
     */
    async downloadEmbedded(
        contents: CoreCourseModuleContent[] = [],
        owner: CoreCourseTextFileOwner,
        isUnasked = false,
    ): Promise<boolean> {
        const { siteId, component, moduleId } = owner;
        const shown = await this.findEmbedded(contents, owner);
        const measure = async (file: CoreWSExternalFile) => ({
            ...file,
            filesize: file.filesize ?? (await this.pluginFiles.getFileSize(file, siteId)),
        });
        const wanted = isUnasked
            ? await this.filepool.chooseUnasked(
                  { siteId, component, componentId: moduleId },
                  await Promise.all(shown.map(measure)),
                  true,
              )
            : new Set(shown);
        await this.fileLists.downloadOrPrefetchFiles({
            siteId,
            files: [...wanted],
            prefetch: true,
            component,
            componentId: moduleId,
        });

        return wanted.size === shown.length;
    }

    /**
     * What texts among these files show from elsewhere: pictures and the like, and packages.
     *
     * @param html The texts, if they are known already.
     */
    async findEmbedded(
        contents: CoreCourseModuleContent[] = [],
        owner: CoreCourseTextFileOwner,
        html?: string,
    ): Promise<CoreWSExternalFile[]> {
        const texts = html === undefined ? await this.readTexts(contents, owner) : [html];
        // Packages stand in frames. All of a long text would take its time.
        const tags = texts.flatMap(
            (text) => text.slice(0, text.lastIndexOf('>') + 1).match(/<(?:iframe|img|audio|video|source)\b[^>]*>/gi) ?? [],
        );
        const shown = tags.join('</iframe>');
        const packages = new Set(this.pluginFiles.getDownloadableFilesFromHTML(convertToElement(shown)));

        return [
            ...this.fileTexts.getFilesOfText(shown, contents).slice(contents.length),
            ...[...packages].map((fileurl) => ({ fileurl })),
        ];
    }

    private readTexts(contents: CoreCourseModuleContent[], owner: CoreCourseTextFileOwner): Promise<string[]> {
        return inParts(contents.filter(isText), ({ fileurl, timemodified }) =>
            // One that the site withholds shows nothing.
            this.utils.ignoreErrors(this.readText(fileurl!, owner, timemodified), ''),
        );
    }

    private async readText(
        url: string,
        { siteId, component, moduleId }: CoreCourseTextFileOwner,
        timemodified?: number,
    ): Promise<string> {
        const site = await this.sites.getSite(siteId);
        const readOnline = async () => this.ws.getText(await site.checkAndFixPluginfileURL(url));
        if (!this.files.isAvailable()) {
            return readOnline();
        }
        try {
            const copy = await this.filepool.obtain({ siteId, url, component, componentId: moduleId, timemodified });

            return await this.ws.getText(copy.url);
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                throw error;
            }

            // A full device keeps nobody from reading what the site still gives. If that fails too, the first reason says why.
            return readOnline().catch(() => Promise.reject(error));
        }
    }
}
