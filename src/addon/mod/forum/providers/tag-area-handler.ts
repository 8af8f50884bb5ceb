import { Service } from '@angular/core';

import { CoreTagFeedAreaHandler } from '@core/tag/classes/feed-area-handler';

/** Lists the posts that carry a tag. */
@Service()
export class AddonModForumTagAreaHandler extends CoreTagFeedAreaHandler {
    override readonly name = 'AddonModForumTagAreaHandler';
    override readonly type = 'mod_forum/forum_posts';
}
