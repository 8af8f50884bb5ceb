import { Injector } from '@angular/core';

import type { CoreBlockHandler } from '../providers/delegate';
import { CoreBlockHandlerData, CoreCourseBlock } from '../providers/records';

/** What block handlers have in common. A block says its names and how it is shown. */
export class CoreBlockBaseHandler implements CoreBlockHandler {
    name = 'CoreBlockBase';
    blockName = 'base';

    isEnabled(): boolean | Promise<boolean> {
        return true;
    }

    getDisplayData(
        _injector: Injector,
        _block: CoreCourseBlock,
        _contextLevel: string,
        _instanceId: number,
    ): CoreBlockHandlerData | undefined | Promise<CoreBlockHandlerData | undefined> {
        return undefined;
    }
}
