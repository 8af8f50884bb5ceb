import { inject, Service } from '@angular/core';

import { CoreDelegate } from '@providers/delegate';
import type { CorePackageStatus } from '@singletons/constants';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import { CoreUtilsProvider } from '@providers/utils/utils';
import type { CoreWSExternalFile } from '@providers/ws/records';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCourseModulePrefetchHandler } from './module-prefetch-handler';
import { CoreCourseModuleListDownloads } from './list-downloads';
import { CoreCourseModuleSizes, CoreCourseSharedFile } from './sizes';
import { CoreCourseModuleKey, CoreCourseModuleStatusCache } from './status-cache';
import { CoreCourseModuleStatuses } from './statuses';
import { CoreCourseModuleUpdatesCheck } from './updates';
import {
    CoreCourseModuleData,
    CoreCourseModulesProgress,
    CoreCourseModulesStatus,
    CoreCourseModuleUpdates,
    CoreCourseUpdates,
} from '../providers/records';

export * from './module-prefetch-handler';

/**
 * Knows how far modules are downloaded, and downloads them through their handlers. An operation without a site id works on the
 * account that is current when it is called.
 */
@Service()
export class CoreCourseModulePrefetchDelegate extends CoreDelegate<CoreCourseModulePrefetchHandler> {
    protected override readonly handlerNameProperty = 'modName';
    // The same as that of the module delegate, so that a site switches a type off as a whole.
    protected override readonly featurePrefix = 'CoreCourseModuleDelegate_';

    /** What each account allows that was current, for downloads that outlast a change of account. */
    private readonly handlersOfSites = new Map<string, Record<string, CoreCourseModulePrefetchHandler>>();
    private readonly utils = inject(CoreUtilsProvider);

    private readonly cache = new CoreCourseModuleStatusCache();
    private readonly updates = new CoreCourseModuleUpdatesCheck(this);
    private readonly statuses = new CoreCourseModuleStatuses(this, this.cache, this.updates);
    private readonly sizes = new CoreCourseModuleSizes(this, this.cache);
    private readonly lists = new CoreCourseModuleListDownloads(this);

    constructor() {
        super('CoreCourseModulePrefetchDelegate');
    }

    /** Nothing for a type that cannot be downloaded on this site. */
    getPrefetchHandlerFor(module: CoreCourseModuleData, siteId?: string): CoreCourseModulePrefetchHandler | undefined {
        if (!siteId || this.sitesProvider.isCurrentSite(siteId)) {
            return this.getHandler(module.modname, true);
        }
        const handlers = this.handlersOfSites.get(siteId);

        return handlers && Object.hasOwn(handlers, module.modname) ? handlers[module.modname] : undefined;
    }

    /** Under this key a module is stored. */
    getModuleKey(handler: CoreCourseModulePrefetchHandler, { id }: CoreCourseModuleData, siteId: string): CoreCourseModuleKey {
        return { siteId, component: handler.component, componentId: id };
    }

    // ---- How far modules are downloaded.

    /** Whether the current site can tell what has changed since a download. */
    canCheckUpdates(): boolean {
        return this.sitesProvider.wsAvailableInCurrentSite('core_course_check_updates');
    }

    /** @param mustKnow Whether to fail if the site could not be asked. */
    isModuleDownloadable(module: CoreCourseModuleData, courseId: number, siteId?: string, mustKnow?: boolean): Promise<boolean> {
        return this.statuses.isDownloadable(module, courseId, this.account(siteId), mustKnow);
    }

    async canModuleUseCheckUpdates(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        const account = this.account(siteId);
        const handler = this.getPrefetchHandlerFor(module, account);

        return !!handler && ((await handler.canUseCheckUpdates?.(module, courseId, account)) ?? true);
    }

    async moduleHasUpdates(
        module: CoreCourseModuleData,
        courseId: number,
        updates: CoreCourseUpdates,
        siteId?: string,
    ): Promise<boolean> {
        return this.statuses.hasUpdates(module, courseId, updates, this.account(siteId));
    }

    /** Fails when a module that could be downloaded never was. */
    getModuleStatusAndDownloadTime(
        module: CoreCourseModuleData,
        courseId: number,
        siteId?: string,
    ): Promise<{ status: CorePackageStatus; downloadTime?: number }> {
        return this.statuses.getStatusAndDownloadTime(module, courseId, this.account(siteId));
    }

