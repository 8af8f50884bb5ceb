import { inject, Service } from '@angular/core';
import { Platform } from '@ionic/angular/platform';

import { CoreEventsProvider } from '@providers/events';
import { CoreSitesProvider } from '@providers/sites';
import { CoreConcernedAnswersProvider } from '@providers/site/concerned';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModAssignProvider } from './assign';
import type { AddonModAssignAssign } from './records';
import { isBlindMarking } from './statuses';

/** Leads graders to the site's own page, where work is graded for which the app has no form, and shows what they have done there. */
@Service()
export class AddonModAssignSiteGrading {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly concerned = inject(CoreConcernedAnswersProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    /** What was opened there, by account and assignment. Nobody knows when graders are done, so each return may bring grades. */
    private readonly opened = new Map<string, { assign: AddonModAssignAssign; siteId: string }>();

    constructor() {
        inject(Platform).resume.subscribe(() =>
            this.opened.forEach(({ assign, siteId }) => void this.utils.ignoreErrors(this.readAnew(assign, siteId))),
        );
    }

    /** @param userId Of the student, or the blind id. */
    async open(assign: AddonModAssignAssign, userId: number, siteId: string): Promise<void> {
        const place = isBlindMarking(assign) ? 'action=grading' : `action=grader&userid=${userId}`;
        const site = await this.sites.getSite(siteId);
        await site.openInBrowserWithAutoLogin(`${site.getURL()}/mod/assign/view.php?id=${assign.cmid}&${place}`);
        this.opened.set(`${siteId}#${assign.id}`, { assign, siteId });
    }

    /** They may have gone on to other students there. */
    private async readAnew({ course, id }: AddonModAssignAssign, siteId: string): Promise<void> {
        const cacheKeys = [this.assignments.getAnswersKey(id)];
        await this.concerned.makeOld({ courseId: course, cacheKeys }, siteId);
        this.events.trigger(CoreEventsProvider.ANSWERS_OUTDATED, { cacheKeys }, siteId);
    }
}
