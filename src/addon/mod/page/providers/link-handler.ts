import { inject, Service } from '@angular/core';

import { CoreContentLinksModuleIndexHandler } from '@core/contentlinks/classes/module-index-handler';
import { CoreCourseHelperProvider } from '@core/course/providers/course-helper';

import { AddonModPageProvider } from './page';

/** Opens the links to pages. */
@Service()
export class AddonModPageLinkHandler extends CoreContentLinksModuleIndexHandler {
    override readonly name = 'AddonModPageLinkHandler';

    private readonly pages = inject(AddonModPageProvider);

    constructor() {
        super(inject(CoreCourseHelperProvider), 'AddonModPage', 'page', 'p');
    }

    override isEnabled(siteId: string): Promise<boolean> {
        return this.pages.isPluginEnabled(siteId);
    }
}
