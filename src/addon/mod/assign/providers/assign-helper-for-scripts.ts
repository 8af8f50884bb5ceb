/*
 * Tells whether a submission holds nothing, by asking the submission delegate about its plug-ins
 * in turn until one is not empty.
 */
import { inject, Service } from '@angular/core';

import type { AddonModAssignAssign, AddonModAssignSubmission } from './records';
import { AddonModAssignSubmissionDelegate } from './submission-delegate';

/** What scripts of sites find in `AddonModAssignHelperProvider` besides its own operations. */
@Service()
export class AddonModAssignHelperProviderForScripts {
    private readonly submissionPlugins = inject(AddonModAssignSubmissionDelegate);

    isSubmissionEmpty(assign: AddonModAssignAssign, submission?: AddonModAssignSubmission): boolean {
        // `every` is true for an empty list, so a missing submission or one without plug-ins
        // counts as empty.
        return (submission?.plugins ?? []).every((plugin) => this.submissionPlugins.isPluginEmpty(assign, plugin));
    }
}
