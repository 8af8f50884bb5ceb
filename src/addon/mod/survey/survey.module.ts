import { NgModule } from '@angular/core';

import { registerActivity } from '@core/activity/classes/register-activity';
import { CoreConstants } from '@singletons/constants';

import { AddonModSurveyProvider } from './providers/survey';
import { AddonModSurveyPrefetchHandler } from './providers/survey-download';
import { AddonModSurveyHelperProvider } from './providers/survey-helper';
import { AddonModSurveyOfflineProvider } from './providers/survey-offline';
import { AddonModSurveySyncProvider } from './providers/survey-sync';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_SURVEY_PROVIDERS = [
    AddonModSurveyProvider,
    AddonModSurveyHelperProvider,
    AddonModSurveySyncProvider,
    AddonModSurveyOfflineProvider,
] as const;

@NgModule()
export class AddonModSurveyModule {
    constructor() {
        registerActivity({
            type: 'survey',
            name: 'AddonModSurvey',
            component: () => import('./components/index/index').then((m) => m.AddonModSurveyIndexComponent),
            features: [CoreConstants.FEATURE_GROUPS, CoreConstants.FEATURE_GROUPINGS, CoreConstants.FEATURE_COMPLETION_HAS_RULES],
            download: AddonModSurveyPrefetchHandler,
            sync: AddonModSurveySyncProvider,
            links: {},
        });
    }
}
