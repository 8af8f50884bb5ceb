import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreContentLinksModuleListHandler } from '@core/contentlinks/classes/module-list-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';

import { AddonModPageProvider } from './page';

/** Opens the links to the pages of a course. */
@Service()
export class AddonModPageListLinkHandler extends CoreContentLinksModuleListHandler {
    override readonly name = 'AddonModPageListLinkHandler';

    private readonly pages = inject(AddonModPageProvider);

    constructor() {
        super(inject(CoreContentLinksHelperProvider), inject(TranslateService), 'AddonModPage', 'page');
    }

    override isEnabled(siteId: string): Promise<boolean> {
        return this.pages.isPluginEnabled(siteId);
    }
}
