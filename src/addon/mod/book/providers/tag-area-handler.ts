import { inject, Service } from '@angular/core';

import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreTagFeedAreaHandler } from '@core/tag/classes/feed-area-handler';
import { CoreTagFeedItem } from '@core/tag/providers/tag-helper';
import { CoreUrlUtilsProvider } from '@providers/utils/url';

import { AddonModBookProvider } from './book';

/** Lists the chapters that carry a tag. */
@Service()
export class AddonModBookTagAreaHandler extends CoreTagFeedAreaHandler {
    override readonly name = 'AddonModBookTagAreaHandler';
    override readonly type = 'mod_book/book_chapters';

    private readonly books = inject(AddonModBookProvider);
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);

    override isEnabled(): Promise<boolean> {
        return this.books.isPluginEnabled();
    }

    override async parseContent(content: string): Promise<CoreTagFeedItem[]> {
        return Promise.all(this.tagHelper.parseFeedContent(content).map((item) => this.nameModule(item)));
    }

    /** Adds the id of the course module to addresses that name only the book. */
    private async nameModule(item: CoreTagFeedItem): Promise<CoreTagFeedItem> {
        const { b: bookId, id } = this.urlUtils.extractUrlParams(item.url);
        if (!bookId || id) {
            return item;
        }
        try {
            const module = await this.courseProvider.getModuleBasicInfoByInstance(parseInt(bookId, 10), 'book');

            return { ...item, url: `${item.url}&id=${module.id}` };
        } catch {
            // The link works without it too.
            return item;
        }
    }
}
