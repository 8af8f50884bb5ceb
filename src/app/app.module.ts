import { inject, Injector, NgModule } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CoreStoreAccess } from '@core/platform/providers/store-access';
import { CoreFeatures } from '@providers/features';
import { CoreFileProvider } from '@providers/file';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUpdateManagerProvider } from '@providers/update-manager';
import { setSingletonsInjector } from '@singletons/core.singletons';

/** Starts the app. It imports only what the first screen of a new user needs: the features come later, with `CoreFeatures`. */
@NgModule()
export class AppModule {
    constructor() {
        const initDelegate = inject(CoreInitDelegate);
        const platform = inject(Platform);
        const sitesProvider = inject(CoreSitesProvider);
        const fileProvider = inject(CoreFileProvider);
        const storeAccess = inject(CoreStoreAccess);
        const priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY;

        // The processes start after this step, so they may read facades.
        setSingletonsInjector(inject(Injector));

        initDelegate.registerProcess({
            name: 'CorePlatformReady',
            priority: priority + 400,
            blocking: true,
            load: () => platform.ready(),
        });
        initDelegate.registerProcess(inject(CoreUpdateManagerProvider));
        initDelegate.registerProcess({
            name: 'CoreRestoreSession',
            priority: priority + 200,
            load: () =>
                sitesProvider
                    .restoreSession(storeAccess.getShownId())
                    // Whoever has left the app in another tab is out in this one too.
                    .finally(() => storeAccess.noteShownId(sitesProvider.getCurrentSiteId())),
        });
        initDelegate.registerProcess({
            name: 'CoreClearTmpFolder',
            priority: priority + 150,
            load: () => fileProvider.clearTmpFolder(),
        });

        // Features add processes of their own. Whoever has no account sees the first screen before they are fetched.
        const features = inject(CoreFeatures);
        void features.loaded.then(() => initDelegate.executeInitProcesses());
        if (sitesProvider.mayHaveSites()) {
            void features.load();
        }
    }
}
