import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/course/classes/register-activity';

import { AddonModBookProvider } from './providers/book';
import { AddonModBookPrefetchHandler } from './providers/prefetch-handler';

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
    }
}
