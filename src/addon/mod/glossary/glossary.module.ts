import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';
import { CorePages } from '@navigation/pages';
import { CoreConstants } from '@singletons/constants';

import { AddonModGlossaryPrefetchHandler } from './providers/glossary-download';
import { AddonModGlossarySyncProvider } from './providers/glossary-sync';
import { AddonModGlossaryEditLinkHandler, AddonModGlossaryEntryLinkHandler } from './providers/link-handlers';
import { AddonModGlossaryTagAreaHandler } from './providers/tag-area-handler';

const PAGES = {
    AddonModGlossaryEditPage: () => import('./pages/edit/edit').then((m) => m.AddonModGlossaryEditPage),
    AddonModGlossaryEntryPage: () => import('./pages/entry/entry').then((m) => m.AddonModGlossaryEntryPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

@NgModule()
export class AddonModGlossaryModule {
    constructor() {
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'glossary',
            name: 'AddonModGlossary',
            component: () => import('./components/index/index').then((m) => m.AddonModGlossaryIndexComponent),
            features: [
                CoreConstants.FEATURE_COMPLETION_HAS_RULES,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
                CoreConstants.FEATURE_RATE,
                CoreConstants.FEATURE_PLAGIARISM,
            ],
            download: AddonModGlossaryPrefetchHandler,
            sync: AddonModGlossarySyncProvider,
            links: {
                instanceIdParam: 'g',
                others: [AddonModGlossaryEntryLinkHandler, AddonModGlossaryEditLinkHandler],
            },
        });
        inject(CoreTagAreaDelegate).registerHandler(inject(AddonModGlossaryTagAreaHandler));
    }
}
