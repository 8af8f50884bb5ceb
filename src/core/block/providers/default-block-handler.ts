import { Service } from '@angular/core';

import { CoreBlockBaseHandler } from '../classes/base-block-handler';

/** Answers for the blocks that the app cannot show: they are left out. */
@Service()
export class CoreBlockDefaultHandler extends CoreBlockBaseHandler {
    override name = 'CoreBlockDefault';
    override blockName = 'default';
}
