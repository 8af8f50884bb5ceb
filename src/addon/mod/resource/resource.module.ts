import { inject, NgModule } from '@angular/core';

import { CoreCourseContentRevisions } from '@core/course/classes/content-revisions';
import { registerActivity } from '@core/course/classes/register-activity';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { AddonModResourcePrefetchHandler } from './providers/prefetch-handler';
import { AddonModResourceProvider } from './providers/resource';

@NgModule()
export class AddonModResourceModule {
    constructor() {
        const resources = inject(AddonModResourceProvider);
        registerActivity({
            type: 'resource',
            name: 'AddonModResource',
            component: () => import('./components/index/index').then((m) => m.AddonModResourceIndexComponent),
            isResource: true,
            features: [],
            isEnabled: (siteId) => resources.isPluginEnabled(siteId),
            download: AddonModResourcePrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'r' },
        });
        inject(CorePluginFileDelegate).registerHandler(new CoreCourseContentRevisions('resource'));
    }
}
