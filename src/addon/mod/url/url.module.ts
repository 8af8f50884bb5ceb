import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';

import { AddonModUrlPrefetchHandler } from './providers/url-download';
import { AddonModUrlProvider } from './providers/url';
import { AddonModUrlHelperProvider } from './providers/url-helper';
import { AddonModUrlRow } from './providers/url-row';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_URL_PROVIDERS = [AddonModUrlProvider, AddonModUrlHelperProvider] as const;

@NgModule()
export class AddonModUrlModule {
    constructor() {
        const rows = inject(AddonModUrlRow);
        registerActivity({
            type: 'url',
            name: 'AddonModUrl',
            component: () => import('./components/index/index').then((m) => m.AddonModUrlIndexComponent),
            isResource: true,
            features: [],
            fillRow: (row, module, courseId) => rows.fill(row, module, courseId),
            download: AddonModUrlPrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'u', useModNameToGetModule: true },
        });
    }
}
