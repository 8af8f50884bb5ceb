import { Service, Type } from '@angular/core';

import { AddonModWorkshopBaseStrategyHandler, readNumber } from '../../../classes/base-strategy-handler';

/** Reviewers choose the level of each criterion that fits. */
@Service()
export class AddonModWorkshopAssessmentStrategyRubricHandler extends AddonModWorkshopBaseStrategyHandler {
    readonly name = 'AddonModWorkshopAssessmentStrategyRubric';
    readonly strategyName = 'rubric';
    protected readonly fields = [
        { name: 'chosenlevelid', read: readNumber, missing: 'addon.mod_workshop_assessment_rubric.mustchooseone' },
    ];

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/rubric')).AddonModWorkshopAssessmentStrategyRubricComponent;
    }
}
