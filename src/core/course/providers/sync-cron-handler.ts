import { inject, Service } from '@angular/core';

import { CoreCronHandler } from '@providers/cron';

import { CoreCourseSyncProvider } from './sync';

/** Sends what was done offline in courses from time to time. */
@Service()
export class CoreCourseSyncCronHandler implements CoreCronHandler {
    name = 'CoreCourseSyncCronHandler';

    private readonly sync = inject(CoreCourseSyncProvider);

    execute(siteId?: string, force?: boolean): Promise<void> {
        return this.sync.syncAllCourses(siteId, force);
    }

    getInterval(): number {
        return this.sync.syncInterval;
    }
}
