import { computed, Directive, input } from '@angular/core';

import type { AddonModWorkshopAssessment, AddonModWorkshopForm } from '../providers/records';
import type { AddonModWorkshopFieldErrors, AddonModWorkshopValues } from './strategy-handler';

/** An assessment with its form. */
export type AddonModWorkshopAssessmentWithForm = AddonModWorkshopAssessment & { form: AddonModWorkshopForm };

/** What the component of every strategy is given. */
@Directive()
export abstract class AddonModWorkshopAssessmentStrategyComponentBase {
    readonly workshopId = input.required<number>();
    readonly assessment = input.required<AddonModWorkshopAssessmentWithForm>();
    /** Whether the user assesses; otherwise the form only shows what somebody found. */
    readonly edit = input(false);
    /** What is entered, by criterion, to be changed in place. */
    readonly selectedValues = input<AddonModWorkshopValues[]>([]);
    readonly fieldErrors = input<AddonModWorkshopFieldErrors>({});
    readonly strategy = input('');
    /** Id of the course module. */
    readonly moduleId = input.required<number>();
    readonly courseId = input<number>();

    /** Sites may tell of more criteria than they use. */
    protected readonly criteria = computed(() => {
        const { fields, dimenssionscount } = this.assessment().form;

        return fields.slice(0, dimenssionscount).filter(Boolean);
    });
}
