import { AddonMessageOutputDelegate } from '@addon/messageoutput/providers/delegate';
import { AddonModAssignFeedbackDelegate } from '@addon/mod/assign/providers/feedback-delegate';
import { AddonModAssignSubmissionDelegate } from '@addon/mod/assign/providers/submission-delegate';
import { AddonModQuizAccessRuleDelegate } from '@addon/mod/quiz/providers/access-rules-delegate';
import { AddonWorkshopAssessmentStrategyDelegate } from '@addon/mod/workshop/providers/strategy-delegate';
import type { CoreSitePluginsKinds } from '@core/siteplugins/providers/kinds';

import { CoreSitePluginsAssignFeedbackHandler, CoreSitePluginsAssignSubmissionHandler } from './assign-handlers';
import { CoreSitePluginsMessageOutputHandler } from './message-output-handler';
import { CoreSitePluginsQuizAccessRuleHandler } from './quiz-access-rule-handler';
import { CoreSitePluginsWorkshopAssessmentStrategyHandler } from './workshop-strategy-handler';

/** What plug-ins can add to activities and notifications, by the names of their delegates. */
export const ADDON_SITE_PLUGINS_KINDS: CoreSitePluginsKinds = {
    AddonMessageOutputDelegate: {
        delegate: AddonMessageOutputDelegate,
        prefix: 'message_',
        needs: 'displaydata',
        createHandler: (origin) => new CoreSitePluginsMessageOutputHandler(origin),
    },
    AddonModQuizAccessRuleDelegate: {
        delegate: AddonModQuizAccessRuleDelegate,
        needs: 'method',
        createHandler: (origin) => new CoreSitePluginsQuizAccessRuleHandler(origin),
    },
    AddonModAssignFeedbackDelegate: {
        delegate: AddonModAssignFeedbackDelegate,
        prefix: 'assignfeedback_',
        needs: 'method',
        createHandler: (origin) => new CoreSitePluginsAssignFeedbackHandler(origin),
        // Under blind marking the app keeps blind ids apart by their sign. Elsewhere scripts get them as they are.
        getScriptArguments: (operation, params) =>
            ['prepareFeedbackData', 'getDraft', 'saveDraft', 'discardDraft'].includes(operation)
                ? params.with(1, Math.abs(Number(params[1])))
                : params,
    },
    AddonModAssignSubmissionDelegate: {
        delegate: AddonModAssignSubmissionDelegate,
        prefix: 'assignsubmission_',
        needs: 'method',
        createHandler: (origin) => new CoreSitePluginsAssignSubmissionHandler(origin),
    },
    AddonWorkshopAssessmentStrategyDelegate: {
        delegate: AddonWorkshopAssessmentStrategyDelegate,
        prefix: 'workshopform_',
        needs: 'method',
        createHandler: (origin) => new CoreSitePluginsWorkshopAssessmentStrategyHandler(origin),
    },
};
