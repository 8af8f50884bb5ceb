import { Service } from '@angular/core';

import { CoreTagFeedAreaHandler } from '@core/tag/classes/feed-area-handler';

/** Lists the entries that carry a tag. */
@Service()
export class AddonModDataTagAreaHandler extends CoreTagFeedAreaHandler {
    override readonly name = 'AddonModDataTagAreaHandler';
    override readonly type = 'mod_data/data_records';
}
