import { Service } from '@angular/core';

import { CoreTagFeedAreaHandler } from '@core/tag/classes/feed-area-handler';

/** Lists the pages that carry a tag. */
@Service()
export class AddonModWikiTagAreaHandler extends CoreTagFeedAreaHandler {
    override readonly name = 'AddonModWikiTagAreaHandler';
    override readonly type = 'mod_wiki/wiki_pages';
}
