import type { CoreWSExternalFile } from '@providers/ws/records';

import { CoreCourseModuleData } from '../providers/records';
import { CoreCourseModulePrefetchHandlerBase } from './module-prefetch-handler-base';

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/** Downloads a resource: the files in its `contents`. */
export abstract class CoreCourseResourcePrefetchHandlerBase extends CoreCourseModulePrefetchHandlerBase {
    download(module: CoreCourseModuleData, courseId: number, dirPath?: string, siteId?: string): Promise<unknown> {
        return this.downloadOrPrefetch(module, courseId, false, dirPath, siteId);
    }

    prefetch(
        module: CoreCourseModuleData,
        courseId?: number,
        _single?: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<unknown> {
        return this.downloadOrPrefetch(module, courseId, true, dirPath, siteId);
    }

    /**
     * Handlers that need more than the files read it here too.
     *
     * @param prefetch Whether the files go through the queue.
     */
    downloadOrPrefetch(
        module: CoreCourseModuleData,
        courseId: number | undefined,
        prefetch?: boolean,
        dirPath?: string,
        siteId?: string,
    ): Promise<unknown> {
        return notBuilt(module, courseId, prefetch, dirPath, siteId);
    }

    override getFiles(
        module: CoreCourseModuleData,
        courseId: number,
        single?: boolean,
        siteId?: string,
    ): Promise<CoreWSExternalFile[]> {
        return notBuilt(module, courseId, single, siteId);
    }

    invalidateContent(moduleId: number, _courseId: number, siteId?: string): Promise<unknown> {
        return notBuilt(moduleId, siteId);
    }

    override loadContents(
        module: CoreCourseModuleData,
        courseId: number,
        ignoreCache?: boolean,
        siteId?: string,
    ): Promise<unknown> {
        return notBuilt(module, courseId, ignoreCache, siteId);
    }
}
