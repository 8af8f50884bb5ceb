import { inject, Service } from '@angular/core';

import { type CoreCourseManualCompletionEntry, CoreCourseOfflineProvider } from './offline';

/** What scripts of sites find in `CoreCourseOfflineProvider` besides its own operations. */
@Service()
export class CoreCourseOfflineProviderForScripts {
    private readonly service = inject(CoreCourseOfflineProvider);

    getAllManualCompletions(siteId?: string): Promise<CoreCourseManualCompletionEntry[]> {
        return this.service.marks.getAll({}, siteId);
    }

    deleteManualCompletion(moduleId: number, siteId?: string): Promise<void> {
        return this.service.marks.delete({ cmid: moduleId }, siteId);
    }
}
