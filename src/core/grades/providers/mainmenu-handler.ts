import { inject, Service } from '@angular/core';

import { CoreMainMenuHandler, CoreMainMenuHandlerData } from '@core/mainmenu/providers/delegate';

import { CoreGradesProvider } from './grades';

/** The entry of the main menu for the grades in all courses. */
@Service()
export class CoreGradesMainMenuHandler implements CoreMainMenuHandler {
    readonly name = 'CoreGrades';
    readonly priority = 600;

    private readonly grades = inject(CoreGradesProvider);

    isEnabled(): Promise<boolean> {
        return this.grades.isCourseGradesEnabled();
    }

    getDisplayData(): CoreMainMenuHandlerData {
        return {
            icon: 'stats',
            title: 'core.grades.grades',
            page: 'CoreGradesCoursesPage',
            class: 'core-grades-coursesgrades-handler',
        };
    }
}
