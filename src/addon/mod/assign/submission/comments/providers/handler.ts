import { Service } from '@angular/core';

import type { AddonModAssignSubmissionHandler } from '../../../classes/submission-handler';

/** Comments of students and graders on a submission. They are no part of what is handed in, so they never keep it from being edited. */
@Service()
export class AddonModAssignSubmissionCommentsHandler implements AddonModAssignSubmissionHandler {
    readonly name = 'AddonModAssignSubmissionCommentsHandler';
    readonly type = 'comments';

    isEnabled(): boolean {
        return true;
    }

    isEnabledForEdit(): boolean {
        return true;
    }

    canEditOffline(): boolean {
        return true;
    }
}
