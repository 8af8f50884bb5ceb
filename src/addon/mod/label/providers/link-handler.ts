import { inject, Service } from '@angular/core';

import { CoreContentLinksModuleIndexHandler } from '@core/contentlinks/classes/module-index-handler';
import { CoreCourseHelperProvider } from '@core/course/providers/course-helper';

/** Opens the links to labels: the course that a label stands in. */
@Service()
export class AddonModLabelLinkHandler extends CoreContentLinksModuleIndexHandler {
    override readonly name = 'AddonModLabelLinkHandler';

    constructor() {
        super(inject(CoreCourseHelperProvider), 'AddonModLabel', 'label', 'l');
    }
}
