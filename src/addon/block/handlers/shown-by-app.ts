import type { Type } from '@angular/core';

import { CoreBlockBaseHandler } from '@core/block/classes/base-block-handler';
import type { CoreBlockHandlerData } from '@core/block/providers/records';

/** A block with a component of its own. */
class AddonBlockComponentHandler extends CoreBlockBaseHandler {
    override readonly name: string;

    private readonly folder: string;

    constructor(
        override readonly blockName: string,
        type: string,
        private readonly loadComponent: () => Promise<Type<unknown>>,
        private readonly title?: string,
    ) {
        super();
        this.name = `AddonBlock${type}`;
        this.folder = type.toLowerCase();
    }

    override async getDisplayData(): Promise<CoreBlockHandlerData> {
        return {
            title: this.title ?? `addon.block_${this.folder}.pluginname`,
            class: `addon-block-${this.folder}`,
            component: await this.loadComponent(),
        };
    }
}

export const createComponentHandlers = (): CoreBlockBaseHandler[] => [
    new AddonBlockComponentHandler('activity_modules', 'ActivityModules', () =>
        import('../activitymodules/components/activitymodules').then((m) => m.AddonBlockActivityModulesComponent),
    ),
    new AddonBlockComponentHandler('recentlyaccessedcourses', 'RecentlyAccessedCourses', () =>
        import('../recentlyaccessedcourses/components/recentlyaccessedcourses').then(
            (m) => m.AddonBlockRecentlyAccessedCoursesComponent,
        ),
    ),
    new AddonBlockComponentHandler('recentlyaccesseditems', 'RecentlyAccessedItems', () =>
        import('../recentlyaccesseditems/components/recentlyaccesseditems').then(
            (m) => m.AddonBlockRecentlyAccessedItemsComponent,
        ),
    ),
    new AddonBlockComponentHandler('site_main_menu', 'SiteMainMenu', () =>
        import('../sitemainmenu/components/sitemainmenu').then((m) => m.AddonBlockSiteMainMenuComponent),
    ),
    new AddonBlockComponentHandler(
        'starredcourses',
        'StarredCourses',
        () => import('../starredcourses/components/starredcourses').then((m) => m.AddonBlockStarredCoursesComponent),
        'addon.starredcourses.pluginname',
    ),
];
