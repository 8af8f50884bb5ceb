import { inject, Service, Type } from '@angular/core';

import { CoreTagAreaHandler } from '@core/tag/providers/area-delegate';
import { CoreTagFeedItem, CoreTagHelperProvider } from '@core/tag/providers/tag-helper';

import { AddonBlogProvider } from './blog';

/** Lists the blog entries that carry a tag. */
@Service()
export class AddonBlogTagAreaHandler implements CoreTagAreaHandler<CoreTagFeedItem> {
    readonly name = 'AddonBlogTagAreaHandler';
    readonly type = 'core/post';

    private readonly blog = inject(AddonBlogProvider);
    private readonly tagHelper = inject(CoreTagHelperProvider);

    isEnabled(): Promise<boolean> {
        return this.blog.isPluginEnabled();
    }

    parseContent(content: string): CoreTagFeedItem[] {
        return this.tagHelper.parseFeedContent(content);
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('@core/tag/components/feed/feed')).CoreTagFeedComponent;
    }
}
