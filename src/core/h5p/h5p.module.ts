import { inject, NgModule } from '@angular/core';

import { CoreEventsProvider } from '@providers/events';
import { CorePluginFileDelegate } from '@providers/plugin-file-delegate';

import { CoreH5PProvider } from './providers/h5p';
import { CoreH5PPluginFileHandler } from './providers/pluginfile-handler';

@NgModule()
export class CoreH5PModule {
    constructor() {
        const h5p = inject(CoreH5PProvider);
        inject(CorePluginFileDelegate).registerHandler(inject(CoreH5PPluginFileHandler));
        inject(CoreEventsProvider).on(CoreEventsProvider.SITE_STORAGE_DELETED, ({ siteId }) => {
            if (siteId) {
                void h5p.getStorage().then((storage) => storage.deleteAll(siteId));
            }
        });
    }
}
