import { inject, Service } from '@angular/core';

import { AddonModAssignProvider } from './assign';
import { AddonModAssignOfflineProvider } from './assign-offline';

/** What scripts of sites find in `AddonModAssignProvider` in another form than the app. */
@Service()
export class AddonModAssignProviderForScripts {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);

    /** @param forceOffline Whether it is to wait for the next synchronisation, also with a connection. */
    async submitForGrading(
        assignId: number,
        courseId: number,
        isStatementAccepted: boolean,
        timemodified: number,
        forceOffline = false,
        siteId?: string,
    ): Promise<boolean> {
        if (!forceOffline) {
            return this.assignments.submitForGrading(assignId, courseId, isStatementAccepted, timemodified, siteId);
        }
        await this.offline.markSubmitted(assignId, courseId, true, isStatementAccepted, timemodified, undefined, siteId);

        return false;
    }
}
