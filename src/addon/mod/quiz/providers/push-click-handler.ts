import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreCourseNavigation } from '@core/course/opening/navigation';
import {
    CorePushNotificationsClickHandler,
    CorePushNotificationsNotificationData,
} from '@core/pushnotifications/providers/delegate';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModQuizProvider } from './quiz';
import { AddonModQuizHelperProvider } from './quiz-helper';

/** Opens the quiz or the attempt of a notification. */
@Service()
export class AddonModQuizPushClickHandler implements CorePushNotificationsClickHandler {
    readonly name = 'AddonModQuizPushClickHandler';
    readonly priority = 200;
    readonly featureName = 'CoreCourseModuleDelegate_AddonModQuiz';

    private static readonly SUPPORTED_NAMES = ['submission', 'confirmation', 'attempt_overdue'];

    private readonly courseNavigation = inject(CoreCourseNavigation);
    private readonly helper = inject(AddonModQuizHelperProvider);
    private readonly quizzes = inject(AddonModQuizProvider);
    private readonly urls = inject(CoreUrlUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);

    handles({ notif, brelvocomponent, name = '' }: CorePushNotificationsNotificationData): boolean {
        return (
            this.utils.isTrueOrOne(notif) &&
            brelvocomponent === 'mod_quiz' &&
            AddonModQuizPushClickHandler.SUPPORTED_NAMES.includes(name)
        );
    }

    async handleClick(notification: CorePushNotificationsNotificationData, nav?: NavController): Promise<void> {
        const { contexturl = '', courseid, customdata, name, site } = notification;
        const { attempt, id, page } = this.urls.extractUrlParams(contexturl);
        if (name === 'submission') {
            const quizId = Number(customdata?.['instance']);
            await this.helper.handleReviewLink(nav, Number(attempt), Number(page), Number(courseid), quizId, site);

            return;
        }
        const moduleId = Number(id);
        // What is stored was read before that happened.
        await this.utils.ignoreErrors(this.quizzes.invalidateContent(moduleId, Number(courseid), site));
        await this.courseNavigation.navigateToModule(moduleId, { siteId: site, courseId: Number(courseid), navCtrl: nav });
    }
}
