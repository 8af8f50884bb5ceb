import { inject, Service, Type } from '@angular/core';

import { CoreTagAreaHandler } from '@core/tag/providers/area-delegate';
import { CoreTagFeedItem, CoreTagHelperProvider } from '@core/tag/providers/tag-helper';

/** Lists the activities that carry a tag. */
@Service()
export class CoreCourseModulesTagAreaHandler implements CoreTagAreaHandler<CoreTagFeedItem> {
    name = 'CoreCourseModulesTagAreaHandler';
    type = 'core/course_modules';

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
