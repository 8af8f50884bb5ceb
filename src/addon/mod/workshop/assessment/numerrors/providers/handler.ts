import { Service, Type } from '@angular/core';

import { AddonModWorkshopBaseStrategyHandler, COMMENT_FIELD } from '../../../classes/base-strategy-handler';

/** Reviewers say of each criterion whether it is met, and may write something. */
@Service()
export class AddonModWorkshopAssessmentStrategyNumErrorsHandler extends AddonModWorkshopBaseStrategyHandler {
    readonly name = 'AddonModWorkshopAssessmentStrategyNumErrors';
    readonly strategyName = 'numerrors';
    protected readonly fields = [
        {
            name: 'grade',
            read: (value: unknown) => [-1, 1].find((grade) => grade === Number(value)),
            missing: 'core.required',
        },
        COMMENT_FIELD,
    ];
    protected override readonly hasWeights = true;

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/numerrors')).AddonModWorkshopAssessmentStrategyNumErrorsComponent;
    }
}