    /** The status to show for a stored one. A download that was broken off when the app was closed goes on. */
    determineModuleStatus(
        module: CoreCourseModuleData,
        status: CorePackageStatus,
        canCheck = this.canCheckUpdates(),
        siteId?: string,
    ): CorePackageStatus {
        return this.statuses.adjust(module, status, canCheck, this.account(siteId));
    }

    /**
     * @param updates What has changed on the site; false if that cannot be known. Left out, it is asked for.
     * @param refresh Whether to find the status out anew.
     */
    getModuleStatus(
        module: CoreCourseModuleData,
        courseId: number,
        updates?: CoreCourseUpdates | false | null,
        refresh = false,
        sectionId?: number,
        siteId?: string,
    ): Promise<CorePackageStatus> {
        return this.statuses.getStatus(module, courseId, updates, refresh, sectionId, this.account(siteId));
    }

    /** @param onlyToDisplay Whether to leave out the modules that the shown status does not count. */
    getModulesStatus(
        modules: CoreCourseModuleData[],
        courseId: number,
        sectionId?: number,
        refresh = false,
        onlyToDisplay = false,
        checkUpdates = true,
        siteId?: string,
    ): Promise<CoreCourseModulesStatus> {
        const options = { refresh, onlyToDisplay, checkUpdates };

        return this.statuses.getOfList(modules, courseId, sectionId, options, this.account(siteId));
    }

    /** What a download has to fetch of a list. Fails when the site cannot be asked what has changed. */
    getModulesStatusToDownload(
        modules: CoreCourseModuleData[],
        courseId: number,
        sectionId?: number,
        siteId?: string,
    ): Promise<CoreCourseModulesStatus> {
        return this.statuses.getOfListToDownload(modules, courseId, sectionId, this.account(siteId));
    }

    updateStatusCache(
        status: CorePackageStatus,
        component: string,
        componentId: CoreFilepoolComponentId,
        courseId?: number,
        sectionId?: number,
        siteId?: string,
    ): void {
        this.cache.setStatus({ siteId: this.account(siteId), component, componentId }, status, courseId, sectionId);
    }

    invalidateModuleStatusCache(module: CoreCourseModuleData, siteId?: string): void {
        const account = this.account(siteId);
        const handler = this.getPrefetchHandlerFor(module, account);
        if (handler) {
            this.cache.invalidate(this.getModuleKey(handler, module, account));
        }
    }

    // ---- What has changed on the site.

