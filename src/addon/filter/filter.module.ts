import { inject, NgModule } from '@angular/core';

import { CoreFilterDelegate } from '@providers/filter/delegate';

import { AddonFilterDisplayH5PHandler } from './displayh5p/providers/handler';
import { AddonFilterMathJaxLoaderHandler } from './mathjaxloader/providers/handler';
import { AddonFilterMediaPluginHandler } from './mediaplugin/providers/handler';
import { AddonFilterMultilangHandler } from './multilang/providers/handler';
import { AddonFilterSiteHandler } from './site-filter';

/** What the app does in place of the site's text filters. Sites that cannot tell their order get this one. */
@NgModule()
export class AddonFilterModule {
    constructor() {
        const handlers = [
            new AddonFilterSiteHandler('AddonFilterActivityNamesHandler', 'activitynames'),
            new AddonFilterSiteHandler('AddonFilterAlgebraHandler', 'algebra'),
            new AddonFilterSiteHandler('AddonFilterCensorHandler', 'censor'),
            new AddonFilterSiteHandler('AddonFilterDataHandler', 'data'),
            inject(AddonFilterDisplayH5PHandler),
            new AddonFilterSiteHandler('AddonFilterEmailProtectHandler', 'emailprotect'),
            new AddonFilterSiteHandler('AddonFilterEmoticonHandler', 'emoticon'),
            new AddonFilterSiteHandler('AddonFilterGlossaryHandler', 'glossary'),
            inject(AddonFilterMathJaxLoaderHandler),
            inject(AddonFilterMediaPluginHandler),
            inject(AddonFilterMultilangHandler),
            new AddonFilterSiteHandler('AddonFilterTexHandler', 'tex'),
            new AddonFilterSiteHandler('AddonFilterTidyHandler', 'tidy'),
            new AddonFilterSiteHandler('AddonFilterUrlToLinkHandler', 'urltolink'),
        ];
        const delegate = inject(CoreFilterDelegate);
        handlers.forEach((handler) => delegate.registerHandler(handler));
    }
}
