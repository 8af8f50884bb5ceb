import { Service } from '@angular/core';

import { CoreTagFeedAreaHandler } from '@core/tag/classes/feed-area-handler';

/** Lists the entries that carry a tag. */
@Service()
export class AddonModGlossaryTagAreaHandler extends CoreTagFeedAreaHandler {
    override readonly name = 'AddonModGlossaryTagAreaHandler';
    override readonly type = 'mod_glossary/glossary_entries';
}
