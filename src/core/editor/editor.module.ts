import { inject, NgModule } from '@angular/core';

import { CoreEditorOfflineProvider } from './providers/editor-offline';

/** The services that scripts of sites may use. */
export const CORE_EDITOR_PROVIDERS = [CoreEditorOfflineProvider] as const;

@NgModule()
export class CoreEditorModule {
    constructor() {
        // Made at the start, so that every account's database gets its table.
        inject(CoreEditorOfflineProvider);
    }
}
