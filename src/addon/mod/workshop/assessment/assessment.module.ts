import { inject, NgModule } from '@angular/core';

import { AddonWorkshopAssessmentStrategyDelegate } from '../providers/strategy-delegate';
import { AddonModWorkshopAssessmentStrategyAccumulativeHandler } from './accumulative/providers/handler';
import { AddonModWorkshopAssessmentStrategyCommentsHandler } from './comments/providers/handler';
import { AddonModWorkshopAssessmentStrategyNumErrorsHandler } from './numerrors/providers/handler';
import { AddonModWorkshopAssessmentStrategyRubricHandler } from './rubric/providers/handler';

/** The ways to judge works that the app brings. */
@NgModule()
export class AddonModWorkshopAssessmentStrategyModule {
    constructor() {
        const delegate = inject(AddonWorkshopAssessmentStrategyDelegate);
        delegate.registerHandler(inject(AddonModWorkshopAssessmentStrategyAccumulativeHandler));
        delegate.registerHandler(inject(AddonModWorkshopAssessmentStrategyCommentsHandler));
        delegate.registerHandler(inject(AddonModWorkshopAssessmentStrategyNumErrorsHandler));
        delegate.registerHandler(inject(AddonModWorkshopAssessmentStrategyRubricHandler));
    }
}
