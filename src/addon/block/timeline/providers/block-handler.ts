import { inject, Service } from '@angular/core';

import { CoreBlockBaseHandler } from '@core/block/classes/base-block-handler';
import type { CoreBlockHandlerData } from '@core/block/providers/records';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreSitesProvider } from '@providers/sites';

import { AddonBlockTimelineProvider } from './timeline';

/** Shows what is due next on the dashboard. */
@Service()
export class AddonBlockTimelineHandler extends CoreBlockBaseHandler {
    override name = 'AddonBlockTimeline';
    override blockName = 'timeline';

    private readonly coursesProvider = inject(CoreCoursesProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly timeline = inject(AddonBlockTimelineProvider);

    override async isEnabled(): Promise<boolean> {
        return (
            (await this.timeline.isAvailable()) &&
            (!!this.sites.getCurrentSite()?.isVersionGreaterEqualThan('3.6') || !this.coursesProvider.isMyCoursesDisabledInSite())
        );
    }

    override async getDisplayData(): Promise<CoreBlockHandlerData> {
        const { AddonBlockTimelineComponent } = await import('../components/timeline/timeline');

        return {
            title: 'addon.block_timeline.pluginname',
            class: 'addon-block-timeline',
            component: AddonBlockTimelineComponent,
        };
    }
}
