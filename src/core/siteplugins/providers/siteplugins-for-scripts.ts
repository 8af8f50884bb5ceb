import { inject, Service } from '@angular/core';

import type { CoreCourseModuleData } from '@core/course/providers/records';
import type { CoreSite } from '@providers/site';

import { CoreSitePluginsLoading } from './loading';
import { CoreSitePluginsProvider, type CoreSitePluginsDownload } from './siteplugins';

/** What scripts of sites find in `CoreSitePluginsProvider` in another form than the app. */
@Service()
export class CoreSitePluginsProviderForScripts {
    private readonly loading = inject(CoreSitePluginsLoading);
    private readonly plugins = inject(CoreSitePluginsProvider);

    get hasSitePluginsLoaded(): boolean {
        return this.loading.hasSitePluginsLoaded;
    }

    get sitePluginsFinishedLoading(): boolean {
        return this.loading.sitePluginsFinishedLoading;
    }

    // A plug-in may need what another one sets up.

    waitFetchPlugins(): Promise<void> {
        return this.loading.waitFetchPlugins();
    }

    sitePluginPromiseExists(component: string): boolean {
        return this.loading.sitePluginPromiseExists(component);
    }

    sitePluginLoaded(component: string): Promise<void> {
        return this.loading.sitePluginLoaded(component);
    }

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
