import { inject, Service } from '@angular/core';

import { CorePushNotificationsProvider } from '@core/pushnotifications/providers/pushnotifications';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import { getCachePreSets } from '@providers/sites/reading-strategies';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';

import type {
    AddonCompetencyCoursePageData,
    AddonCompetencyInCourse,
    AddonCompetencyInPlan,
    AddonCompetencyPlan,
    AddonCompetencyPlanPageData,
    AddonCompetencySummaryPageData,
} from './records';

const PLAN_SHAPE = { id: 0, name: '' } as const;
const ENTRIES_SHAPE = [{ competency: { id: 0, shortname: '' } }] as const;
const USER_SUMMARY_SHAPE = { competency: { competency: { id: 0, shortname: '' } }, user: { id: 0 } } as const;

/** With these the site switches off the ways to competencies. */
const FEATURES = [
    'CoreMainMenuDelegate_AddonCompetency',
    'CoreCourseOptionsDelegate_AddonCompetency',
    'CoreUserDelegate_AddonCompetency',
];

/** Reads learning plans, competencies and what speaks for people, and tells the site what was looked at. */
@Service()
export class AddonCompetencyProvider {
    // How far a plan is.
    static readonly STATUS_DRAFT = 0;
    static readonly STATUS_ACTIVE = 1;
    static readonly STATUS_COMPLETE = 2;
    static readonly STATUS_WAITING_FOR_REVIEW = 3;
    static readonly STATUS_IN_REVIEW = 4;

    // How far the review of one competency is.
    static readonly REVIEW_STATUS_IDLE = 0;
    static readonly REVIEW_STATUS_WAITING_FOR_REVIEW = 1;
    static readonly REVIEW_STATUS_IN_REVIEW = 2;

    static readonly ROOT_CACHE_KEY = 'bvaCompetency:';

    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonCompetencyProvider');
    private readonly pushNotifications = inject(CorePushNotificationsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    /** Whether the site has switched off all ways to competencies. */
    async allCompetenciesDisabled(siteId?: string): Promise<boolean> {
        const site = await this.sites.getSite(siteId);

        return FEATURES.every((feature) => site.isFeatureDisabled(feature));
    }

    // Plans.

    async getLearningPlans(userId?: number, siteId?: string): Promise<AddonCompetencyPlan[]> {
        const site = await this.sites.getSite(siteId);
        const id = userId || site.getUserId();
        this.logger.debug(`Get plans for user ${id}`);
        const { plans } = await site.read<{ plans: AddonCompetencyPlan[] }>(
            'tool_lp_data_for_plans_page',
            { userid: id },
            {
                cacheKey: this.getLearningPlansCacheKey(id),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                shape: { plans: [PLAN_SHAPE] },
            },
        );

        return plans;
    }

    async getLearningPlan(planId: number, siteId?: string): Promise<AddonCompetencyPlanPageData> {
        const site = await this.sites.getSite(siteId);
        this.logger.debug(`Get plan ${planId}`);

        return site.read(
            'tool_lp_data_for_plan_page',
            { planid: planId },
            {
                cacheKey: this.getLearningPlanCacheKey(planId),
                updateFrequency: CoreSite.FREQUENCY_RARELY,
                shape: { plan: PLAN_SHAPE, competencies: ENTRIES_SHAPE },
            },
        );
    }

    async getCompetencyInPlan(planId: number, competencyId: number, siteId?: string): Promise<AddonCompetencyInPlan> {
        const site = await this.sites.getSite(siteId);
        this.logger.debug(`Get competency ${competencyId} in plan ${planId}`);

        return site.read(
            'tool_lp_data_for_user_competency_summary_in_plan',
            { planid: planId, competencyid: competencyId },
            {
                cacheKey: this.getCompetencyInPlanCacheKey(planId, competencyId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { usercompetencysummary: USER_SUMMARY_SHAPE, plan: { status: 0 } },
            },
        );
    }

    async invalidateLearningPlans(userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getLearningPlansCacheKey(userId || site.getUserId()));
    }

    async invalidateLearningPlan(planId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getLearningPlanCacheKey(planId));
    }

