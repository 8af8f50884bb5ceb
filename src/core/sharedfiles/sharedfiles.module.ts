import { inject, NgModule } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CoreFileUploaderDelegate } from '@core/fileuploader/providers/delegate';
import { DeviceIncomingFiles } from '@device/incoming-files';
import { CorePages } from '@navigation/pages';
import { CoreEventsProvider } from '@providers/events';

import { CoreSharedFilesUploadHandler } from './handlers/upload';
import { CoreSharedFilesProvider } from './providers/sharedfiles';
import { CoreSharedFilesHelperProvider } from './providers/sharedfiles-helper';

const PAGES = {
    CoreSharedFilesChooseSitePage: () => import('./pages/choose-site/choose-site').then((m) => m.CoreSharedFilesChooseSitePage),
    CoreSharedFilesListPage: () => import('./pages/list/list').then((m) => m.CoreSharedFilesListPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const CORE_SHAREDFILES_PROVIDERS = [CoreSharedFilesProvider, CoreSharedFilesHelperProvider] as const;

/** The address that the app was opened with may come just after the app itself came back. */
const RESUME_DELAY = 200;
const CHECK_INTERVAL = 1000;

@NgModule()
export class CoreSharedFilesModule {
    constructor() {
        const helper = inject(CoreSharedFilesHelperProvider);
        const incoming = inject(DeviceIncomingFiles);

        inject(CorePages).register(PAGES);
        inject(CoreFileUploaderDelegate).registerHandler(inject(CoreSharedFilesUploadHandler));

        void incoming.listen((files) => helper.receive(files));
        if (!incoming.isAvailable()) {
            return;
        }

        let lastCheck = 0;
        const check = (path?: string) => {
            lastCheck = Date.now();
            void helper.searchIOSNewSharedFiles(path);
        };
        void helper.searchIOSNewSharedFiles();
        inject(Platform).resume.subscribe(() =>
            setTimeout(() => Date.now() - lastCheck >= CHECK_INTERVAL && check(), RESUME_DELAY),
        );
        inject(CoreEventsProvider).on(CoreEventsProvider.APP_LAUNCHED_URL, (url) => url.startsWith('file://') && check(url));
    }
}
