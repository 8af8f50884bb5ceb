import { inject, NgModule } from '@angular/core';

import { CoreCourseContentRevisions } from '@core/course/classes/content-revisions';
import { registerActivity } from '@core/course/classes/register-activity';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { AddonModFolderPrefetchHandler } from './providers/prefetch-handler';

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
