import { inject, Service } from '@angular/core';

import { CoreUserProfileAnswers } from '@core/user/classes/profile-answers';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';
import { CoreEventsProvider } from '@providers/events';

import { AddonCourseCompletionProvider } from './coursecompletion';

/** The entry of a profile for how far the person is with a course. */
@Service()
export class AddonCourseCompletionUserHandler implements CoreUserProfileHandler {
    readonly name = 'AddonCourseCompletion';
    readonly priority = 200;
    readonly type = CoreUserDelegate.TYPE_NEW_PAGE;

    /** By user and course, as the site said. */
    private readonly enabledCache = new CoreUserProfileAnswers<string>();
    private readonly completion = inject(AddonCourseCompletionProvider);

    constructor() {
        const events = inject(CoreEventsProvider);
        events.on(CoreEventsProvider.LOGOUT, () => this.enabledCache.forget());
        events.on(CoreUserProvider.PROFILE_REFRESHED, ({ userId, courseId }) =>
            this.enabledCache.forget(getKey(userId, courseId)),
        );
    }

    isEnabled(): boolean {
        return this.completion.isPluginViewEnabled();
    }

    async isEnabledForUser({ id }: CoreUserProfile, courseId?: number): Promise<boolean> {
        // Managers need not be enrolled: then only the site's report itself tells.
        if (!courseId || !(await this.completion.isPluginViewEnabledForCourse(courseId).catch(() => true))) {
            return false;
        }

        // The profile shows its other entries meanwhile.
        return this.enabledCache.find(getKey(id, courseId), () => this.completion.findOutIfVisible(courseId, id, true));
    }

    getDisplayData(): CoreUserProfileHandlerData {
        return {
            icon: 'checkbox-outline',
            title: 'addon.coursecompletion.coursecompletion',
            class: 'addon-coursecompletion-handler',
            action: (event, navCtrl, { id }, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                void navCtrl.push('AddonCourseCompletionReportPage', { courseId: courseId!, userId: id });
            },
        };
    }
}

function getKey(userId: number, courseId?: number): string {
    return `${userId}-${courseId}`;
}
