import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

import { AddonModAssignFeedbackDelegate } from '../providers/feedback-delegate';
import { AddonModAssignFeedbackCommentsHandler } from './comments/providers/handler';
import { AddonModAssignFeedbackEditPdfHandler } from './editpdf/providers/handler';
import { AddonModAssignFeedbackFileHandler } from './file/providers/handler';

const PAGES = {
    AddonModAssignEditFeedbackModalPage: () =>
        import('../pages/edit-feedback-modal/edit-feedback-modal').then((m) => m.AddonModAssignEditFeedbackModalPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** What graders can give back. */
@NgModule()
export class AddonModAssignFeedbackModule {
    constructor() {
        inject(CorePages).register(PAGES);
        const delegate = inject(AddonModAssignFeedbackDelegate);
        delegate.registerHandler(inject(AddonModAssignFeedbackCommentsHandler));
        delegate.registerHandler(inject(AddonModAssignFeedbackEditPdfHandler));
        delegate.registerHandler(inject(AddonModAssignFeedbackFileHandler));
    }
}
