import { inject, NgModule } from '@angular/core';

import { CoreCourseContentRevisions } from '@core/activity/classes/content-revisions';
import { registerActivity } from '@core/activity/classes/register-activity';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { AddonModFolderProvider } from './providers/folder';
import { AddonModFolderPrefetchHandler } from './providers/folder-download';

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_MOD_FOLDER_PROVIDERS = [AddonModFolderProvider] as const;

@NgModule()
export class AddonModFolderModule {
    constructor() {
        registerActivity({
            type: 'folder',
            name: 'AddonModFolder',
            component: () => import('./components/index/index').then((m) => m.AddonModFolderIndexComponent),
            isResource: true,
            features: [],
            download: AddonModFolderPrefetchHandler,
            sync: undefined,
            links: { instanceIdParam: 'f' },
        });
        inject(CorePluginFileDelegate).registerHandler(new CoreCourseContentRevisions('folder'));
    }
}
