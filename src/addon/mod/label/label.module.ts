import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreCourseModuleDelegate } from '@core/course/providers/module-delegate';
import { CoreCourseModulePrefetchDelegate } from '@core/course/downloads/module-prefetch-delegate';

import { AddonModLabelLinkHandler } from './providers/link-handler';
import { AddonModLabelModuleHandler } from './providers/module-handler';
import { AddonModLabelPrefetchHandler } from './providers/prefetch-handler';

@NgModule()
export class AddonModLabelModule {
    constructor() {
        inject(CoreCourseModuleDelegate).registerHandler(inject(AddonModLabelModuleHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(AddonModLabelLinkHandler));
        inject(CoreCourseModulePrefetchDelegate).registerHandler(inject(AddonModLabelPrefetchHandler));
    }
}
