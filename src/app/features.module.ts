import { inject, NgModule } from '@angular/core';

import { AddonBlockMyOverviewModule } from '@addon/block/myoverview/myoverview.module';
import { AddonFilterModule } from '@addon/filter/filter.module';
import { AddonModLabelModule } from '@addon/mod/label/label.module';
import { AddonModPageModule } from '@addon/mod/page/page.module';
import { AddonUserProfileFieldModule } from '@addon/userprofilefield/userprofilefield.module';
import { CoreSiteInfoCronHandler } from '@providers/site/info-cron-handler';
import { CoreContentLinksModule } from '@core/contentlinks/contentlinks.module';
import { CoreCourseModule } from '@core/course/course.module';
import { CoreCoursesModule } from '@core/courses/courses.module';
import { CoreEditorModule } from '@core/editor/editor.module';
import { CoreFileUploaderModule } from '@core/fileuploader/fileuploader.module';
import { CoreLoginCronHandler } from '@core/login/providers/cron-handler';
import { CoreMainMenuModule } from '@core/mainmenu/mainmenu.module';
import { CoreSearchModule } from '@core/search/search.module';
import { CoreSiteHomeModule } from '@core/sitehome/sitehome.module';
import { CoreViewerModule } from '@core/viewer/viewer.module';
import { CoreCronDelegate } from '@providers/cron';
import { CoreFilepoolProvider } from '@providers/filepool';
import { openWindowSafely } from '@singletons/window';

import { editionFeatures } from '../config/edition-features';
import './toolkit-overlays';

/** The features of the app. Each plugs itself in while it is built. They are no part of the first load: see `CoreFeatures`. */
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
        CoreEditorModule,
        CoreFileUploaderModule,
        CoreMainMenuModule,
        CoreSearchModule,
        CoreSiteHomeModule,
        CoreViewerModule,
        editionFeatures,
    ],
})
export class CoreFeaturesModule {
    constructor() {
        const cron = inject(CoreCronDelegate);
        cron.register(inject(CoreLoginCronHandler));
        cron.register(inject(CoreSiteInfoCronHandler));
        // By this name scripts of sites open windows.
        Object.assign(window, { openWindowSafely });
        // Goes on with the downloads that an earlier run of the app left.
        inject(CoreFilepoolProvider);
    }
}
