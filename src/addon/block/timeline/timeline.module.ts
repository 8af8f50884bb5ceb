import { inject, NgModule } from '@angular/core';

import { CoreBlockDelegate } from '@core/block/providers/delegate';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';

import { AddonBlockTimelineHandler } from './providers/block-handler';
import { AddonBlockTimelineProvider } from './providers/timeline';

@NgModule()
export class AddonBlockTimelineModule {
    constructor() {
        // What was handed in is not to be done any more.
        inject(CoreConcernedAnswersProvider).registerForCourses(() => [AddonBlockTimelineProvider.ROOT_CACHE_KEY]);
        inject(CoreBlockDelegate).registerHandler(inject(AddonBlockTimelineHandler));
    }
}
