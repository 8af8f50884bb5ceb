import { inject, NgModule } from '@angular/core';

import { CoreBlockDelegate } from '@core/block/providers/delegate';

import { createRenderedHandlers } from './handlers/rendered';
import { createComponentHandlers } from './handlers/shown-by-app';
import { createTitleLinkHandlers } from './handlers/title-links';

/** The types of blocks that every site can show. Those that ask for more have modules of their own. */
@NgModule()
export class AddonBlockModule {
    constructor() {
        const delegate = inject(CoreBlockDelegate);
        [...createComponentHandlers(), ...createRenderedHandlers(), ...createTitleLinkHandlers()].forEach((handler) =>
            delegate.registerHandler(handler),
        );
    }
}
