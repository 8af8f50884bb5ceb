import { afterNextRender, inject, Injector, NgModule } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CorePages } from '@navigation/pages';
import { DeviceAppWindow } from '@device/app-window';
import { DeviceFiles } from '@device/files';
import { CoreAppProvider } from '@providers/app';
import { CoreFileProvider } from '@providers/file';
import { CoreInitDelegate } from '@providers/init';

import { BrowserLocalNotifications } from './classes/local-notifications';
import { AppWorker } from './classes/app-worker';
import { CorePlatformHelperProvider } from './providers/platform-helper';

const PAGES = {
    CorePlatformCaptureMediaPage: () => import('./pages/capture-media/capture-media').then((m) => m.CorePlatformCaptureMediaPage),
};

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** Makes the desktop app and the browser tell what a phone tells: that the app was opened by an address, or came back. */
@NgModule()
export class CorePlatformModule {
    constructor() {
        inject(CorePages).register(PAGES);
        if (inject(CoreAppProvider).isMobile()) {
            return;
        }

        const platform = inject(Platform);
        const appWindow = inject(DeviceAppWindow);
        const injector = inject(Injector);

        appWindow.launched.subscribe((url) => {
            if (window.handleOpenURL) {
                window.handleOpenURL(url);
            } else {
                // The address that started the app comes before the root component that handles it.
                afterNextRender(() => window.handleOpenURL?.(url), { injector });
            }
        });
        appWindow.focused.subscribe(() => platform.resume.next());
        appWindow.left.subscribe(() => platform.pause.next());

        inject(AppWorker).start();

        const helper = inject(CorePlatformHelperProvider);
        helper.registerLoad(() => injector.get(BrowserLocalNotifications).load());
        const files = inject(DeviceFiles);
        const fileProvider = inject(CoreFileProvider);
        helper.registerLoad(async () => fileProvider.setHTMLBasePath(await files.load()));
        inject(CoreInitDelegate).registerProcess(helper);
    }
}
