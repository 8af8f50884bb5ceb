import { CoreCourseModuleData } from '../providers/records';
import { CoreCourseModulePrefetchHandlerBase } from './module-prefetch-handler-base';

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/**
 * Reads and downloads what an activity needs without a network. What it gives is kept with the download, for comparing later.
 *
 * @param siteId The account to download for; hand it on to everything.
 */
export type CoreCourseDownloadFunction<Args extends unknown[] = []> = (
    module: CoreCourseModuleData,
    courseId: number,
    single: boolean,
    siteId: string,
    ...args: Args
) => Promise<string | void>;

/** Downloads an activity: what its web services answer, and files. A handler calls `prefetchPackage` in its `prefetch`. */
export abstract class CoreCourseActivityPrefetchHandlerBase extends CoreCourseModulePrefetchHandlerBase {
    /** Runs a download, keeps the module's status, and lets those join who ask for the same meanwhile. */
    prefetchPackage<Args extends unknown[]>(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        single: boolean | undefined,
        downloadFunction: CoreCourseDownloadFunction<Args>,
        siteId?: string,
        ...args: Args
    ): Promise<unknown> {
        return notBuilt(module, courseId, single, downloadFunction, siteId, args);
    }

    download(module: CoreCourseModuleData, courseId: number, dirPath?: string, siteId?: string): Promise<unknown> {
        return this.prefetch(module, courseId, true, dirPath, siteId);
    }
}
