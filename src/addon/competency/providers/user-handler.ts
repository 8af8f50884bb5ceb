import { inject, Service } from '@angular/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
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
    private participantsNavEnabledCache = new Map<string, boolean>();
    /** By user. */
    private usersNavEnabledCache = new Map<number, boolean>();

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
            ? remember(this.participantsNavEnabledCache, `${courseId}.${id}`, () =>
                  this.competencies.checkUserCompetenciesInCourse(courseId, id),
              )
            : remember(this.usersNavEnabledCache, Number(id), async () => {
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

    /** What is still being asked belongs to the old answers. */
    clearUsersNavCache(): void {
        this.participantsNavEnabledCache = new Map();
        this.usersNavEnabledCache = new Map();
    }
}

/** A failure is no answer, so it is asked again. */
async function remember<Key>(answers: Map<Key, boolean>, key: Key, ask: () => Promise<boolean>): Promise<boolean> {
    const known = answers.get(key);
    if (known !== undefined) {
        return known;
    }
    const answer = await ask();
    answers.set(key, answer);

    return answer;
}
