import { Service } from '@angular/core';

import type { CoreGradesMenuItem } from './records';

/** What scripts of sites find in `CoreGradesHelperProvider` besides its own operations. */
@Service()
export class CoreGradesHelperProviderForScripts {
    getGradeLabelFromValue(grades: CoreGradesMenuItem[] | undefined, selectedValue: number | string): string {
        const value = Number(selectedValue);

        return (value > 0 && grades?.find((grade) => Number(grade.value) === value)?.label) || '';
    }

    /** 0 for a grade that is not in the menu. */
    getGradeValueFromLabel(grades: CoreGradesMenuItem[], selectedLabel: string): number | string {
        return grades.find(({ label }) => label === selectedLabel)?.value ?? 0;
    }
}
