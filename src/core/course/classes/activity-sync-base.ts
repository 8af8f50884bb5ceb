import { inject } from '@angular/core';

import { CoreSyncBaseProvider, CoreSyncResult } from '@classes/base-sync';

import { CoreCourseModulePrefetchDelegate, CoreCourseModulePrefetchHandler } from '../providers/module-prefetch-delegate';
import { CoreCourseModuleData } from '../providers/records';

function notBuilt(..._args: unknown[]): never {
    throw new Error('Not built yet.');
}

/** Base of the services that send what was done offline in an activity. */
export abstract class CoreCourseActivitySyncBaseProvider<Result = CoreSyncResult> extends CoreSyncBaseProvider<Result> {
    protected readonly prefetchDelegate = inject(CoreCourseModulePrefetchDelegate);
    /** A getter that reads the handler's facade, since the handler needs this service too. */
    protected abstract readonly prefetchHandler: CoreCourseModulePrefetchHandler;

    /**
     * Downloads a module again after the user's own work changed it on the site, unless files changed too: then it shows as
     * outdated.
     *
     * @param regex Kinds of changes after which nothing is downloaded.
     */
    prefetchAfterUpdate(module: CoreCourseModuleData, courseId: number, regex = /^.*files$/, siteId?: string): Promise<void> {
        return notBuilt(module, courseId, regex, siteId);
    }
}
