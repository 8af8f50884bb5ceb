import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreSite, CoreSiteWSPreSets } from '@providers/site';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';

export interface AddonCourseCompletionCriterion {
    /** 1 when the user marks the course complete. */
    type: number;
    title?: string;
    status?: string;
    complete: boolean;
    /** 0 until then. */
    timecompleted?: number;
    details?: { type: string; criteria: string; requirement: string; status: string };
}

export interface AddonCourseCompletionStatus {
    completed: boolean;
    aggregation?: number;
    completions: AddonCourseCompletionCriterion[];
}

/** Reads how far a user is with a whole course. */
@Service()
export class AddonCourseCompletionProvider {
    static readonly ROOT_CACHE_KEY = 'bvaCourseCompletion:';

    private readonly logger = inject(CoreLoggerProvider).getInstance('AddonCourseCompletionProvider');
    private readonly sites = inject(CoreSitesProvider);

    async getCompletion(
        courseId: number,
        userId?: number,
        preSets: CoreSiteWSPreSets = {},
        siteId?: string,
    ): Promise<AddonCourseCompletionStatus> {
        const site = await this.sites.getSite(siteId);
        userId = userId || site.getUserId();
        this.logger.debug(`Get completion for course ${courseId} and user ${userId}`);
        const { completionstatus } = await site.read<{ completionstatus?: AddonCourseCompletionStatus }>(
            'core_completion_get_course_completion_status',
            { courseid: courseId, userid: userId },
            {
                updateFrequency: CoreSite.FREQUENCY_SOMETIMES,
                ...preSets,
                cacheKey: this.getCompletionCacheKey(courseId, userId),
                // Teachers are not learners of their course, and that stays so.
                cacheErrors: ['notenroled'],
            },
        );
        if (!completionstatus) {
            throw new CoreError();
        }

        return completionstatus;
    }

    async invalidateCourseCompletion(courseId: number, userId?: number): Promise<void> {
        const site = await this.sites.getSite();

        return site.invalidateWsCacheForKey(this.getCompletionCacheKey(courseId, userId || site.getUserId()));
    }

    protected getCompletionCacheKey(courseId: number, userId: number): string {
        return `${AddonCourseCompletionProvider.ROOT_CACHE_KEY}view:${courseId}:${userId}`;
    }
}
