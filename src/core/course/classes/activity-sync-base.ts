import { inject } from '@angular/core';

import { CoreSyncBaseProvider, CoreSyncResult } from '@providers/sync/base-sync';

import { CoreCourseModulePrefetchDelegate, CoreCourseModulePrefetchHandler } from '../downloads/module-prefetch-delegate';
import { CoreCourseModuleData } from '../providers/records';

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
    async prefetchAfterUpdate(
        module: CoreCourseModuleData,
        courseId: number,
        regex = /^.*files$/,
        siteId = this.sitesProvider.getCurrentSiteId(),
    ): Promise<void> {
        const { updates = [] } = await this.prefetchDelegate.getModuleUpdates(module, courseId, true, siteId);
        const isOnlyData = updates.length > 0 && !updates.some(({ name }) => regex.test(name));
        // Another account's copy shows as outdated until it is current again.
        if (isOnlyData && this.sitesProvider.isCurrentSite(siteId)) {
            await this.prefetchHandler.download(module, courseId, undefined, siteId);
        }
    }
}
