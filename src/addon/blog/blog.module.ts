import { inject, NgModule } from '@angular/core';

import { CoreContentLinksDelegate } from '@core/contentlinks/providers/delegate';
import { CoreCourseOptionsDelegate } from '@core/course/providers/options-delegate';
import { CoreMainMenuDelegate } from '@core/mainmenu/providers/delegate';
import { CoreTagAreaDelegate } from '@core/tag/providers/area-delegate';
import { CoreUserDelegate } from '@core/user/providers/user-delegate';
import { CorePages } from '@navigation/pages';

import { AddonBlogProvider } from './providers/blog';
import { AddonBlogCourseOptionHandler } from './providers/course-option-handler';
import { AddonBlogIndexLinkHandler } from './providers/index-link-handler';
import { AddonBlogMainMenuHandler } from './providers/mainmenu-handler';
import { AddonBlogTagAreaHandler } from './providers/tag-area-handler';
import { AddonBlogUserHandler } from './providers/user-handler';

const PAGES = { AddonBlogEntriesPage: () => import('./pages/entries/entries').then((m) => m.AddonBlogEntriesPage) };

declare module '@navigation/pages' {
    interface CorePageLoaders extends CorePagesOf<typeof PAGES> {}
}

/** The feature's services without its handlers, for code that needs them as a group. */
export const ADDON_BLOG_PROVIDERS = [AddonBlogProvider] as const;

@NgModule()
export class AddonBlogModule {
    constructor() {
        inject(CorePages).register(PAGES);
        inject(CoreMainMenuDelegate).registerHandler(inject(AddonBlogMainMenuHandler));
        inject(CoreUserDelegate).registerHandler(inject(AddonBlogUserHandler));
        inject(CoreCourseOptionsDelegate).registerHandler(inject(AddonBlogCourseOptionHandler));
        inject(CoreContentLinksDelegate).registerHandler(inject(AddonBlogIndexLinkHandler));
        inject(CoreTagAreaDelegate).registerHandler(inject(AddonBlogTagAreaHandler));
    }
}
