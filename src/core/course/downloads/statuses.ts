import { inject } from '@angular/core';

import { CoreConstants, CorePackageStatus } from '@singletons/constants';
import { CoreEventsProvider } from '@providers/events';
import { CoreFileHelperProvider } from '@providers/file-helper';
import { CoreFilepoolLists } from '@providers/filepool/lists';
import { CoreFilepoolDeletions } from '@providers/filepool/deletions';
import { CoreFilepoolPackages } from '@providers/filepool/packages';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import type { CoreCourseModulePrefetchDelegate } from './module-prefetch-delegate';
import type { CoreCourseModulePrefetchHandler } from './module-prefetch-handler';
import { CoreCourseModuleData, CoreCourseModulesStatus, CoreCourseUpdates } from '../providers/records';
import { isRequestLost } from './lost-requests';
import { CoreCourseModuleKey, CoreCourseModuleStatusCache } from './status-cache';
import { CoreCourseModuleUpdatesCheck } from './updates';

/** Finds out how far modules are downloaded, and whether what is there is still current. */
export class CoreCourseModuleStatuses {
    private readonly events = inject(CoreEventsProvider);
    private readonly fileHelper = inject(CoreFileHelperProvider);
    private readonly fileLists = inject(CoreFilepoolLists);
    private readonly deletions = inject(CoreFilepoolDeletions);
    private readonly packages = inject(CoreFilepoolPackages);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** Downloads that were broken off, and go on. */
    private readonly resumed = new Set<string>();

    constructor(
        private readonly delegate: CoreCourseModulePrefetchDelegate,
        private readonly cache: CoreCourseModuleStatusCache,
        private readonly updates: CoreCourseModuleUpdatesCheck,
    ) {}

    /** @param mustKnow Whether to fail if the site could not be asked. Otherwise the module counts as not downloadable for now. */
    async isDownloadable(module: CoreCourseModuleData, courseId: number, siteId: string, mustKnow = false): Promise<boolean> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        if (module.uservisible === false || !handler) {
            return false;
        }
        if (!handler.isDownloadable) {
            return true;
        }

