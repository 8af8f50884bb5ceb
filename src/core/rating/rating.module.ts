import { inject, NgModule } from '@angular/core';

import { CorePages } from '@navigation/pages';

import { CoreRatingProvider } from './providers/rating';
import { CoreRatingOfflineProvider } from './providers/rating-offline';
import { CoreRatingSyncProvider } from './providers/rating-sync';

const PAGES = {
    CoreRatingRatingsPage: () => import('./pages/ratings/ratings').then((m) => m.CoreRatingRatingsPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_RATING_PROVIDERS = [CoreRatingProvider, CoreRatingOfflineProvider, CoreRatingSyncProvider] as const;

@NgModule()
export class CoreRatingModule {
    constructor() {
        inject(CorePages).register(PAGES);
        // What waits from an earlier start is sent without anybody opening an activity.
        inject(CoreRatingSyncProvider);
    }
}
