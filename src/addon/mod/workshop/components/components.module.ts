import {
    AddonModWorkshopAssessmentForTemplatesComponent,
    AddonModWorkshopAssessmentStrategyForTemplatesComponent,
    AddonModWorkshopSubmissionForTemplatesComponent,
} from './for-templates/for-templates';
import { AddonModWorkshopIndexComponent } from './index/index';

/** What templates of sites may show of workshops. */
export const AddonModWorkshopComponentsModule = [
    AddonModWorkshopIndexComponent,
    AddonModWorkshopSubmissionForTemplatesComponent,
    AddonModWorkshopAssessmentForTemplatesComponent,
    AddonModWorkshopAssessmentStrategyForTemplatesComponent,
] as const;
