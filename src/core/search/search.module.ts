import { inject, NgModule } from '@angular/core';

import { CoreSearchHistoryProvider } from './providers/search-history';

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_SEARCH_PROVIDERS = [CoreSearchHistoryProvider] as const;

@NgModule()
export class CoreSearchModule {
    constructor() {
        // Made at the start, so that every account's database gets its table.
        inject(CoreSearchHistoryProvider);
    }
}
