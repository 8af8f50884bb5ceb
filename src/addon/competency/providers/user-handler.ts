import { inject, Service } from '@angular/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreUserProfileAnswers } from '@core/user/classes/profile-answers';
import type { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';
import { CoreEventsProvider } from '@providers/events';

import { AddonCompetencyProvider } from './competency';

/** Leads from a profile to what the person can do in the course, or to the person's learning plans. */
@Service()
export class AddonCompetencyUserHandler implements CoreUserProfileHandler {
    readonly name = 'AddonCompetency:learningPlan';
    readonly priority = 900;
    readonly type = CoreUserDelegate.TYPE_NEW_PAGE;

    private readonly competencies = inject(AddonCompetencyProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    /** Whether there is something to see, as the site said it: by course and user (`5.12`). */
    private readonly participantsNavEnabledCache = new CoreUserProfileAnswers<string>();
    /** By user. */
    private readonly usersNavEnabledCache = new CoreUserProfileAnswers<number>();

    constructor() {
        const events = inject(CoreEventsProvider);
        events.on(CoreEventsProvider.LOGOUT, () => this.clearUsersNavCache());
        events.on(CoreUserProvider.PROFILE_REFRESHED, () => this.clearUsersNavCache());
    }

    isEnabled(): boolean {
        return true;
    }

    isEnabledForUser({ id }: CoreUserProfile, courseId?: number): Promise<boolean> {
        return courseId
            ? this.participantsNavEnabledCache.find(`${courseId}.${id}`, () =>
                  this.competencies.checkUserCompetenciesInCourse(courseId, id),
              )
            : this.usersNavEnabledCache.find(Number(id), async () => {
                  return (await this.competencies.getLearningPlans(id)).length > 0;
              });
    }

    getDisplayData(_user: CoreUserProfile, forCourseId?: number): CoreUserProfileHandlerData {
        return {
            icon: forCourseId ? 'ribbon' : 'map',
            title: forCourseId ? 'addon.competency.competencies' : 'addon.competency.learningplans',
            class: 'addon-competency-handler',
            action: (event, navCtrl, { id: userId }, courseId = forCourseId) => {
                event.preventDefault();
                event.stopPropagation();
                void (forCourseId
                    ? this.linkHelper.goInSite(navCtrl, 'AddonCompetencyCourseCompetenciesPage', { courseId, userId })
                    : this.linkHelper.goInSite(navCtrl, 'AddonCompetencyPlanListPage', { userId }));
            },
        };
    }

    clearUsersNavCache(): void {
        this.participantsNavEnabledCache.forget();
        this.usersNavEnabledCache.forget();
    }
}
