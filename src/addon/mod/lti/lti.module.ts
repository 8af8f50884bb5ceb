import { inject, NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreAppProvider } from '@providers/app';
import { CoreEventsProvider } from '@providers/events';
import { CoreConstants } from '@singletons/constants';

import { AddonModLtiLauncher } from './providers/launcher';
import { AddonModLtiProvider } from './providers/lti';
import { AddonModLtiHelperProvider } from './providers/lti-helper';
import { AddonModLtiRow } from './providers/lti-row';
import { AddonModLtiPrefetchHandler } from './providers/lti-download';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_LTI_PROVIDERS = [AddonModLtiProvider, AddonModLtiHelperProvider] as const;

@NgModule()
export class AddonModLtiModule {
    constructor() {
        const rows = inject(AddonModLtiRow);
        registerActivity({
            type: 'lti',
            name: 'AddonModLti',
            component: () => import('./components/index/index').then((m) => m.AddonModLtiIndexComponent),
            features: [CoreConstants.FEATURE_GRADE_HAS_GRADE, CoreConstants.FEATURE_GRADE_OUTCOMES],
            fillRow: (row, module, courseId) => rows.fill(row, module, courseId),
            download: AddonModLtiPrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'l' },
        });

        if (inject(CoreAppProvider).isMobile()) {
            // The app may have been closed in the middle of a launch.
            const launcher = inject(AddonModLtiLauncher);
            void launcher.deleteLauncher();
            inject(CoreEventsProvider).on(CoreEventsProvider.LOGOUT, () => void launcher.deleteLauncher());
        }
    }
}
