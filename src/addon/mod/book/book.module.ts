import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';

import { AddonModBookProvider } from './providers/book';
import { AddonModBookPrefetchHandler } from './providers/book-download';
import { AddonModBookTagAreaHandler } from './providers/tag-area-handler';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_BOOK_PROVIDERS = [AddonModBookProvider] as const;

@NgModule()
export class AddonModBookModule {
    constructor() {
        const books = inject(AddonModBookProvider);
        registerActivity({
            type: 'book',
            name: 'AddonModBook',
            component: () => import('./components/index/index').then((m) => m.AddonModBookIndexComponent),
            isResource: true,
            features: [],
            isEnabled: (siteId) => books.isPluginEnabled(siteId),
            download: AddonModBookPrefetchHandler,
            sync: undefined,
            links: {
                instanceIdParam: 'b',
                getPageParams: ({ chapterid }) => (chapterid ? { chapterId: parseInt(chapterid, 10) } : undefined),
            },
        });
        inject(CoreTagAreaDelegate).registerHandler(inject(AddonModBookTagAreaHandler));
    }
}
