import { inject, NgModule } from '@angular/core';

import { CoreSiteInfoCronHandler } from '@providers/site/info-cron-handler';
import '@navigation/toolkit-overlays';
import { CoreLoginCronHandler } from '@core/login/providers/cron-handler';
import { CoreLoginNavigation } from '@core/login/providers/navigation';
import { CoreLoginUnsentWork } from '@core/login/providers/unsent-work';
import { CoreCronDelegate } from '@providers/cron';
import { CoreFilepoolQueue } from '@providers/filepool/queue';
import { CoreWaitingWork } from '@providers/sync/waiting-work';
import { openWindowSafely } from '@providers/window';

import { editionFeatures } from '../config/edition-features';
import { features } from './features.generated';

/** What the features need once they are there. */
@NgModule()
class CoreFeaturesModule {
    constructor() {
        const cron = inject(CoreCronDelegate);
        cron.register(inject(CoreLoginCronHandler));
        cron.register(inject(CoreSiteInfoCronHandler));
        const waitingWork = inject(CoreWaitingWork);
        cron.register(waitingWork);
        waitingWork.watch();
        inject(CoreLoginNavigation).unsentWork = inject(CoreLoginUnsentWork);
        // By this name scripts of sites open windows.
        Object.assign(window, { openWindowSafely });
        // Goes on with the downloads that an earlier run of the app left.
        inject(CoreFilepoolQueue);
    }
}

/** The features of the app, collected from their folders. They are no part of the first load: see `CoreFeatures`. */
export const allFeatures = [...features, ...editionFeatures, CoreFeaturesModule];