    async invalidateCompetencyInPlan(planId: number, competencyId: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCompetencyInPlanCacheKey(planId, competencyId));
    }

    // Competencies of courses.

    /** The competencies of a course, with the current user's ratings. */
    async getCourseCompetenciesPage(
        courseId: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<AddonCompetencyCoursePageData> {
        const site = await this.sites.getSite(siteId);
        this.logger.debug(`Get course competencies for course ${courseId}`);

        return site.read(
            'tool_lp_data_for_course_competencies_page',
            { courseid: courseId },
            {
                cacheKey: this.getCourseCompetenciesCacheKey(courseId),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { competencies: ENTRIES_SHAPE },
                ...getCachePreSets(ignoreCache),
            },
        );
    }

    /** The same with the ratings of any user. Those of others take a request for each competency. */
    async getCourseCompetencies(
        courseId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<AddonCompetencyCoursePageData> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const course = await this.getCourseCompetenciesPage(courseId, siteId, ignoreCache);
        if (!userId || this.isCurrentUser(userId)) {
            return course;
        }
        const competencies = await Promise.all(
            course.competencies.map(async (entry) => {
                const { usercompetencysummary } = await this.getCompetencyInCourse(courseId, entry.competency.id, userId, siteId);

                return { ...entry, usercompetencycourse: usercompetencysummary.usercompetencycourse };
            }),
        );

        return { ...course, competencies };
    }

    async getCompetencyInCourse(
        courseId: number,
        competencyId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<AddonCompetencyInCourse> {
        const site = await this.sites.getSite(siteId);
        const id = userId || site.getUserId();
        this.logger.debug(`Get competency ${competencyId} in course ${courseId}`);

        return site.read(
            'tool_lp_data_for_user_competency_summary_in_course',
            { courseid: courseId, competencyid: competencyId, userid: id },
            {
                cacheKey: this.getCompetencyInCourseCacheKey(courseId, competencyId, id),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { usercompetencysummary: USER_SUMMARY_SHAPE },
                ...getCachePreSets(ignoreCache),
            },
        );
    }

    /** Whether the competencies of a course can be shown to the current user. */
    isPluginForCourseEnabled(courseId: number, siteId?: string): Promise<AddonCompetencyCoursePageData> {
        return this.getCourseCompetenciesPage(courseId, siteId);
    }

    /** The same, but fails where the site could not be asked, so that nobody remembers that as its answer. */
    async checkUserCompetenciesInCourse(courseId: number, userId?: number, siteId?: string): Promise<boolean> {
        if (!this.sites.isLoggedIn()) {
            return false;
        }
        siteId = siteId || this.sites.getCurrentSiteId();
        try {
            const { competencies } = await this.getCourseCompetenciesPage(courseId, siteId);
            if (competencies.length && userId && !this.isCurrentUser(userId)) {
                await this.getCompetencyInCourse(courseId, competencies[0].competency.id, userId, siteId);
            }

            return competencies.length > 0;
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                return false;
            }
            throw error;
        }
    }

    async invalidateCourseCompetencies(courseId: number, userId?: number, siteId?: string): Promise<void> {
        siteId = siteId || this.sites.getCurrentSiteId();
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCourseCompetenciesCacheKey(courseId));
        if (userId && !this.isCurrentUser(userId)) {
            const { competencies } = await this.getCourseCompetencies(courseId, 0, siteId);
            await Promise.all(
                competencies.map(({ competency }) => this.invalidateCompetencyInCourse(courseId, competency.id, userId, siteId)),
            );
        }
    }

    async invalidateCompetencyInCourse(courseId: number, competencyId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const key = this.getCompetencyInCourseCacheKey(courseId, competencyId, userId || site.getUserId());
        await site.invalidateWsCacheForKey(key);
    }

    // One competency.

    async getCompetencySummary(
        competencyId: number,
        userId?: number,
        siteId?: string,
        ignoreCache = false,
    ): Promise<AddonCompetencySummaryPageData> {
        const site = await this.sites.getSite(siteId);
        const id = userId || site.getUserId();
        this.logger.debug(`Get competency ${competencyId} summary for user ${id}`);

        return site.read(
            'tool_lp_data_for_user_competency_summary',
            { competencyid: competencyId, userid: id },
            {
                cacheKey: this.getCompetencySummaryCacheKey(competencyId, id),
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                shape: { competency: { competency: { id: 0, shortname: '' } } },
                ...getCachePreSets(ignoreCache),
            },
        );
    }

    async invalidateCompetencySummary(competencyId: number, userId?: number, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.invalidateWsCacheForKey(this.getCompetencySummaryCacheKey(competencyId, userId || site.getUserId()));
    }

    // What was looked at.

    /** @param planStatus Status of the plan, as far as it is known. */
    async logCompetencyInPlanView(
        planId: number,
        competencyId: number,
        planStatus?: number | null,
        name?: string,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        requireIds(planId, competencyId);
        const site = await this.sites.getSite(siteId);
        const userid = userId || site.getUserId();
        const isComplete = Number(planStatus ?? NaN) === AddonCompetencyProvider.STATUS_COMPLETE;
        await this.logView(
            site,
            isComplete ? 'core_competency_user_competency_plan_viewed' : 'core_competency_user_competency_viewed_in_plan',
            { planid: planId, competencyid: competencyId, userid },
            { id: competencyId, name, data: { planid: planId, planstatus: planStatus, userid } },
        );
    }

    async logCompetencyInCourseView(
        courseId: number,
        competencyId: number,
        name?: string,
        userId?: number,
        siteId?: string,
    ): Promise<void> {
        requireIds(courseId, competencyId);
        const site = await this.sites.getSite(siteId);
        const userid = userId || site.getUserId();
        await this.logView(
            site,
            'core_competency_user_competency_viewed_in_course',
            { courseid: courseId, competencyid: competencyId, userid },
            { id: competencyId, name, data: { courseid: courseId, userid } },
        );
    }

    async logCompetencyView(competencyId: number, name?: string, siteId?: string): Promise<void> {
        requireIds(competencyId);
        const site = await this.sites.getSite(siteId);
        await this.logView(site, 'core_competency_competency_viewed', { id: competencyId }, { id: competencyId, name, data: {} });
    }

    private async logView(
        site: CoreSite,
        method: string,
        params: object,
        { id, name, data }: { id: number; name?: string; data: Record<string, unknown> },
    ): Promise<void> {
        void this.pushNotifications.logViewEvent(id, name, 'competency', method, data, site.getId());
        if (!(await site.write<boolean>(method, params, { typeExpected: 'boolean' }))) {
            throw CoreWSError.refused();
        }
    }

    /** Links hand ids on as texts. */
    private isCurrentUser(userId: number): boolean {
        return Number(userId) === this.sites.getCurrentSiteUserId();
    }

    private getLearningPlansCacheKey(userId: number): string {
        return `${AddonCompetencyProvider.ROOT_CACHE_KEY}userplans:${userId}`;
    }

    private getLearningPlanCacheKey(planId: number): string {
        return `${AddonCompetencyProvider.ROOT_CACHE_KEY}learningplan:${planId}`;
    }

    private getCompetencyInPlanCacheKey(planId: number, competencyId: number): string {
        return `${AddonCompetencyProvider.ROOT_CACHE_KEY}plancompetency:${planId}:${competencyId}`;
    }

    private getCompetencyInCourseCacheKey(courseId: number, competencyId: number, userId: number): string {
        return `${AddonCompetencyProvider.ROOT_CACHE_KEY}coursecompetency:${userId}:${courseId}:${competencyId}`;
    }

    private getCompetencySummaryCacheKey(competencyId: number, userId: number): string {
        return `${AddonCompetencyProvider.ROOT_CACHE_KEY}competencysummary:${userId}:${competencyId}`;
    }

    private getCourseCompetenciesCacheKey(courseId: number): string {
        return `${AddonCompetencyProvider.ROOT_CACHE_KEY}coursecompetencies:${courseId}`;
    }
}

/** Links may lack them. */
function requireIds(...ids: number[]): void {
    if (!ids.every(Boolean)) {
        throw CoreWSError.refused();
    }
}
