import { Service } from '@angular/core';

import { CoreDelegate } from '@classes/delegate';
import type { CorePackageStatus } from '@core/constants';
import type { CoreFilepoolComponentId } from '@providers/filepool/records';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';
import type { CoreWSExternalFile } from '@providers/ws/records';
import { makeSingleton } from '@singletons/core.singletons';

import { CoreCourseModulePrefetchHandler } from './module-prefetch-handler';
import {
    CoreCourseModuleData,
    CoreCourseModulesProgress,
    CoreCourseModulesStatus,
    CoreCourseModuleUpdates,
    CoreCourseUpdates,
} from './records';

export * from './module-prefetch-handler';

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/**
 * Knows how far modules are downloaded, and downloads them through their handlers. An operation without a site id works on the
 * account that is current when it is called.
 */
@Service()
export class CoreCourseModulePrefetchDelegate extends CoreDelegate<CoreCourseModulePrefetchHandler> {
    protected override readonly handlerNameProperty = 'modName';
    // The same as that of the module delegate, so that a site switches a type off as a whole.
    protected override readonly featurePrefix = 'CoreCourseModuleDelegate_';

    constructor() {
        super('CoreCourseModulePrefetchDelegate');
    }

    /** Nothing for a type that cannot be downloaded on the current site. */
    getPrefetchHandlerFor(module: CoreCourseModuleData): CoreCourseModulePrefetchHandler | undefined {
        return this.getHandler(module.modname, true);
    }

    // ---- How far modules are downloaded.

    /** Whether the site can tell what has changed since a download. */
    canCheckUpdates(): boolean {
        return this.sitesProvider.wsAvailableInCurrentSite('core_course_check_updates');
    }

    isModuleDownloadable(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        return notBuilt(module, courseId, siteId);
    }

    canModuleUseCheckUpdates(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<boolean> {
        return notBuilt(module, courseId, siteId);
    }

    moduleHasUpdates(
        module: CoreCourseModuleData,
        courseId: number,
        updates: CoreCourseUpdates,
        siteId?: string,
    ): Promise<boolean> {
        return notBuilt(module, courseId, updates, siteId);
    }

    /** Fails when a module that could be downloaded never was. */
    getModuleStatusAndDownloadTime(
        module: CoreCourseModuleData,
        courseId: number,
        siteId?: string,
    ): Promise<{ status: CorePackageStatus; downloadTime?: number }> {
        return notBuilt(module, courseId, siteId);
    }

    /** The status to show for a stored one. A download that was broken off when the app was closed goes on. */
    determineModuleStatus(
        module: CoreCourseModuleData,
        status: CorePackageStatus,
        canCheck?: boolean,
        siteId?: string,
    ): CorePackageStatus {
        return notBuilt(module, status, canCheck, siteId);
    }

    /**
     * @param updates What has changed on the site; false if that cannot be known. Left out, it is asked for.
     * @param refresh Whether to find the status out anew.
     */
    getModuleStatus(
        module: CoreCourseModuleData,
        courseId: number,
        updates?: CoreCourseUpdates | false | null,
        refresh?: boolean,
        sectionId?: number,
        siteId?: string,
    ): Promise<CorePackageStatus> {
        return notBuilt(module, courseId, updates, refresh, sectionId, siteId);
    }

    /** @param onlyToDisplay Whether to leave out the modules that the shown status does not count. */
    getModulesStatus(
        modules: CoreCourseModuleData[],
        courseId: number,
        sectionId?: number,
        refresh?: boolean,
        onlyToDisplay?: boolean,
        checkUpdates = true,
        siteId?: string,
    ): Promise<CoreCourseModulesStatus> {
        return notBuilt(modules, courseId, sectionId, refresh, onlyToDisplay, checkUpdates, siteId);
    }

    updateStatusCache(
        status: CorePackageStatus,
        component: string,
        componentId: CoreFilepoolComponentId,
        courseId?: number,
        sectionId?: number,
        siteId?: string,
    ): void {
        notBuilt(status, component, componentId, courseId, sectionId, siteId);
    }

    invalidateModuleStatusCache(module: CoreCourseModuleData, siteId?: string): void {
        notBuilt(module, siteId);
    }

    // ---- What has changed on the site.

    getCourseUpdates(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<CoreCourseUpdates> {
        return notBuilt(modules, courseId, siteId);
    }

    getCourseUpdatesByCourseId(courseId: number, siteId?: string): Promise<CoreCourseUpdates> {
        return notBuilt(courseId, siteId);
    }

    /** An empty record for a module that is not downloaded, or cannot be checked. */
    getModuleUpdates(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<Partial<CoreCourseModuleUpdates>> {
        return notBuilt(module, courseId, ignoreCache, siteId);
    }

    invalidateCourseUpdates(courseId: number, siteId?: string): Promise<void> {
        return notBuilt(courseId, siteId);
    }

    // ---- Sizes.

    /** What the modules of a list still need, in bytes. */
    getDownloadSize(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<CoreFileSizeSum> {
        return notBuilt(modules, courseId, siteId);
    }

    getModuleDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId?: string,
    ): Promise<CoreFileSizeSum> {
        return notBuilt(module, courseId, single, siteId);
    }

    getModuleDownloadedSize(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<number> {
        return notBuilt(module, courseId, siteId);
    }

    /** What a module takes on the device: its files and what the site answered. */
    getModuleStoredSize(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<number> {
        return notBuilt(module, courseId, siteId);
    }

    getModuleFiles(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<CoreWSExternalFile[]> {
        return notBuilt(module, courseId, siteId);
    }

    // ---- Downloads.

    downloadModule(module: CoreCourseModuleData, courseId: number, dirPath?: string, siteId?: string): Promise<void> {
        return notBuilt(module, courseId, dirPath, siteId);
    }

    prefetchModule(module: CoreCourseModuleData, courseId: number, single?: boolean, siteId?: string): Promise<void> {
        return notBuilt(module, courseId, single, siteId);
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
        return notBuilt(id, modules, courseId, onProgress, siteId);
    }

    setOnProgress(id: string, onProgress: (progress: CoreCourseModulesProgress) => void, siteId?: string): void {
        notBuilt(id, onProgress, siteId);
    }

    isBeingDownloaded(id: string, siteId?: string): boolean {
        return notBuilt(id, siteId);
    }

    /** Never fails. */
    syncModule(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<unknown> {
        return notBuilt(module, courseId, siteId);
    }

    syncModules(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<void> {
        return notBuilt(modules, courseId, siteId);
    }

    removeModuleFiles(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<void> {
        return notBuilt(module, courseId, siteId);
    }

    invalidateModules(modules: CoreCourseModuleData[], courseId: number, siteId?: string): Promise<void> {
        return notBuilt(modules, courseId, siteId);
    }
}

export class CoreCourseModulePrefetch extends makeSingleton(CoreCourseModulePrefetchDelegate) {}
