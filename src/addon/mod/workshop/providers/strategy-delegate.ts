import { Injector, Service, Type } from '@angular/core';

import { CoreDelegate } from '@providers/delegate';

import type { AddonModWorkshopAssessmentStrategyHandler, AddonModWorkshopValues } from '../classes/strategy-handler';
import type { AddonModWorkshopData, AddonModWorkshopForm, AddonModWorkshopInputData } from './records';

/** Knows the ways in which works are judged, and asks the handler of each. */
@Service()
export class AddonWorkshopAssessmentStrategyDelegate extends CoreDelegate<AddonModWorkshopAssessmentStrategyHandler> {
    protected override readonly handlerNameProperty = 'strategyName';

    constructor() {
        super('AddonWorkshopAssessmentStrategyDelegate');
    }

    /** Gives nothing for a strategy that the app does not know. */
    async getComponentForPlugin(injector: Injector, workshopStrategy: string): Promise<Type<unknown> | undefined> {
        return this.executeFunctionOnEnabled(workshopStrategy, 'getComponent', [injector]);
    }

    /** The account on screen may be another one, or none. */
    async getOriginalValues(
        workshopStrategy: string,
        form: AddonModWorkshopForm,
        workshopId: number,
    ): Promise<AddonModWorkshopValues[]> {
        return (await this.executeFunction(workshopStrategy, 'getOriginalValues', [form, workshopId])) ?? [];
    }

    hasDataChanged(
        { strategy }: AddonModWorkshopData,
        originalValues: AddonModWorkshopValues[],
        currentValues: AddonModWorkshopValues[],
    ): boolean {
        return !!this.executeFunctionOnEnabled(strategy, 'hasDataChanged', [originalValues, currentValues]);
    }

    /** Fails with the errors of the fields, as the handler gives them. */
    async prepareAssessmentData(
        workshopStrategy: string,
        currentValues: AddonModWorkshopValues[],
        form: AddonModWorkshopForm,
    ): Promise<AddonModWorkshopInputData | undefined> {
        return this.executeFunctionOnEnabled(workshopStrategy, 'prepareAssessmentData', [currentValues, form]);
    }
}