        const key = this.delegate.getModuleKey(handler, module, siteId);
        try {
            return (
                this.cache.get(key, 'downloadable') ??
                this.cache.set(key, 'downloadable', await handler.isDownloadable(module, courseId, siteId))
            );
        } catch (error) {
            if (mustKnow && isRequestLost(error)) {
                throw error;
            }

            return false;
        }
    }

    async hasUpdates(
        module: CoreCourseModuleData,
        courseId: number,
        updates: CoreCourseUpdates,
        siteId: string,
    ): Promise<boolean> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        const moduleUpdates = updates[module.id];
        if (handler?.hasUpdates) {
            return handler.hasUpdates(module, courseId, moduleUpdates, siteId);
        }
        const changes = (moduleUpdates && moduleUpdates.updates) || [];

        return changes.some(({ name }) => !handler?.updatesNames || handler.updatesNames.test(name));
    }

    async getStatusAndDownloadTime(
        module: CoreCourseModuleData,
        courseId: number,
        siteId: string,
    ): Promise<{ status: CorePackageStatus; downloadTime?: number }> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        if (!handler) {
            return { status: CoreConstants.NOT_DOWNLOADABLE };
        }
        const cached = this.cache.get(this.delegate.getModuleKey(handler, module, siteId), 'status');
        if (cached && !this.fileHelper.isStateDownloaded(cached)) {
            return { status: cached };
        }
        if (!(await this.isDownloadable(module, courseId, siteId))) {
            return { status: CoreConstants.NOT_DOWNLOADABLE };
        }
        const { status, downloadTime } = await this.packages.getPackageData(siteId, handler.component, module.id);

        return { status, downloadTime: downloadTime || 0 };
    }

    adjust(module: CoreCourseModuleData, status: CorePackageStatus, canCheck: boolean, siteId: string): CorePackageStatus {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        if (handler && status === CoreConstants.DOWNLOADING) {
            this.resume(handler, module, siteId);

            return status;
        }

        return handler?.determineStatus?.(module, status, canCheck) ?? status;
    }

    async getStatus(
        module: CoreCourseModuleData,
        courseId: number,
        updates: CoreCourseUpdates | false | null | undefined,
        refresh: boolean,
        sectionId: number | undefined,
        siteId: string,
    ): Promise<CorePackageStatus> {
        const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
        if (!handler) {
            return CoreConstants.NOT_DOWNLOADABLE;
        }
        const key = this.delegate.getModuleKey(handler, module, siteId);
        const canCheck = await this.updates.isAvailable(siteId);

        let status = refresh ? undefined : this.cache.get(key, 'status');
        if (status) {
            this.cache.setPlace(key, courseId, sectionId);
        } else {
            const found = await this.findOut(handler, module, courseId, updates, canCheck, key);
            status = found.status;
            if (found.isCertain) {
                this.cache.setStatus(key, status, courseId, sectionId);
            } else {
                this.cache.setPlace(key, courseId, sectionId);
            }
        }

        return this.adjust(module, status, canCheck, siteId);
    }

    async getOfList(
        modules: CoreCourseModuleData[],
        courseId: number,
        sectionId: number | undefined,
        { checkUpdates, ...options }: { refresh: boolean; onlyToDisplay: boolean; checkUpdates: boolean },
        siteId: string,
    ): Promise<CoreCourseModulesStatus> {
        const updates = checkUpdates
            ? await this.utils.ignoreErrors(this.updates.getOfCourse(courseId, siteId), false as const)
            : false;

        return this.findStatuses(modules, courseId, sectionId, updates, options, siteId);
    }

    /**
     * The same for a download. People rely on it afterwards, so it fails if the site does not say what has changed, and takes nothing
     * for known that a screen found out while the site was slow.
     */
    async getOfListToDownload(
        modules: CoreCourseModuleData[],
        courseId: number,
        sectionId: number | undefined,
        siteId: string,
    ): Promise<CoreCourseModulesStatus> {
        const canCheck = await this.updates.isAvailable(siteId);
        const updates =
            canCheck &&
            (await this.updates.getOfCourse(courseId, siteId, true).catch((error) => {
                if (this.utils.isWebServiceError(error)) {
                    // Asking again is of no use. So all of it comes anew.
                    return null;
                }
                throw error;
            }));

        const options = { refresh: true, onlyToDisplay: false, isDownload: true };

        return this.findStatuses(modules, courseId, sectionId, updates, options, siteId);
    }

    private async findStatuses(
        modules: CoreCourseModuleData[],
        courseId: number,
        sectionId: number | undefined,
        updates: CoreCourseUpdates | false | null,
        { refresh, onlyToDisplay, isDownload }: { refresh: boolean; onlyToDisplay: boolean; isDownload?: boolean },
        siteId: string,
    ): Promise<CoreCourseModulesStatus> {
        const result: CoreCourseModulesStatus = {
            total: 0,
            status: CoreConstants.NOT_DOWNLOADABLE,
            not_downloaded: [],
            downloaded: [],
            downloading: [],
            outdated: [],
        };
        const statuses = await Promise.all(
            modules.map(async (module) => {
                const handler = this.delegate.getPrefetchHandlerFor(module, siteId);
                if (!handler || (onlyToDisplay && handler.skipListStatus)) {
                    return CoreConstants.NOT_DOWNLOADABLE;
                }
                const isLeftOpen =
                    isDownload && !(await this.utils.promiseWorks(this.isDownloadable(module, courseId, siteId, true)));
                if (isLeftOpen) {
                    // The site could not be asked whether it can be downloaded: its download asks again.
                    return CoreConstants.NOT_DOWNLOADED;
                }
                try {
                    return await this.getStatus(module, courseId, updates, refresh, sectionId, siteId);
                } catch (error) {
                    const last = this.cache.get(this.delegate.getModuleKey(handler, module, siteId), 'status', true);
                    if (!last) {
                        throw error;
                    }

                    return last;
                }
            }),
        );

        // In the order of the list, whichever was known first.
        statuses.forEach((status, index) => {
            if (status !== CoreConstants.NOT_DOWNLOADABLE) {
                result[status].push(modules[index]);
                result.total++;
                result.status = this.packages.determinePackagesStatus(result.status, status);
            }
        });

        return result;
    }

    /** `isCertain` is false when the site could not be asked. */
    private async findOut(
        handler: CoreCourseModulePrefetchHandler,
        module: CoreCourseModuleData,
        courseId: number,
        updates: CoreCourseUpdates | false | null | undefined,
        canCheck: boolean,
        key: CoreCourseModuleKey,
    ): Promise<{ status: CorePackageStatus; isCertain: boolean }> {
        const { siteId } = key;
        if (!(await this.isDownloadable(module, courseId, siteId))) {
            return { status: CoreConstants.NOT_DOWNLOADABLE, isCertain: this.cache.get(key, 'downloadable') === false };
        }
        const stored = await this.packages.getPackageStatus(siteId, handler.component, module.id);
        const status = handler.determineStatus?.(module, stored, canCheck) ?? stored;
        if (status !== CoreConstants.DOWNLOADED || updates === false) {
            return { status, isCertain: true };
        }

        if (updates === undefined) {
            try {
                const { downloadTime } = await this.packages.getPackageData(siteId, handler.component, module.id);
                const asking = this.updates.getOfCourse(courseId, siteId);
                // It asks about modules too that were never opened, of which nothing is stored.
                if (await (await this.sites.getSite(siteId)).outlasts(asking)) {
                    void this.utils.ignoreErrors(this.announceChange(module, courseId, asking, { ...key, downloadTime }));

                    return { status: stored, isCertain: false };
                }
                updates = await asking;
            } catch {
                return { status: stored, isCertain: false };
            }
        }
        if (!updates || updates[module.id] === false) {
            return { status: CoreConstants.OUTDATED, isCertain: true };
        }

        try {
            if (!(await this.hasUpdates(module, courseId, updates, siteId))) {
                return { status, isCertain: true };
            }
        } catch {
            const last = this.cache.get(key, 'status', true) ?? stored;

            return { status: this.adjust(module, last, canCheck, siteId), isCertain: true };
        }
        await this.utils.ignoreErrors(
            this.packages.storePackageStatus(siteId, CoreConstants.OUTDATED, handler.component, module.id),
        );

        return { status: CoreConstants.OUTDATED, isCertain: true };
    }

    /** Tells screens that show a stored copy when a slow site says after all that it is old. */
    private async announceChange(
        module: CoreCourseModuleData,
        courseId: number,
        asking: Promise<CoreCourseUpdates>,
        { component, componentId, downloadTime, siteId }: CoreCourseModuleKey & { downloadTime?: number | null },
    ): Promise<void> {
        const updates = await asking;
        const copy = await this.packages.getPackageData(siteId, component, componentId);
        // A newer copy may have come meanwhile, of which the answer knows nothing.
        const isAboutCopy = !!updates[module.id] && copy.downloadTime === downloadTime;
        if (
            isAboutCopy &&
            (await this.getStatus(module, courseId, updates, true, undefined, siteId)) === CoreConstants.OUTDATED
        ) {
            this.events.trigger(CoreEventsProvider.LATE_ANSWER, { component, componentId }, siteId);
        }
    }

    /** Goes on with a download that was broken off when the app was closed. */
    private resume(handler: CoreCourseModulePrefetchHandler, module: CoreCourseModuleData, siteId: string): void {
        const { component } = handler;
        const id = `${siteId}/${component}#${module.id}`;
        if (this.resumed.has(id) || this.fileLists.getPackageDownloadPromise(siteId, component, module.id)) {
            return;
        }

        this.resumed.add(id);
        const courseId = module.course ?? this.cache.get(this.delegate.getModuleKey(handler, module, siteId), 'courseId', true);
        // Activities download without the pool's knowledge: then this joins.
        void this.deletions
            .resume(async () => handler.prefetch(module, courseId, undefined, undefined, siteId))
            .catch(async () => {
                if ((await this.packages.getPackageStatus(siteId, component, module.id)) === CoreConstants.DOWNLOADING) {
                    // Nothing is on its way any more, so that may not be shown.
                    await this.packages.setPackagePreviousStatus(siteId, component, module.id);
                }
            })
            .catch(() => undefined)
            .finally(() => this.resumed.delete(id));
    }
}
