import { inject, NgModule } from '@angular/core';

import { CoreCourseContentRevisions } from '@core/activity/classes/content-revisions';
import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { AddonModImscpProvider } from './providers/imscp';
import { AddonModImscpPrefetchHandler } from './providers/imscp-download';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_IMSCP_PROVIDERS = [AddonModImscpProvider] as const;

@NgModule()
export class AddonModImscpModule {
    constructor() {
        const packages = inject(AddonModImscpProvider);
        registerActivity({
            type: 'imscp',
            name: 'AddonModImscp',
            component: () => import('./components/index/index').then((m) => m.AddonModImscpIndexComponent),
            isResource: true,
            features: [],
            isEnabled: (siteId) => packages.isPluginEnabled(siteId),
            download: AddonModImscpPrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'i' },
        });
        inject(CorePluginFileDelegate).registerHandler(new CoreCourseContentRevisions('imscp', ['content', 'backup']));
    }
}
