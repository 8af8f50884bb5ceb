import { inject, Service } from '@angular/core';

import { CoreContentLinksHandlerBase } from '@core/contentlinks/classes/base-handler';
import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreContentLinksAction } from '@core/contentlinks/providers/delegate';

import { AddonBlogProvider } from './blog';

/** What the site and the app call the same ids. */
const PARAMS = {
    userid: 'userId',
    modid: 'cmId',
    courseid: 'courseId',
    entryid: 'entryId',
    groupid: 'groupId',
    tagid: 'tagId',
};

/** Opens the links to blogs. */
@Service()
export class AddonBlogIndexLinkHandler extends CoreContentLinksHandlerBase {
    override name = 'AddonBlogIndexLinkHandler';
    override featureName = 'CoreUserDelegate_AddonBlog:blogs';
    override pattern = /\/blog\/index\.php/;

    private readonly blog = inject(AddonBlogProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);

    override isEnabled(siteId: string): Promise<boolean> {
        return this.blog.isPluginEnabled(siteId);
    }

    override getActions(_siteIds: string[], _url: string, params: Record<string, string>): CoreContentLinksAction[] {
        const given = Object.entries(PARAMS).filter(([name]) => params[name]);
        const pageParams = Object.fromEntries(given.map(([name, pageParam]) => [pageParam, parseInt(params[name], 10)]));

        return [
            {
                action: (siteId, navCtrl) =>
                    this.linkHelper.goInSite(navCtrl, 'AddonBlogEntriesPage', pageParams, siteId, !given.length),
            },
        ];
    }
}
