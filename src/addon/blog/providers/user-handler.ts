import { inject, Service } from '@angular/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';

import { AddonBlogProvider } from './blog';

/** The entry of a profile for what the person wrote. */
@Service()
export class AddonBlogUserHandler implements CoreUserProfileHandler {
    readonly name = 'AddonBlog:blogs';
    readonly priority = 300;
    readonly type = CoreUserDelegate.TYPE_NEW_PAGE;

    private readonly blog = inject(AddonBlogProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);

    isEnabled(): Promise<boolean> {
        return this.blog.isPluginEnabled();
    }

    isEnabledForUser(): boolean {
        return true;
    }

    getDisplayData(): CoreUserProfileHandlerData {
        return {
            icon: 'fa-newspaper-o',
            title: 'addon.blog.blogentries',
            class: 'addon-blog-handler',
            action: (event, navCtrl, { id }, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                void this.linkHelper.goInSite(navCtrl, 'AddonBlogEntriesPage', { userId: id, courseId });
            },
        };
    }
}
