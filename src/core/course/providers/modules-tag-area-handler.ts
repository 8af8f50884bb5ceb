import { Service } from '@angular/core';

import { CoreTagFeedAreaHandler } from '@core/tag/classes/feed-area-handler';

/** Lists the activities that carry a tag. */
@Service()
export class CoreCourseModulesTagAreaHandler extends CoreTagFeedAreaHandler {
    override readonly name = 'CoreCourseModulesTagAreaHandler';
    override readonly type = 'core/course_modules';
}
