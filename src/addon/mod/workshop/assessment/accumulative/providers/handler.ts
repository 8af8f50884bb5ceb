import { inject, Service, Type } from '@angular/core';

import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';

import { AddonModWorkshopBaseStrategyHandler, COMMENT_FIELD, readNumber } from '../../../classes/base-strategy-handler';
import type { AddonModWorkshopForm, AddonModWorkshopFormField } from '../../../providers/records';
import type { AddonModWorkshopValues } from '../../../classes/strategy-handler';

/** Reviewers give points, or a word of a scale, for each criterion, and may write something. */
@Service()
export class AddonModWorkshopAssessmentStrategyAccumulativeHandler extends AddonModWorkshopBaseStrategyHandler {
    readonly name = 'AddonModWorkshopAssessmentStrategyAccumulative';
    readonly strategyName = 'accumulative';
    protected readonly fields = [
        { name: 'grade', read: readNumber, missing: 'addon.mod_workshop_assessment_accumulative.mustchoosegrade' },
        COMMENT_FIELD,
    ];
    protected override readonly hasWeights = true;

    private readonly grades = inject(CoreGradesHelperProvider);

    override async getOriginalValues(form: AddonModWorkshopForm): Promise<AddonModWorkshopValues[]> {
        const values = await super.getOriginalValues(form);
        const label: string = this.translate.instant('core.choosedots');
        for (const field of form.fields.filter(Boolean)) {
            const type = parseInt(String(field['grade']), 10);
            const scale =
                type < 0 ? form.dimensionsinfo?.find(({ id }) => String(id) === String(field['dimensionid']))?.scale : undefined;
            field['grades'] = await this.grades.makeGradesMenu(type, undefined, label, -1, scale);
        }

        return values;
    }

    protected override getValues(current: AddonModWorkshopFormField): AddonModWorkshopValues {
        return { ...super.getValues(current), grade: readNumber(current['grade']) ?? -1 };
    }

    async getComponent(): Promise<Type<unknown>> {
        return (await import('../components/accumulative')).AddonModWorkshopAssessmentStrategyAccumulativeComponent;
    }
}
