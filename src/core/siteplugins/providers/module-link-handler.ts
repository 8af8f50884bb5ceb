import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { courseIdOf, modulePagePattern } from '@core/contentlinks/classes/module-pattern';
import type { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreSitePluginsLoading } from './loading';

/** Opens the links to activities that plug-ins of the site bring, also while these are still loading. */
@Service()
export class CoreSitePluginsModuleLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'CoreSitePluginsModuleLinkHandler';
    /** The app's own activities come first. */
    override priority = -1;
    override checkAllUsers = true;
    override pattern = modulePagePattern('\\w+', 'view', 'id');

    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly loading = inject(CoreSitePluginsLoading);
    private readonly modules = inject(CoreCourseModuleDelegate);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Only the plug-ins of the account on screen are known. */
    override async isEnabled(siteId: string, url: string): Promise<boolean> {
        const modname = /\/mod\/(\w+)\/view\.php/.exec(url)?.[1] ?? '';
        const component = `mod_${modname}`;
        const isOwn = this.modules.hasHandler(modname) && !this.loading.sitePluginPromiseExists(component);
        if (isOwn || !this.sites.isCurrentSite(siteId)) {
            return false;
        }
        // Another part of the plug-in may have failed.
        await this.utils.ignoreErrors(this.loading.waitFor(component));

        return this.sites.isCurrentSite(siteId) && this.modules.hasHandler(modname, true);
    }

    override getActions(
        _siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): CoreContentLinksAction[] {
        const course = courseIdOf(params, courseId);

        return [
            {
                action: (siteId, navCtrl) =>
                    this.courseNavigation.navigateToModule(parseInt(params['id'], 10), {
                        siteId,
                        courseId: course,
                        navCtrl,
                        url,
                    }),
            },
        ];
    }
}
