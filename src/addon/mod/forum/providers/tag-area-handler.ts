import { inject, Service, Type } from '@angular/core';

import { CoreTagAreaHandler } from '@core/tag/providers/area-delegate';
import { CoreTagFeedItem, CoreTagHelperProvider } from '@core/tag/providers/tag-helper';

/** Lists the posts that carry a tag. */
@Service()
export class AddonModForumTagAreaHandler implements CoreTagAreaHandler<CoreTagFeedItem> {
    name = 'AddonModForumTagAreaHandler';
    type = 'mod_forum/forum_posts';

    private readonly tagHelper = inject(CoreTagHelperProvider);

    isEnabled(): boolean {
        return true;
    }

    parseContent(content: string): CoreTagFeedItem[] {
        return this.tagHelper.parseFeedContent(content);
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('@core/tag/components/feed/feed')).CoreTagFeedComponent;
    }
}
