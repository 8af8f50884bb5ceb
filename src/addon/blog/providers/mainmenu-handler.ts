import { inject, Service } from '@angular/core';

import { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';

import { AddonBlogProvider } from './blog';

/** The entry of the main menu for the blog of the site. */
@Service()
export class AddonBlogMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'AddonBlog';
    readonly priority = 450;

    private readonly blog = inject(AddonBlogProvider);

    isEnabled(): Promise<boolean> {
        return this.blog.isPluginEnabled();
    }

    getDisplayData(): CoreMainMenuHandlerData {
        return {
            icon: 'fa-newspaper-o',
            title: 'addon.blog.siteblogheading',
            page: 'AddonBlogEntriesPage',
            class: 'addon-blog-handler',
        };
    }
}
