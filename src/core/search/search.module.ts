import { inject, NgModule } from '@angular/core';

import { CoreSearchHistoryProvider } from './providers/search-history';

/** The services that scripts of sites may use. */
export const CORE_SEARCH_PROVIDERS = [CoreSearchHistoryProvider] as const;

@NgModule()
export class CoreSearchModule {
    constructor() {
        // Made at the start, so that every account's database gets its table.
        inject(CoreSearchHistoryProvider);
    }
}
