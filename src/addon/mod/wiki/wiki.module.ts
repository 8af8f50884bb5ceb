import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import {
    AddonModWikiCreateLinkHandler,
    AddonModWikiEditLinkHandler,
    AddonModWikiPageOrMapLinkHandler,
} from './providers/link-handlers';
import { AddonModWikiTagAreaHandler } from './providers/tag-area-handler';
import { AddonModWikiPrefetchHandler } from './providers/wiki-download';
import { AddonModWikiSyncProvider } from './providers/wiki-sync';

const PAGES = {
    AddonModWikiEditPage: () => import('./pages/edit/edit').then((m) => m.AddonModWikiEditPage),
    AddonModWikiMapPage: () => import('./pages/map/map').then((m) => m.AddonModWikiMapPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class AddonModWikiModule {
    constructor() {
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'wiki',
            name: 'AddonModWiki',
            component: () => import('./components/index/index').then((m) => m.AddonModWikiIndexComponent),
            features: [CoreConstants.FEATURE_GROUPS, CoreConstants.FEATURE_GROUPINGS, CoreConstants.FEATURE_COMMENT],
            download: AddonModWikiPrefetchHandler,
            sync: AddonModWikiSyncProvider,
            links: {
                instanceIdParam: 'wid',
                others: [AddonModWikiPageOrMapLinkHandler, AddonModWikiCreateLinkHandler, AddonModWikiEditLinkHandler],
            },
        });
        inject(CoreTagAreaDelegate).registerHandler(inject(AddonModWikiTagAreaHandler));
    }
}
