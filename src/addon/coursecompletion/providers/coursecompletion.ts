import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCoursesProvider } from '@core/courses/providers/courses';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { CoreSitesReadingStrategy } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';

export interface AddonCourseCompletionCriterion {
    /** 1 when the user marks the course complete. */
    type: number;
    title?: string;
    status?: string;
    complete: boolean;
    /** 0 until then. */
    timecompleted?: number | null;
    /** Each is HTML. */
    details?: { type: string; criteria: string; requirement: string; status: string };
}

export interface AddonCourseCompletionStatus {
    completed: boolean;
    /** 1 when all criteria have to be met, 2 when any will do. */
    aggregation?: number;
    completions: AddonCourseCompletionCriterion[];
}

/** Reads how far a user is with a whole course. */
@Service()
export class AddonCourseCompletionProvider {
    static readonly ROOT_CACHE_KEY = 'bvaCourseCompletion:';
    /** The type of the criterion that the user meets by saying so. */
    static readonly SELF_COMPLETION = 1;

    private readonly courses = inject(CoreCoursesProvider);
    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonCourseCompletionProvider');
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    isPluginViewEnabled(): boolean {
        return this.sites.isLoggedIn();
    }

    /** Whether a course has anything to be completed. */
    async isPluginViewEnabledForCourse(courseId?: number, preferCache = true): Promise<boolean> {
        if (!courseId) {
            throw new CoreError();
        }
        const { enablecompletion, completionhascriteria } = await this.courses.getUserCourse(courseId, preferCache);

        return !this.utils.isFalseOrZero(enablecompletion) && !this.utils.isFalseOrZero(completionhascriteria);
    }

    /** Whether the current user may see how far somebody is in a course. Never fails. */
    async isPluginViewEnabledForUser(courseId: number, userId?: number): Promise<boolean> {
        return !!(await this.findOutIfVisible(courseId, userId));
    }

    /**
     * The same, but undefined while it cannot be known. Never fails.
     *
     * @param isPatient Whether to wait for a slow site where nothing is stored.
     */
    async findOutIfVisible(courseId: number, userId?: number, isPatient = false): Promise<boolean | undefined> {
        if (this.isCurrentUser(userId)) {
            const course = await this.utils.ignoreErrors(this.courses.getUserCourse(courseId, true));
            if (course?.completionhascriteria !== undefined) {
                return true;
            }
        }

        // An old answer does not tell whether the site still shows its report.
        const ask = (preSets: CoreSiteWSPreSets): Promise<boolean | undefined> =>
            this.getCompletion(courseId, userId, { emergencyCache: false, ...preSets }).then(
                () => true,
                (error) => (this.utils.isWebServiceError(error) ? false : undefined),
            );
        const answer = await ask({ patient: false });
        if (answer !== undefined) {
            return answer;
        }
        const stored = await this.utils.ignoreErrors(
            this.getCompletion(courseId, userId, this.sites.getReadingStrategyPreSets(CoreSitesReadingStrategy.OnlyCache)),
        );

        if (stored) {
            return true;
        }

        return isPatient ? ask({}) : undefined;
    }

    async getCompletion(
        courseId: number,
        userId?: number,
        preSets: CoreSiteWSPreSets = {},
        siteId?: string,
    ): Promise<AddonCourseCompletionStatus> {
        const site = await this.sites.getSite(siteId);
        userId = userId || site.getUserId();
        this.logger.debug(`Get completion for course ${courseId} and user ${userId}`);
        const { completionstatus } = await site.read<{ completionstatus: AddonCourseCompletionStatus }>(
            'core_completion_get_course_completion_status',
            { courseid: courseId, userid: userId },
            {
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                ...preSets,
                cacheKey: this.getCompletionCacheKey(courseId, userId),
                // Teachers are not learners of their course, and that stays so.
                cacheErrors: ['notenroled'],
                shape: { completionstatus: { completions: [] } },
            },
        );

        return completionstatus;
    }

    async invalidateCourseCompletion(courseId: number, userId?: number): Promise<void> {
        const site = await this.sites.getSite();

        return site.invalidateWsCacheForKey(this.getCompletionCacheKey(courseId, userId || site.getUserId()));
    }

    /** Key of the text that says how far the user is. */
    getCompletedStatusText({ completed, completions }: AddonCourseCompletionStatus): string {
        if (completed) {
            return 'addon.coursecompletion.completed';
        }
        const isStarted = completions.some(({ timecompleted, complete }) => timecompleted || complete);

        return isStarted ? 'addon.coursecompletion.inprogress' : 'addon.coursecompletion.notyetstarted';
    }

    /** Whether the user may call the course complete. Nobody does so for others. */
    canMarkSelfCompleted(userId: number | undefined, { completions }: AddonCourseCompletionStatus): boolean {
        const criterion = completions.findLast(({ type }) => type === AddonCourseCompletionProvider.SELF_COMPLETION);

        return !!userId && this.isCurrentUser(userId) && !!criterion && !criterion.complete;
    }

    /** Calls the course complete for the current user. */
    async markCourseAsSelfCompleted(courseId: number): Promise<void> {
        const site = await this.sites.getSite();
        const answer = await site.write<{ status?: boolean }>('core_completion_mark_course_self_completed', {
            courseid: courseId,
        });
        if (!answer?.status) {
            throw new CoreError();
        }
    }

    /** How the keys of all users in a course begin, or those of all courses. */
    getCourseKey(courseId: number | ''): string {
        return `${AddonCourseCompletionProvider.ROOT_CACHE_KEY}view:${courseId && `${courseId}:`}`;
    }

    protected getCompletionCacheKey(courseId: number, userId: number): string {
        return `${this.getCourseKey(courseId)}${userId}`;
    }

    private isCurrentUser(userId?: number): boolean {
        return !userId || Number(userId) === this.sites.getCurrentSiteUserId();
    }
}
