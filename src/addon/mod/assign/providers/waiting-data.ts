import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

import { AddonModAssignOfflineProvider } from './assign-offline';
import type { AddonModAssignAssign, AddonModAssignPluginData, AddonModAssignSubmission } from './records';

/** What the plug-ins of a submission have stored of it, to be sent later. */
@Service()
export class AddonModAssignWaitingData {
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);

    /** Empty if nothing waits. Only of the user's own work something can wait; a grader must not see theirs as the student's. */
    async read({ id }: AddonModAssignAssign, submission: AddonModAssignSubmission): Promise<AddonModAssignPluginData> {
        // That of a group has no owner. One without an owner that has a blind id belongs to somebody else.
        const { userid, blindid } = submission;
        const isOwn = userid ? userid === this.sites.getCurrentSiteUserId() : !blindid;
        const waiting = isOwn ? await this.offline.getSubmission(id).catch(() => undefined) : undefined;

        return waiting?.plugindata ?? {};
    }
}
