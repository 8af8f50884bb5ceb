import { inject, NgModule } from '@angular/core';

import { CoreBlockDelegate } from '@core/block/providers/delegate';

import { AddonBlockMyOverviewHandler } from './providers/block-handler';

@NgModule()
export class AddonBlockMyOverviewModule {
    constructor() {
        inject(CoreBlockDelegate).registerHandler(inject(AddonBlockMyOverviewHandler));
    }
}
