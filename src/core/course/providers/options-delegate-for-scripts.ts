import { inject, Service } from '@angular/core';

import type { CoreCoursesOptions } from '@core/courses/providers/records';
import { CoreSitesProvider } from '@providers/sites';

import { CoreCourseOptionsDelegate, type CoreCourseOptionsHandler } from './options-delegate';
import type { CoreCourseAccess } from './records';

/** What scripts of sites find in `CoreCourseOptionsDelegate` besides its own operations. */
@Service()
export class CoreCourseOptionsDelegateForScripts {
    private readonly delegate = inject(CoreCourseOptionsDelegate);
    private readonly sites = inject(CoreSitesProvider);

    /** Gives those of the tabs. */
    async getHandlersForAccess(
        courseId: number,
        refresh: boolean,
        access: CoreCourseAccess,
        navOptions?: CoreCoursesOptions,
        admOptions?: CoreCoursesOptions,
    ): Promise<CoreCourseOptionsHandler[]> {
        const course = { id: Number(courseId), navOptions, admOptions };

        return (await this.delegate.findHandlers(course, refresh, access, this.sites.getCurrentSiteId())).tabs;
    }
}
