import { inject, Injector, NgModule } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { AddonBlockMyOverviewModule } from '@addon/block/myoverview/myoverview.module';
import { AddonFilterModule } from '@addon/filter/filter.module';
import { AddonModLabelModule } from '@addon/mod/label/label.module';
import { AddonModPageModule } from '@addon/mod/page/page.module';
import { AddonUserProfileFieldModule } from '@addon/userprofilefield/userprofilefield.module';
import { CoreSiteInfoCronHandler } from '@classes/site-info-cron-handler';
import { CoreContentLinksModule } from '@core/contentlinks/contentlinks.module';
import { CoreCourseModule } from '@core/course/course.module';
import { CoreCoursesModule } from '@core/courses/courses.module';
import { CoreEmulatorModule } from '@core/emulator/emulator.module';
import { CoreLoginModule } from '@core/login/login.module';
import { CoreMainMenuModule } from '@core/mainmenu/mainmenu.module';
import { CoreSearchModule } from '@core/search/search.module';
import { CoreSiteHomeModule } from '@core/sitehome/sitehome.module';
import { CoreViewerModule } from '@core/viewer/viewer.module';
import { CoreCronDelegate } from '@providers/cron';
import { CoreFileProvider } from '@providers/file';
import { CoreFilepoolProvider } from '@providers/filepool';
import { CoreInitDelegate } from '@providers/init';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUpdateManagerProvider } from '@providers/update-manager';
import { editionFeatures } from '../config/edition-features';
import { setSingletonsInjector } from '@singletons/core.singletons';
import { openWindowSafely } from '@singletons/window';

/** The features of the app. Each plugs itself in while it is built; `AppModule` is built last and starts the app. */
@NgModule({
    imports: [
        AddonBlockMyOverviewModule,
        AddonFilterModule,
        AddonModLabelModule,
        AddonModPageModule,
        AddonUserProfileFieldModule,
        CoreContentLinksModule,
        CoreCourseModule,
        CoreCoursesModule,
        CoreEmulatorModule,
        CoreLoginModule,
        CoreMainMenuModule,
        CoreSearchModule,
        CoreSiteHomeModule,
        CoreViewerModule,
        editionFeatures,
    ],
})
export class AppModule {
    constructor() {
        const initDelegate = inject(CoreInitDelegate);
        const platform = inject(Platform);
        const sitesProvider = inject(CoreSitesProvider);
        const fileProvider = inject(CoreFileProvider);
        const priority = CoreInitDelegate.MAX_RECOMMENDED_PRIORITY;

        // The processes start after this step, so they may read facades.
        setSingletonsInjector(inject(Injector));

        // By this name scripts of sites open windows.
        Object.assign(window, { openWindowSafely });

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
            load: () => sitesProvider.restoreSession(),
        });
        initDelegate.registerProcess({
            name: 'CoreClearTmpFolder',
            priority: priority + 150,
            load: () => fileProvider.clearTmpFolder(),
        });
        initDelegate.executeInitProcesses();

        inject(CoreCronDelegate).register(inject(CoreSiteInfoCronHandler));
        // Goes on with the downloads that an earlier run of the app left.
        inject(CoreFilepoolProvider);
    }
}
