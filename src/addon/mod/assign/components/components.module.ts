import { AddonModAssignFeedbackPluginComponent } from './feedback-plugin/feedback-plugin';
import { AddonModAssignIndexComponent } from './index/index';
import { AddonModAssignSubmissionPluginComponent } from './submission-plugin/submission-plugin';
import { AddonModAssignSubmissionComponent } from './submission/submission';

/** What templates of sites may show of assignments. */
export const AddonModAssignComponentsModule = [
    AddonModAssignIndexComponent,
    AddonModAssignSubmissionComponent,
    AddonModAssignSubmissionPluginComponent,
    AddonModAssignFeedbackPluginComponent,
] as const;
