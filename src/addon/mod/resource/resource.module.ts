import { inject, NgModule } from '@angular/core';

import { CoreCourseContentRevisions } from '@core/activity/classes/content-revisions';
import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { AddonModResourcePrefetchHandler } from './providers/resource-download';
import { AddonModResourceProvider } from './providers/resource';
import { AddonModResourceHelperProvider } from './providers/resource-helper';
import { AddonModResourceRow } from './providers/resource-row';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_RESOURCE_PROVIDERS = [AddonModResourceProvider, AddonModResourceHelperProvider] as const;

@NgModule()
export class AddonModResourceModule {
    constructor() {
        const resources = inject(AddonModResourceProvider);
        const rows = inject(AddonModResourceRow);
        registerActivity({
            type: 'resource',
            name: 'AddonModResource',
            component: () => import('./components/index/index').then((m) => m.AddonModResourceIndexComponent),
            isResource: true,
            features: [],
            fillRow: (row, module, courseId) => rows.fill(row, module, courseId),
            isEnabled: (siteId) => resources.isPluginEnabled(siteId),
            download: AddonModResourcePrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'r' },
        });
        inject(CorePluginFileDelegate).registerHandler(new CoreCourseContentRevisions('resource'));
    }
}
