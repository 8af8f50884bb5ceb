import { inject, Type } from '@angular/core';

import { CoreTagAreaHandler } from '../providers/area-delegate';
import { CoreTagFeedItem, CoreTagHelperProvider } from '../providers/tag-helper';

/** Base of the handlers of things that sites list in their usual way, with a heading, a link and a few lines. */
export abstract class CoreTagFeedAreaHandler implements CoreTagAreaHandler<CoreTagFeedItem> {
    abstract name: string;
    abstract type: string;

    protected readonly tagHelper = inject(CoreTagHelperProvider);

    isEnabled(): boolean | Promise<boolean> {
        return true;
    }

    parseContent(content: string): CoreTagFeedItem[] | Promise<CoreTagFeedItem[]> {
        return this.tagHelper.parseFeedContent(content);
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/feed/feed')).CoreTagFeedComponent;
    }
}
