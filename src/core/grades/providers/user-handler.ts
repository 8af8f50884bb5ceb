import { inject, Service } from '@angular/core';

import { CoreContentLinksHelperProvider } from '@core/contentlinks/providers/contentlinks-helper';
import { CoreUserProfileAnswers } from '@core/user/classes/profile-answers';
import { CoreUserProfile } from '@core/user/providers/records';
import { CoreUserDelegate, CoreUserProfileHandler, CoreUserProfileHandlerData } from '@core/user/providers/user-delegate';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { CoreGradesProvider } from './grades';

/** The entry of a profile for the person's grades in a course. */
@Service()
export class CoreGradesUserHandler implements CoreUserProfileHandler {
    readonly name = 'CoreGrades:viewGrades';
    readonly priority = 400;
    readonly type = CoreUserDelegate.TYPE_NEW_PAGE;

    /** Whose grades the user may see, as the site said. */
    private readonly viewGradesEnabledCache = new CoreUserProfileAnswers<string>();
    private readonly grades = inject(CoreGradesProvider);
    private readonly linkHelper = inject(CoreContentLinksHelperProvider);
    private readonly utils = inject(CoreUtilsProvider);

    isEnabled(): boolean {
        return true;
    }

    async isEnabledForUser({ id }: CoreUserProfile, courseId?: number): Promise<boolean> {
        if (!courseId) {
            return false;
        }

        return this.viewGradesEnabledCache.find(this.getCacheKey(courseId, id), () => this.findOutIfVisible(courseId, id));
    }

    getDisplayData(): CoreUserProfileHandlerData {
        return {
            icon: 'stats',
            title: 'core.grades.grades',
            class: 'core-grades-user-handler',
            action: (event, navCtrl, { id }, courseId) => {
                event.preventDefault();
                event.stopPropagation();
                void this.linkHelper.goInSite(navCtrl, 'CoreGradesCoursePage', { courseId, userId: id });
            },
        };
    }

    /** Forgets the answer for one user in one course, or all of them. */
    clearViewGradesCache(courseId?: number, userId?: number): void {
        this.viewGradesEnabledCache.forget(courseId && userId ? this.getCacheKey(courseId, userId) : undefined);
    }

    getCacheKey(courseId: number, userId: number): string {
        return `${courseId}#${userId}`;
    }

    private async findOutIfVisible(courseId: number, userId: number): Promise<boolean | undefined> {
        // Managers need not be enrolled: then only the grades themselves tell.
        if (!(await this.grades.isPluginEnabledForCourse(courseId).catch(() => true))) {
            return undefined;
        }
        try {
            await this.grades.getCourseGradesTable(courseId, userId);

            return true;
        } catch (error) {
            // Without a connection nobody knows: the next time it may be there.
            return this.utils.isWebServiceError(error) ? false : undefined;
        }
    }
}
