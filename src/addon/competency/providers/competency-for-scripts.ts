import { inject, Service } from '@angular/core';

import { AddonCompetencyProvider } from './competency';

/** What scripts of sites find in `AddonCompetencyProvider` besides its own operations. */
@Service()
export class AddonCompetencyProviderForScripts {
    private readonly service = inject(AddonCompetencyProvider);

    /** Whether there is something of a user to see in a course. Never fails. */
    async canViewUserCompetenciesInCourse(courseId: number, userId?: number, siteId?: string): Promise<boolean> {
        try {
            return await this.service.checkUserCompetenciesInCourse(courseId, userId, siteId);
        } catch {
            return false;
        }
    }
}
