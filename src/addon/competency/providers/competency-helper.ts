import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSitesProvider } from '@providers/sites';

import { AddonCompetencyProvider } from './competency';

/** Whose competencies a screen shows; `true` stands for the picture of those who have none. */
export type AddonCompetencyProfile = Omit<CoreUserProfile, 'profileimageurl'> & { profileimageurl: string | true };

const REVIEW_STATUSES: Record<number, string> = {
    [AddonCompetencyProvider.REVIEW_STATUS_IDLE]: 'idle',
    [AddonCompetencyProvider.REVIEW_STATUS_WAITING_FOR_REVIEW]: 'waitingforreview',
    [AddonCompetencyProvider.REVIEW_STATUS_IN_REVIEW]: 'inreview',
};

const PLAN_STATUSES: Record<number, string> = {
    [AddonCompetencyProvider.STATUS_DRAFT]: 'draft',
    [AddonCompetencyProvider.STATUS_ACTIVE]: 'active',
    [AddonCompetencyProvider.STATUS_COMPLETE]: 'complete',
    [AddonCompetencyProvider.STATUS_WAITING_FOR_REVIEW]: 'waitingforreview',
    [AddonCompetencyProvider.STATUS_IN_REVIEW]: 'inreview',
};

/** What the screens of competencies have in common. */
@Service()
export class AddonCompetencyHelperProvider {
    private readonly sites = inject(CoreSitesProvider);
    private readonly translate = inject(TranslateService);
    private readonly users = inject(CoreUserProvider);

    /** Whom a screen has to name: nobody where it shows the current user. */
    async getProfile(userId?: number, siteId?: string): Promise<AddonCompetencyProfile | false> {
        if (!userId || Number(userId) === this.sites.getCurrentSiteUserId()) {
            return false;
        }
        const user = await this.users.getProfile(userId, undefined, true, siteId);

        return { ...user, profileimageurl: user.profileimageurl || true };
    }

    getCompetencyStatusName(status: number): string {
        return this.getName('usercompetencystatus_', REVIEW_STATUSES[status], status);
    }

    getPlanStatusName(status: number): string {
        return this.getName('planstatus', PLAN_STATUSES[status], status);
    }

    private getName(prefix: string, name: string | undefined, status: number): string {
        return name ? this.translate.instant(`addon.competency.${prefix}${name}`) : String(status);
    }
}
