import { Injector, Type } from '@angular/core';

import type { CoreDelegateHandler } from '@providers/delegate';

import type { AddonModWorkshopForm, AddonModWorkshopInputData } from '../providers/records';

/** What a reviewer has entered for one criterion. The form's component changes it in place. */
export type AddonModWorkshopValues = Record<string, unknown>;

/** Texts that say what is wrong, by the names of the fields: `grade_0`, `feedbackauthor`. */
export type AddonModWorkshopFieldErrors = Record<string, string>;

/** Knows one way in which works are judged. */
export interface AddonModWorkshopAssessmentStrategyHandler extends CoreDelegateHandler {
    /** The `strategy` of workshops. */
    strategyName: string;

    /** Shows the criteria, and lets the reviewer judge. It extends `AddonModWorkshopAssessmentStrategyComponentBase`. */
    getComponent(injector: Injector): Type<unknown> | Promise<Type<unknown>>;

    /** What the form holds, by criterion. It also adds to the form what the component shows. */
    getOriginalValues(form: AddonModWorkshopForm, workshopId: number): Promise<AddonModWorkshopValues[]>;

    hasDataChanged(originalValues: AddonModWorkshopValues[], currentValues: AddonModWorkshopValues[]): boolean;

    /** What the site gets. Fails with `AddonModWorkshopFieldErrors` if something is missing. */
    prepareAssessmentData(
        currentValues: AddonModWorkshopValues[],
        form: AddonModWorkshopForm,
    ): Promise<AddonModWorkshopInputData>;
}
