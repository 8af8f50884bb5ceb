import { inject, Injector, Service } from '@angular/core';

import { CoreBlockBaseHandler } from '@core/block/classes/base-block-handler';
import { CoreBlockHandlerData, CoreCourseBlock } from '@core/block/providers/records';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSitesProvider } from '@providers/sites';

/** Shows the user's courses on the dashboard. */
@Service()
export class AddonBlockMyOverviewHandler extends CoreBlockBaseHandler {
    override name = 'AddonBlockMyOverview';
    override blockName = 'myoverview';

    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly sites = inject(CoreSitesProvider);

    override isEnabled(): boolean {
        return (
            !!this.sites.getCurrentSite()?.isVersionGreaterEqualThan('3.6') || !this.coursesProvider.isMyCoursesDisabledInSite()
        );
    }

    override async getDisplayData(
        _injector: Injector,
        _block: CoreCourseBlock,
        _contextLevel: string,
        _instanceId: number,
    ): Promise<CoreBlockHandlerData> {
        const { AddonBlockMyOverviewComponent } = await import('../components/myoverview/myoverview');

        return {
            title: 'addon.block_myoverview.pluginname',
            class: 'addon-block-myoverview',
            component: AddonBlockMyOverviewComponent,
        };
    }
}
