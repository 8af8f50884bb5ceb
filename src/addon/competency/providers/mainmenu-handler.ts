import { inject, Service } from '@angular/core';

import { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';

import { AddonCompetencyProvider } from './competency';

/** Leads to one's own learning plans, for those who have some. */
@Service()
export class AddonCompetencyMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'AddonCompetency';
    readonly priority = 500;

    private readonly competencies = inject(AddonCompetencyProvider);

    async isEnabled(): Promise<boolean> {
        return (await this.competencies.getLearningPlans()).length > 0;
    }

    getDisplayData(): CoreMainMenuHandlerData {
        return {
            icon: 'map',
            title: 'addon.competency.myplans',
            page: 'AddonCompetencyPlanListPage',
            class: 'addon-competency-handler',
        };
    }
}
