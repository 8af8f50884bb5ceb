import { Service } from '@angular/core';

import { AddonModAssignFeedbackFilesHandler } from '../../../classes/feedback-files-handler';

/** The work of the student as a PDF, with what the grader wrote on it. */
@Service()
export class AddonModAssignFeedbackEditPdfHandler extends AddonModAssignFeedbackFilesHandler {
    readonly name = 'AddonModAssignFeedbackEditPdfHandler';
    readonly type = 'editpdf';
}