    getCourseUpdates(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<CoreCourseUpdates> {
        return this.updates.getOfModules(modules, courseId, this.account(siteId));
    }

    getCourseUpdatesByCourseId(courseId: number, siteId?: string): Promise<CoreCourseUpdates> {
        return this.updates.getOfCourse(courseId, this.account(siteId));
    }

    /** An empty record for a module that is not downloaded, or cannot be checked. */
    getModuleUpdates(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache = false,
        siteId?: string,
    ): Promise<Partial<CoreCourseModuleUpdates>> {
        return this.updates.getOfModule(module, courseId, ignoreCache, this.account(siteId));
    }

    invalidateCourseUpdates(courseId: number, siteId?: string): Promise<void> {
        return this.updates.invalidate(courseId, this.account(siteId));
    }

    // ---- Sizes.

    /** What the modules of a list still need, in bytes. */
    getDownloadSize(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<CoreFileSizeSum> {
        return this.sizes.getDownloadSizeOfList(modules, courseId, this.account(siteId));
    }

    getModuleDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single = false,
        siteId?: string,
    ): Promise<CoreFileSizeSum> {
        return this.sizes.getDownloadSize(module, courseId, single, this.account(siteId));
    }

    getModuleDownloadedSize(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<number> {
        return this.sizes.getDownloadedSize(module, courseId, this.account(siteId));
    }

    /** What a module takes on the device: its files and what the site answered. */
    getModuleStoredSize(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<number> {
        return this.sizes.getStoredSize(module, courseId, this.account(siteId));
    }

    /** What the files of modules take together. */
    getModulesDownloadedSize(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<number> {
        return this.sizes.getSizeOfList(modules, courseId, false, this.account(siteId));
    }

    /** What modules take together: their files and what the site answered. */
    getModulesStoredSize(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<number> {
        return this.sizes.getSizeOfList(modules, courseId, true, this.account(siteId));
    }

    /** The files that more than one of these modules use. */
    getSharedFiles(modules: CoreCourseModuleData[], siteId?: string): Promise<CoreCourseSharedFile[]> {
        return this.sizes.getSharedFiles(modules, this.account(siteId));
    }

    getModuleFiles(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<CoreWSExternalFile[]> {
        return this.sizes.getFiles(module, courseId, this.account(siteId));
    }

    // ---- Downloads.

    /** @param isUnasked Whether somebody has only opened it: see `download` of the handlers. */
    async downloadModule(
        module: CoreCourseModuleData,
        courseId: number,
        dirPath?: string,
        siteId?: string,
        isUnasked?: boolean,
    ): Promise<void> {
        const account = this.account(siteId);
        const handler = this.getPrefetchHandlerFor(module, account);
        if (handler) {
            await this.syncModule(module, courseId, account);
            await handler.download(module, courseId, dirPath, account, isUnasked);
        }
    }

    async prefetchModule(module: CoreCourseModuleData, courseId: number, single?: boolean, siteId?: string): Promise<void> {
        const account = this.account(siteId);
        const handler = this.getPrefetchHandlerFor(module, account);
        if (handler) {
            await this.syncModule(module, courseId, account);
            await handler.prefetch(module, courseId, single, undefined, account);
        }
    }

    /**
     * Downloads a list. Whoever asks for the same one meanwhile joins.
     *
     * @param id Tells lists apart.
     */
    prefetchModules(
        id: string,
        modules: CoreCourseModuleData[],
        courseId: number,
        onProgress?: (progress: CoreCourseModulesProgress) => void,
        siteId?: string,
    ): Promise<void> {
        return this.lists.start(id, modules, courseId, onProgress, this.account(siteId));
    }

    /** Reads what is there to see of those modules of a list that cannot be downloaded. Never fails. */
    prefetchOverviews(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<void> {
        return this.lists.readOverviews(modules, courseId, this.account(siteId));
    }

    setOnProgress(
        id: string,
        onProgress: (progress: CoreCourseModulesProgress) => void,
        siteId?: string,
        courseId?: number,
    ): void {
        this.lists.follow(id, onProgress, this.account(siteId), courseId);
    }

    isBeingDownloaded(id: string, siteId?: string, courseId?: number): boolean {
        return this.lists.isRunning(id, this.account(siteId), courseId);
    }

    /** Never fails. */
    async syncModule(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<unknown> {
        const account = this.account(siteId);
        const handler = this.getPrefetchHandlerFor(module, account);
        try {
            const result = await handler?.sync?.(module, courseId, account);
            if (handler?.sync) {
                // Nobody knows whether anything was sent.
                this.cache.invalidate(this.getModuleKey(handler, module, account));
            }

            return result;
        } catch {
            return undefined;
        }
    }

    async syncModules(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<void> {
        const account = this.account(siteId);
        await Promise.all(modules.map((module) => this.syncModule(module, courseId, account)));
        await this.utils.ignoreErrors(this.invalidateCourseUpdates(courseId, account));
    }

    removeModuleFiles(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        return this.sizes.removeFiles(module, courseId, this.account(siteId));
    }

    async invalidateModules(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<void> {
        const account = this.account(siteId);
        await Promise.allSettled(
            modules.map(async (module) => {
                this.invalidateModuleStatusCache(module, account);
                await this.getPrefetchHandlerFor(module, account)?.invalidateModule?.(module, courseId, account);
            }),
        );
        await this.invalidateCourseUpdates(courseId, account);
    }

    protected override updateData(): void {
        this.handlersOfSites.set(this.sitesProvider.getCurrentSiteId(), { ...this.enabledHandlers });
    }

    private account(siteId?: string): string {
        return siteId || this.sitesProvider.getCurrentSiteId();
    }
}

export class CoreCourseModulePrefetch extends makeSingleton(CoreCourseModulePrefetchDelegate) {}
