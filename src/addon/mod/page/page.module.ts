import { inject, NgModule } from '@angular/core';

import { CoreCourseContentRevisions } from '@core/activity/classes/content-revisions';
import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { AddonModPageHelperProvider } from './providers/page-helper';
import { AddonModPageProvider } from './providers/page';
import { AddonModPagePrefetchHandler } from './providers/page-download';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_PAGE_PROVIDERS = [AddonModPageProvider, AddonModPageHelperProvider] as const;

@NgModule()
export class AddonModPageModule {
    constructor() {
        const pages = inject(AddonModPageProvider);
        registerActivity({
            type: 'page',
            name: 'AddonModPage',
            component: () => import('./components/index/index').then((m) => m.AddonModPageIndexComponent),
            isResource: true,
            features: [],
            isEnabled: (siteId) => pages.isPluginEnabled(siteId),
            download: AddonModPagePrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'p' },
        });
        inject(CorePluginFileDelegate).registerHandler(new CoreCourseContentRevisions('page'));
    }
}
