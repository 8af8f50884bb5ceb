import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

import { AddonModAssignSubmissionDelegate } from '../providers/submission-delegate';
import { AddonModAssignSubmissionCommentsHandler } from './comments/providers/handler';
import { AddonModAssignSubmissionFileHandler } from './file/providers/handler';
import { AddonModAssignSubmissionOnlineTextHandler } from './onlinetext/providers/handler';

const PAGES = {
    AddonModAssignEditPage: () => import('../pages/edit/edit').then((m) => m.AddonModAssignEditPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** What students can hand in, and the page where they work on it. */
@NgModule()
export class AddonModAssignSubmissionModule {
    constructor() {
        inject(CorePages).register(PAGES);
        const delegate = inject(AddonModAssignSubmissionDelegate);
        delegate.registerHandler(inject(AddonModAssignSubmissionCommentsHandler));
        delegate.registerHandler(inject(AddonModAssignSubmissionFileHandler));
        delegate.registerHandler(inject(AddonModAssignSubmissionOnlineTextHandler));
    }
}
