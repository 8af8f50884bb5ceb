import type { CoreDelegateHandler } from '@providers/delegate';
import type { CorePackageStatus } from '@singletons/constants';
import type { CoreWSExternalFile } from '@providers/ws/records';
import type { CoreFileSizeSum } from '@providers/utils/dom-types';

import type { CoreCourseModuleData, CoreCourseModuleUpdates } from '../providers/records';

/**
 * Downloads one type of module for use without a network. Resources extend `CoreCourseResourcePrefetchHandlerBase`, activities
 * `CoreCourseActivityPrefetchHandlerBase`.
 *
 * A site id says for which account; without one the account is meant that is current when the operation is called.
 */
export interface CoreCourseModulePrefetchHandler extends CoreDelegateHandler {
    /** The type that the handler serves: the `modname` of its modules. */
    modName: string;
    /** Under this component the files and answers of the modules are stored, each with the id of its course module. */
    component: string;
    /** Kinds of changes on the site that make a download outdated. */
    updatesNames?: RegExp;
    /** Whether the status of a section, as it is shown, leaves these modules out. They are downloaded with it all the same. */
    skipListStatus?: boolean;
    /** Key of what people can do where a download of their course had to leave modules out. It is given the names of these. */
    leftOutText?: string;
    /**
     * Downloads everything, the files through the queue.
     *
     * @param single Whether this module is downloaded by itself, rather than with its section or course.
     * @param dirPath A folder for files that must keep their relative paths.
     */
    prefetch(
        module: CoreCourseModuleData,
        courseId?: number,
        single?: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<unknown>;
    /**
     * The same, the files at once.
     *
     * @param isUnasked Whether somebody has only opened the module, so that films, and what costs much, may be left for later.
     */
    download(
        module: CoreCourseModuleData,
        courseId: number,
        dirPath?: string,
        siteId?: string,
        isUnasked?: boolean,
    ): Promise<unknown>;
    /** Reads what the first screen shows of a module that cannot be downloaded: with its course it opens without a network too. */
    prefetchOverview?(module: CoreCourseModuleData, courseId: number, siteId: string): Promise<unknown>;
    /** The files that a download stores; without this the module's `contents`. */
    getFiles?(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId?: string,
    ): CoreWSExternalFile[] | Promise<CoreWSExternalFile[]>;
    /** What is still to be downloaded, in bytes; -1 if that is not known. */
    getDownloadSize(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId?: string,
    ): CoreFileSizeSum | Promise<CoreFileSizeSum>;
    /** What its files take on the device, in bytes. */
    getDownloadedSize?(module: CoreCourseModuleData, courseId: number, siteId?: string): number | Promise<number>;
    /** Whether the module can be downloaded now. */
    isDownloadable?(module: CoreCourseModuleData, courseId: number, siteId?: string): boolean | Promise<boolean>;
    /** Makes old what the status depends on. */
    invalidateModule?(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<unknown>;
    /** Makes old everything that a download stores. */
    invalidateContent?(moduleId: number, courseId: number, siteId?: string): Promise<unknown>;
    /** Fills in the module's `contents`. */
    loadContents?(module: CoreCourseModuleData, courseId: number, ignoreCache?: boolean, siteId?: string): Promise<unknown>;
    /** Decides in place of `updatesNames` whether the download is outdated. */
    hasUpdates?(
        module: CoreCourseModuleData,
        courseId: number,
        moduleUpdates: CoreCourseModuleUpdates | false | undefined,
        siteId?: string,
    ): boolean | Promise<boolean>;
    /** Adjusts a status before it is shown. */
    determineStatus?(module: CoreCourseModuleData, status: CorePackageStatus, canCheck: boolean): CorePackageStatus;
    /** Whether what the site says of changes can be relied on for this module. */
    canUseCheckUpdates?(module: CoreCourseModuleData, courseId: number, siteId?: string): boolean | Promise<boolean>;
    /** Deletes the files of the download. */
    removeFiles?(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<unknown>;
    /** Sends what waits of the module, before it is downloaded. */
    sync?(module: CoreCourseModuleData, courseId: number, siteId?: string): Promise<unknown>;
}
