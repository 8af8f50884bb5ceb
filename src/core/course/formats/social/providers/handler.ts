import { Service } from '@angular/core';

import { CoreCourseFormatSingleActivityHandler } from '../../singleactivity/providers/handler';

/** Courses around one forum. They are shown like any course of one activity. */
@Service()
export class CoreCourseFormatSocialHandler extends CoreCourseFormatSingleActivityHandler {
    override name = 'CoreCourseFormatSocial';
    override format = 'social';
}
