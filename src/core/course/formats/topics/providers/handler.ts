import { Service } from '@angular/core';

import { CoreCourseFormatHandler } from '../../../providers/format-delegate';

/** Courses by topic. They are shown as courses are by default. */
@Service()
export class CoreCourseFormatTopicsHandler implements CoreCourseFormatHandler {
    name = 'CoreCourseFormatTopics';
    format = 'topics';

    isEnabled(): boolean {
        return true;
    }
}
