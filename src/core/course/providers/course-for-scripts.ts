import { inject, Service } from '@angular/core';

import type { NavController, NavParams } from '@navigation/nav-controller';
import type { CoreCoursesAnyCourse } from '@core/courses/providers/records';

import { CoreCourseOpening } from '../opening/opening';

/** What scripts of sites find in `CoreCourseProvider` besides its own operations. */
@Service()
export class CoreCourseProviderForScripts {
    private readonly opening = inject(CoreCourseOpening);

    openCourse(navCtrl: NavController | undefined, course: CoreCoursesAnyCourse, params?: NavParams): Promise<void> {
        return this.opening.openCourse(navCtrl, course, params);
    }
}
