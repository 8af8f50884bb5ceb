import { inject, Service } from '@angular/core';

import { CoreCourseSyncProvider, type CoreCourseSyncResult } from './sync';

/** What scripts of sites find in `CoreCourseSyncProvider` besides its own operations. */
@Service()
export class CoreCourseSyncProviderForScripts {
    private readonly service = inject(CoreCourseSyncProvider);

    /** Sends what waits in one account, or in all that are logged in. */
    syncAllCourses(siteId?: string, force = false): Promise<void> {
        return this.service.syncOnSites('courses', (id, forced) => this.service.syncAllCoursesFunc(id, forced), [force], siteId);
    }

    /** Marks are few and small, so there is no time to wait between two synchronisations. */
    syncCourseIfNeeded(courseId: number, siteId?: string): Promise<CoreCourseSyncResult> {
        return this.service.syncCourse(courseId, siteId);
    }
}
