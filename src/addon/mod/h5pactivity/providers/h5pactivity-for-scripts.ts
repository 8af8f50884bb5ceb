import { inject, Service } from '@angular/core';

import type { CoreCourseActivityReadOptions } from '@core/activity/classes/activity-records';
import { CoreCourseActivityRecordsForScripts } from '@core/activity/classes/records-for-scripts';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreTimeUtilsProvider } from '@providers/utils/time';

import {
    AddonModH5PActivityAttempt,
    AddonModH5PActivityAttemptResults,
    AddonModH5PActivityData,
    AddonModH5PActivityProvider,
    AddonModH5PActivityResultsAnswer,
    AddonModH5PActivityUserAttempts,
} from './h5pactivity';

/** An attempt as scripts know it: with times in milliseconds, and its duration as texts. */
type Formatted<Attempt> = Attempt & { durationReadable: string; durationCompact: string };

type ReadOptions = CoreCourseActivityReadOptions & { userId?: number };

/** What scripts of sites find in `AddonModH5PActivityProvider` besides its own operations. */
@Service()
export class AddonModH5PActivityProviderForScripts extends CoreCourseActivityRecordsForScripts<AddonModH5PActivityData> {
    private readonly activities = inject(AddonModH5PActivityProvider);
    private readonly time = inject(CoreTimeUtilsProvider);

    constructor() {
        super(inject(AddonModH5PActivityProvider).records);
    }

    getH5PActivity(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModH5PActivityData> {
        return this.get(courseId, moduleId, options);
    }

    getH5PActivityByContextId(
        courseId: number,
        contextId: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModH5PActivityData> {
        return this.find(courseId, 'context', contextId, options);
    }

    getH5PActivityByField(
        courseId: number,
        field: string,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModH5PActivityData> {
        return this.find(courseId, field, value, options);
    }

    async getUserAttempts(id: number, options?: ReadOptions): Promise<AddonModH5PActivityUserAttempts> {
        return this.formatUserAttempts(await this.activities.getUserAttempts(id, options));
    }

    async getAttemptResults(
        id: number,
        attemptId: number,
        options?: CoreCourseActivityReadOptions,
    ): Promise<AddonModH5PActivityAttemptResults> {
        return this.formatAttemptResults(await this.activities.getAttemptResults(id, attemptId, options));
    }

    async getAttemptsResults(
        id: number,
        attemptIds: number[],
        options?: CoreCourseActivityReadOptions,
    ): Promise<AddonModH5PActivityResultsAnswer> {
        return this.formatAnswer(await this.activities.getAttemptsResults(id, attemptIds, options));
    }

    async getAllAttemptsResults(id: number, options?: ReadOptions): Promise<AddonModH5PActivityResultsAnswer> {
        return this.formatAnswer(await this.activities.getAllAttemptsResults(id, options));
    }

    /** Changes the attempt, and gives it back. */
    formatAttempt<Attempt extends AddonModH5PActivityAttempt>(attempt: Attempt): Formatted<Attempt> {
        const { duration } = attempt;

        return Object.assign(attempt, {
            timecreated: attempt.timecreated * 1000,
            timemodified: attempt.timemodified * 1000,
            success: attempt.success ?? null,
            durationReadable: duration ? this.time.formatTime(duration) : '-',
            durationCompact: duration ? this.time.formatDurationShort(duration) : '-',
        });
    }

    formatAttemptResults(attempt: AddonModH5PActivityAttemptResults): Formatted<AddonModH5PActivityAttemptResults> {
        return this.formatAttempt(attempt);
    }

    formatUserAttempts(data: AddonModH5PActivityUserAttempts): AddonModH5PActivityUserAttempts {
        [...data.attempts, ...(data.scored?.attempts ?? [])].forEach((attempt) => this.formatAttempt(attempt));

        return data;
    }

    invalidateActivityData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    invalidateAccessInformation(id: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(id, 'mod_h5pactivity_get_h5pactivity_access_information', siteId);
    }

    invalidateUserAttempts(id: number, _userId?: number, siteId?: string): Promise<void> {
        return this.invalidateAllUserAttempts(id, siteId);
    }

    invalidateAllUserAttempts(id: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(id, 'mod_h5pactivity_get_attempts', siteId);
    }

    invalidateAttemptResults(id: number, _attemptId: number, siteId?: string): Promise<void> {
        return this.invalidateAllResults(id, siteId);
    }

    invalidateAllResults(id: number, siteId?: string): Promise<void> {
        return this.invalidateAnswer(id, 'mod_h5pactivity_get_results', siteId);
    }

    private formatAnswer(answer: AddonModH5PActivityResultsAnswer): AddonModH5PActivityResultsAnswer {
        answer.attempts.forEach((attempt) => this.formatAttemptResults(attempt));

        return answer;
    }
}
