import { inject, NgModule } from '@angular/core';

import { CoreFilterDelegate } from '@providers/filter/delegate';

import { AddonFilterMediaPluginHandler } from './mediaplugin/providers/handler';
import { AddonFilterMultilangHandler } from './multilang/providers/handler';

/** What the app does in place of the site's text filters. */
@NgModule()
export class AddonFilterModule {
    constructor() {
        const delegate = inject(CoreFilterDelegate);
        delegate.registerHandler(inject(AddonFilterMultilangHandler));
        delegate.registerHandler(inject(AddonFilterMediaPluginHandler));
    }
}
