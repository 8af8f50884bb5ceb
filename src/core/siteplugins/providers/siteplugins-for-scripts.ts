import { inject, Service } from '@angular/core';

import type { CoreCourseModuleData } from '@core/course/providers/records';
import type { CoreSite } from '@providers/site';

import { CoreSitePluginsProvider, type CoreSitePluginsDownload } from './siteplugins';

/** What scripts of sites find in `CoreSitePluginsProvider` in another form than the app. */
@Service()
export class CoreSitePluginsProviderForScripts {
    private readonly plugins = inject(CoreSitePluginsProvider);

    prefetchFunctions(
        component: string,
        args: CoreSitePluginsDownload['args'],
        handlerSchema: CoreSitePluginsDownload['handlerSchema'],
        courseId: number,
        module?: CoreCourseModuleData,
        prefetch?: boolean,
        dirPath?: string,
        site?: CoreSite,
    ): Promise<void> {
        const siteId = site?.getId();

        return this.plugins.prefetchFunctions({ component, args, handlerSchema, courseId, module, prefetch, dirPath, siteId });
    }
}
