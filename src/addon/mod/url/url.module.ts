import { NgModule } from '@angular/core';

import { registerActivity } from '@core/course/classes/register-activity';

import { AddonModUrlPrefetchHandler } from './providers/prefetch-handler';

@NgModule()
export class AddonModUrlModule {
    constructor() {
        registerActivity({
            type: 'url',
            name: 'AddonModUrl',
            component: () => import('./components/index/index').then((m) => m.AddonModUrlIndexComponent),
            isResource: true,
            features: [],
            fillRow: (row) => (row.showDownloadButton = false),
            download: AddonModUrlPrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'u', useModNameToGetModule: true },
        });
    }
}
