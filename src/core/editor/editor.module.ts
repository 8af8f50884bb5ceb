import { inject, NgModule } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreWaitingWork } from '@providers/sync/waiting-work';

import { CoreEditorOfflineProvider } from './providers/editor-offline';

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_EDITOR_PROVIDERS = [CoreEditorOfflineProvider] as const;

@NgModule()
export class CoreEditorModule {
    constructor() {
        // Made at the start, so that every account's database gets its table.
        const drafts = inject(CoreEditorOfflineProvider);
        const translate = inject(TranslateService);
        inject(CoreWaitingWork).add({
            findWaiting: async (siteId) => ((await drafts.hasAny(siteId)) ? [translate.instant('core.drafts')] : []),
            // Nobody has sent them yet.
            canSend: async () => false,
            syncWaiting: async () => undefined,
        });
    }
}
