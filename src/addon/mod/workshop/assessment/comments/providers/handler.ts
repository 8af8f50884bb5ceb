import { Service, Type } from '@angular/core';

import { AddonModWorkshopBaseStrategyHandler, COMMENT_FIELD } from '../../../classes/base-strategy-handler';

/** Reviewers write something about each criterion, and give no grade. */
@Service()
export class AddonModWorkshopAssessmentStrategyCommentsHandler extends AddonModWorkshopBaseStrategyHandler {
    readonly name = 'AddonModWorkshopAssessmentStrategyComments';
    readonly strategyName = 'comments';
    protected readonly fields = [{ ...COMMENT_FIELD, missing: 'core.err_required' }];

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/comments')).AddonModWorkshopAssessmentStrategyCommentsComponent;
    }
}
