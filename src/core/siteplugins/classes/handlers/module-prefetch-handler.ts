import { inject } from '@angular/core';

import { CoreCourseActivityPrefetchHandlerBase } from '@core/activity/downloads/activity-prefetch-handler-base';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';

import type { CoreSitePluginsHandlerOrigin } from '../../providers/kinds';
import type { CoreSitePluginsHandlerSchema } from '../../providers/records';
import { CoreSitePluginsProvider } from '../../providers/siteplugins';

/** Downloads activities of a type that a plug-in brings: their files, and what the functions answer that it names. */
export class CoreSitePluginsModulePrefetchHandler extends CoreCourseActivityPrefetchHandlerBase {
    private readonly schema: CoreSitePluginsHandlerSchema;
    private readonly sitePlugins = inject(CoreSitePluginsProvider);

    constructor({ name, key, plugin, schema }: CoreSitePluginsHandlerOrigin) {
        super();
        this.name = name;
        this.modName = key;
        this.component = plugin.component;
        this.schema = schema;
        if (schema.updatesnames) {
            try {
                this.updatesNames = new RegExp(schema.updatesnames);
            } catch {
                // The usual names serve.
            }
        }
    }

    override prefetch(
        module: CoreCourseModuleData,
        courseId?: number,
        _single?: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<unknown> {
        return this.downloadModule(module, courseId, true, dirPath, siteId);
    }

    override download(module: CoreCourseModuleData, courseId: number, dirPath?: string, siteId?: string): Promise<unknown> {
        return this.downloadModule(module, courseId, false, dirPath, siteId);
    }

    /** Finding it out would take every call of the download. */
    override async getDownloadSize(): Promise<CoreFileSizeSum> {
        return { size: -1, total: false };
    }

    override async loadContents(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<void> {
        if (this.schema.isresource) {
            await this.courseProvider.loadModuleContents(module, courseId, undefined, false, ignoreCache, siteId);
        }
    }

    async invalidateContent(moduleId: number, courseId: number, siteId = this.sitesProvider.getCurrentSiteId()): Promise<void> {
        const site = await this.sitesProvider.getSite(siteId);
        const args = { courseid: courseId, cmid: moduleId, userid: site.getUserId() };

        await this.utils.allPromises([
            this.filepool.invalidateFilesByComponent(siteId, this.component, moduleId),
            this.courseProvider.invalidateModule(moduleId, siteId),
            ...Object.keys(this.schema.offlinefunctions ?? {}).map((name) =>
                site.wsAvailable(name)
                    ? site.invalidateWsCacheForKey(this.sitePlugins.getCallWSCacheKey(name, args))
                    : this.sitePlugins.invalidateContent(this.component, name, args, siteId),
            ),
        ]);
    }

    private downloadModule(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<unknown> {
        return this.prefetchPackage(
            module,
            courseId,
            false,
            async (_module, course, _single, account) => {
                const site = await this.sitesProvider.getSite(account);
                await Promise.all([
                    this.downloadFiles(module, course, prefetch, dirPath, account),
                    this.sitePlugins.prefetchFunctions({
                        component: this.component,
                        args: { courseid: course, cmid: module.id, userid: site.getUserId() },
                        handlerSchema: this.schema,
                        courseId: course,
                        module,
                        prefetch,
                        dirPath,
                        siteId: account,
                    }),
                ]);
            },
            siteId,
        );
    }

    private async downloadFiles(
        module: CoreCourseModuleData,
        courseId: number,
        prefetch: boolean,
        dirPath: string | undefined,
        siteId: string,
    ): Promise<void> {
        await this.loadContents(module, courseId, true, siteId);
        const introFiles = await this.getIntroFiles(module, courseId, true, siteId);
        const contentFiles = this.getContentDownloadableFiles(module);
        const download = (files: typeof introFiles, folder?: string) =>
            this.fileLists.downloadOrPrefetchFiles({
                siteId,
                files,
                prefetch,
                component: this.component,
                componentId: module.id,
                dirPath: folder,
            });

        // Only contents refer to each other by relative paths.
        await (dirPath
            ? Promise.all([download(introFiles), download(contentFiles, dirPath)])
            : download([...introFiles, ...contentFiles]));
    }
}
