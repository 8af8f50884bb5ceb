import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreGradesProvider } from '@core/grades/providers/grades';
import { CoreGradesHelperProvider } from '@core/grades/providers/grades-helper';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';

/** Opens the grade of an essay that a teacher has read. */
@Service()
export class AddonModLessonPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonModLessonPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModLesson';

    private readonly grades = inject(CoreGradesProvider);
    private readonly gradesHelper = inject(CoreGradesHelperProvider);
    private readonly utils = inject(CoreUtilsProvider);

    async handles({ brelvocomponent, courseid, name, notif, site }: CorePushNotificationsNotificationData): Promise<boolean> {
        return (
            this.utils.isTrueOrOne(notif) &&
            brelvocomponent === 'mod_lesson' &&
            name === 'graded_essay' &&
            (await this.grades.isPluginEnabledForCourse(Number(courseid), site))
        );
    }

    handleClick({ courseid, customdata, site }: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        const moduleId = Number(customdata?.['cmid']) || undefined;

        return this.gradesHelper.goToGrades(Number(courseid), undefined, moduleId, nav, site);
    }
}
