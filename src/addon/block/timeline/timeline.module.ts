import { inject, NgModule } from '@angular/core';

import { CoreBlockDelegate } from '@core/block/providers/delegate';

import { AddonBlockTimelineHandler } from './providers/block-handler';

@NgModule()
export class AddonBlockTimelineModule {
    constructor() {
        inject(CoreBlockDelegate).registerHandler(inject(AddonBlockTimelineHandler));
    }
}
