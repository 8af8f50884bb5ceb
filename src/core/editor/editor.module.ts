import { inject, NgModule } from '@angular/core';

import { CoreEditorOfflineProvider } from './providers/editor-offline';

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_EDITOR_PROVIDERS = [CoreEditorOfflineProvider] as const;

@NgModule()
export class CoreEditorModule {
    constructor() {
        // Made at the start, so that every account's database gets its table.
        inject(CoreEditorOfflineProvider);
    }
}
