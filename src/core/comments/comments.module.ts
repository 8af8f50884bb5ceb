import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';
import { CoreEventsProvider } from '@providers/events';

import { CoreCommentsProvider } from './providers/comments';
import { CoreCommentsOfflineProvider } from './providers/offline';
import { CoreCommentsSyncProvider } from './providers/sync';

const PAGES = {
    CoreCommentsAddPage: () => import('./pages/add/add').then((m) => m.CoreCommentsAddPage),
    CoreCommentsViewerPage: () => import('./pages/viewer/viewer').then((m) => m.CoreCommentsViewerPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_COMMENTS_PROVIDERS = [CoreCommentsProvider, CoreCommentsOfflineProvider, CoreCommentsSyncProvider] as const;

@NgModule()
export class CoreCommentsModule {
    constructor() {
        inject(CorePages).register(PAGES);
        // What waits is sent from the start, also if nobody looks at comments.
        inject(CoreCommentsSyncProvider);
        inject(CoreEventsProvider).on(CoreEventsProvider.LOGIN, () => {
            // Each site has its own.
            CoreCommentsProvider.pageSize = 1;
            CoreCommentsProvider.pageSizeOK = false;
        });
    }
}
