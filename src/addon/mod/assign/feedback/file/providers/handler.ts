import { Service } from '@angular/core';

import { AddonModAssignFeedbackFilesHandler } from '../../../classes/feedback-files-handler';

/** Files that graders give back. */
@Service()
export class AddonModAssignFeedbackFileHandler extends AddonModAssignFeedbackFilesHandler {
    readonly name = 'AddonModAssignFeedbackFileHandler';
    readonly type = 'file';
}
