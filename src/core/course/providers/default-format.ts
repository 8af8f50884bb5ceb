import { Service } from '@angular/core';

import type { NavController, NavParams } from '@app/nav/nav-controller';
import { CoreCoursesAnyCourse } from '@core/courses/providers/records';
import { CoreLoginHelper } from '@core/login/providers/helper';

import type { CoreCourseFormatHandler } from './format-delegate';

/** Shows the courses whose format has no handler of its own. */
@Service()
export class CoreCourseFormatDefaultHandler implements CoreCourseFormatHandler {
    name = 'CoreCourseFormatDefault';
    format = 'default';

    isEnabled(): boolean {
        return true;
    }

    async openCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void> {
        const pageParams = { ...params, course };
        if (!navCtrl) {
            return CoreLoginHelper.instance.redirect('CoreCourseSectionPage', pageParams);
        }
        // Whoever opens the course need not wait until the page has come in.
        void navCtrl.push('CoreCourseSectionPage', pageParams);
    }
}
