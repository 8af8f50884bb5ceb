import { inject } from '@angular/core';

import { sum } from '@singletons/array';
import { CoreAppProvider } from '@providers/app';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreFilepoolFilms } from '@providers/filepool/films';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSharedReadings } from '@providers/shared-readings';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import type { CoreWSExternalFile } from '@providers/ws/records';

import type { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import { CoreCourseModuleData } from '../providers/records';
import { CoreCourseModuleStatusCache } from './status-cache';

/** A file that several modules use. */
export interface CoreCourseSharedFile {
    size: number;
    moduleIds: number[];
}

/** What modules take together, by their ids: a file that several use is there once. */
export function sumStoredSizes(sizes: ReadonlyMap<number, number>, shared: readonly CoreCourseSharedFile[]): number {
    const surplus = shared.map(({ size, moduleIds }) => size * Math.max(0, moduleIds.filter((id) => sizes.get(id)).length - 1));

    return sum([...sizes.values()]) - sum(surplus);
}

/** Measures modules, before and after they are downloaded, and removes what is stored of them. */
export class CoreCourseModuleSizes {
    private readonly app = inject(CoreAppProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly films = inject(CoreFilepoolFilms);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly readings = inject(CoreSharedReadings);
    private readonly sites = inject(CoreSitesProvider);

    constructor(
        private readonly delegate: CoreCourseModulePrefetchDelegate,
        private readonly cache: CoreCourseModuleStatusCache,
    ) {}

    /** What cannot be measured is no reason not to download it, nor all the rest. */
    async getDownloadSizeOfList(modules: CoreCourseModuleData[], courseId: number, siteId: string): Promise<CoreFileSizeSum> {
        const orUnknown = (error: unknown): CoreFileSizeSum => {
            if (!this.app.isOnline()) {
                throw error;
            }

            return { size: 0, total: false };
        };
        const measure = async (): Promise<CoreFileSizeSum> => {
            const status = await this.delegate.getModulesStatusToDownload(modules, courseId, undefined, siteId);
            const missing = [...status.not_downloaded, ...status.outdated];
            const sizes = await this.readings.share(siteId, () =>
                Promise.all(missing.map((module) => this.getDownloadSize(module, courseId, false, siteId).catch(orUnknown))),
            );

            return { size: sizes.reduce((sum, { size }) => sum + size, 0), total: sizes.every(({ total }) => total) };
        };

        return measure().catch(orUnknown);
    }

    async getDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single: boolean,
        siteId: string,
    ): Promise<CoreFileSizeSum> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        if (!handler) {
            return { size: 0, total: false };
        }
        if (!(await this.delegate.isModuleDownloadable(module, courseId, siteId))) {
            return { size: 0, total: true };
        }

        const key = this.delegate.getModuleKey(handler, module, siteId);
        const cached = this.cache.get(key, 'downloadSize');
        if (cached) {
            return cached;
        }
        try {
            return this.cache.set(key, 'downloadSize', await handler.getDownloadSize(module, courseId, single, siteId));
        } catch (error) {
            const last = this.cache.get(key, 'downloadSize', true);
            if (!last) {
                throw error;
            }

            return last;
        }
    }

    async getDownloadedSize(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<number> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        if (!handler) {
            return 0;
        }
        const key = this.delegate.getModuleKey(handler, module, siteId);
        const cached = this.cache.get(key, 'downloadedSize');
        if (cached !== undefined) {
            return cached;
        }
        try {
            return this.cache.set(
                key,
                'downloadedSize',
                handler.getDownloadedSize
                    ? await handler.getDownloadedSize(module, courseId, siteId)
                    : await this.filepool.getFilesSizeByComponent(siteId, handler.component, module.id),
            );
        } catch {
            return this.cache.get(key, 'downloadedSize', true) ?? 0;
        }
    }

    /** What a module takes on the device: its files and what the site answered. */
    async getStoredSize(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<number> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        const site = await this.sites.getSite(siteId);
        const [downloaded, answers] = await Promise.all([
            this.getDownloadedSize(module, courseId, siteId),
            handler ? site.getComponentCacheSize(handler.component, module.id) : 0,
        ]);

        return (Number(downloaded) || 0) + answers;
    }

    async getSharedFiles(modules: CoreCourseModuleData[], siteId: string): Promise<CoreCourseSharedFile[]> {
        const owners = modules.flatMap((module) => {
            const handler = this.delegate.getPrefetchHandlerFor(module, siteId);

            return handler ? [this.delegate.getModuleKey(handler, module, siteId)] : [];
        });
        const files = await this.filepool.getSharedFiles(siteId, owners);

        return files.map((file) => ({
            size: file.size,
            moduleIds: file.owners.map((index) => Number(owners[index].componentId)),
        }));
    }

    /** @param withAnswers Whether to count what the site answered too, besides the files. */
    async getSizeOfList(
        modules: CoreCourseModuleData[],
        courseId: number,
        withAnswers: boolean,
        siteId: string,
    ): Promise<number> {
        const measure = (module: CoreCourseModuleData) =>
            withAnswers ? this.getStoredSize(module, courseId, siteId) : this.getDownloadedSize(module, courseId, siteId);
        const [sizes, shared] = await Promise.all([
            Promise.all(modules.map(async (module) => [module.id, await measure(module)] as const)),
            this.getSharedFiles(modules, siteId),
        ]);

        return sumStoredSizes(new Map(sizes), shared);
    }

    async getFiles(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<CoreWSExternalFile[]> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        if (handler?.getFiles) {
            return handler.getFiles(module, courseId, undefined, siteId);
        }
        await handler?.loadContents?.(module, courseId, false, siteId);

        return module.contents ?? [];
    }

    async removeFiles(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<void> {
        this.films.forget();
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        // By what was stored for the module: what the site lists of it now may be something else.
        if (handler?.removeFiles) {
            await handler.removeFiles(module, courseId, siteId);
        } else if (handler) {
            await this.filepool.removeFilesByComponent(siteId, handler.component, module.id);
        }

        if (handler) {
            this.cache.set(this.delegate.getModuleKey(handler, module, siteId), 'downloadedSize', 0);
            await this.packages.clearPackageStatus(siteId, handler.component, module.id);
        }
    }
}
