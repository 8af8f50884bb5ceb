import { inject, NgModule } from '@angular/core';

import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import { CorePages } from '@navigation/pages';

import { AddonNotesCourseOptionHandler } from './providers/course-option-handler';
import { AddonNotesProvider } from './providers/notes';
import { AddonNotesOfflineProvider } from './providers/notes-offline';
import { AddonNotesSyncProvider } from './providers/notes-sync';
import { AddonNotesUserHandler } from './providers/user-handler';

const PAGES = {
    AddonNotesAddPage: () => import('./pages/add/add').then((m) => m.AddonNotesAddPage),
    AddonNotesListPage: () => import('./pages/list/list').then((m) => m.AddonNotesListPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_NOTES_PROVIDERS = [AddonNotesProvider, AddonNotesOfflineProvider, AddonNotesSyncProvider] as const;

@NgModule()
export class AddonNotesModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreCourseOptionsDelegate).registerHandler(inject(AddonNotesCourseOptionHandler));
        inject(CoreUserDelegate).registerHandler(inject(AddonNotesUserHandler));
        // What waits is sent from the start, also if nobody looks at notes.
        inject(AddonNotesSyncProvider);
    }
}
