import { NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreConstants } from '@singletons/constants';

import { AddonModChoiceProvider } from './providers/choice';
import { AddonModChoiceOfflineProvider } from './providers/choice-offline';
import { AddonModChoicePrefetchHandler } from './providers/choice-download';
import { AddonModChoiceSyncProvider } from './providers/choice-sync';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_CHOICE_PROVIDERS = [
    AddonModChoiceProvider,
    AddonModChoiceSyncProvider,
    AddonModChoiceOfflineProvider,
] as const;

@NgModule()
export class AddonModChoiceModule {
    constructor() {
        registerActivity({
            type: 'choice',
            name: 'AddonModChoice',
            component: () => import('./components/index/index').then((m) => m.AddonModChoiceIndexComponent),
            features: [CoreConstants.FEATURE_GROUPS, CoreConstants.FEATURE_GROUPINGS, CoreConstants.FEATURE_COMPLETION_HAS_RULES],
            download: AddonModChoicePrefetchHandler,
            sync: AddonModChoiceSyncProvider,
            links: {},
        });
    }
}
