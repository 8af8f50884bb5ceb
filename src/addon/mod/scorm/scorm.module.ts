import { inject, NgModule, Service } from '@angular/core';

import { CoreContentLinksModuleGradeHandler } from '@core/contentlinks/classes/module-grade-handler';
import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import { CorePages } from '@navigation/pages';
import { CoreSitesProvider } from '@providers/sites';
import { CoreDomUtilsProvider } from '@providers/utils/dom';
import { CoreConstants } from '@singletons/constants';

import { AddonModScormPrefetchHandler } from './providers/scorm-download';
import { AddonModScormSyncProvider } from './providers/scorm-sync';

const PAGES = {
    AddonModScormPlayerPage: () => import('./pages/player/player').then((m) => m.AddonModScormPlayerPage),
    AddonModScormTocPage: () => import('./pages/toc/toc').then((m) => m.AddonModScormTocPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** Opens the links to the grade that somebody has in a package. */
@Service()
export class AddonModScormGradeLinkHandler extends CoreContentLinksModuleGradeHandler {
    override readonly name = 'AddonModScormGradeLinkHandler';

    constructor() {
        super(inject(CoreCourseNavigation), inject(CoreDomUtilsProvider), inject(CoreSitesProvider), 'AddonModScorm', 'scorm');
    }
}

@NgModule()
export class AddonModScormModule {
    constructor() {
        inject(CorePages).register(PAGES);
        registerActivity({
            type: 'scorm',
            name: 'AddonModScorm',
            component: () => import('./components/index/index').then((m) => m.AddonModScormIndexComponent),
            features: [
                CoreConstants.FEATURE_GROUPS,
                CoreConstants.FEATURE_GROUPINGS,
                CoreConstants.FEATURE_COMPLETION_HAS_RULES,
                CoreConstants.FEATURE_GRADE_HAS_GRADE,
                CoreConstants.FEATURE_GRADE_OUTCOMES,
            ],
            download: AddonModScormPrefetchHandler,
            sync: AddonModScormSyncProvider,
            links: { instanceIdParam: 'a', others: [AddonModScormGradeLinkHandler] },
        });
    }
}
