import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreTextUtilsProvider } from '@providers/utils/text';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModWorkshopWork, toWork } from '../classes/work';
import type { AddonModWorkshopAssessment, AddonModWorkshopData, AddonModWorkshopSubmission } from './records';
import { AddonModWorkshopProvider } from './workshop';
import { AddonModWorkshopOfflineProvider, AddonModWorkshopOfflineSubmission } from './workshop-offline';

/** An assessment as lists show it. */
export type AddonModWorkshopShownAssessment = AddonModWorkshopAssessment & {
    /** Whether something of it is on this device only. */
    isWaiting: boolean;
};

/** An assessment that the user has to make, with the work that it is about, if that can be read. */
export type AddonModWorkshopOwnAssessment = AddonModWorkshopShownAssessment & { submission?: AddonModWorkshopSubmission };

/** Brings together what the site has and what waits on the device. */
@Service()
export class AddonModWorkshopHelperProvider {
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    /** What the user has handed in, if anything. */
    async getUserSubmission(
        workshopId: number,
        options: CoreActivityWSOptions = {},
    ): Promise<AddonModWorkshopSubmission | undefined> {
        const userId = (await this.sites.getSite(options.siteId)).getUserId();
        const submissions = await this.workshops.getSubmissions(workshopId, options);

        return submissions.find(({ authorid }) => Number(authorid) === userId);
    }

    /** The same as lists show it, with the changes that wait. */
    async getUserWork(
        workshop: AddonModWorkshopData,
        waiting: AddonModWorkshopOfflineSubmission[],
        options: CoreActivityWSOptions,
    ): Promise<AddonModWorkshopWork | undefined> {
        const submission = await this.getUserSubmission(workshop.id, options);
        const authorid = (await this.sites.getSite(options.siteId)).getUserId();

        return this.applyOwnChanges(submission && toWork(submission, workshop), waiting, authorid);
    }

    /** What the user has handed in, with the changes that wait, of which there are none for the works of others. */
    applyOwnChanges(
        work: AddonModWorkshopWork | undefined,
        waiting: AddonModWorkshopOfflineSubmission[],
        userId: number,
    ): AddonModWorkshopWork | undefined {
        const rows = waiting.filter(({ submissionid }) => (work ? submissionid === work.id : submissionid < 0));

        return this.applyOfflineData(work, rows, userId);
    }

    /** Works with the grades that a teacher gave and that the site does not know yet. */
    async applyGrades(works: AddonModWorkshopWork[], workshopId: number, siteId: string): Promise<AddonModWorkshopWork[]> {
        const rows = await this.offline.submissionEvaluations.getAll({ workshopid: workshopId }, siteId);

        return works.map((work) => {
            const row = rows.find(({ submissionid }) => submissionid === work.id);

            return row ? { ...work, gradeover: row.gradeover < 0 ? undefined : row.gradeover, isWaiting: true } : work;
        });
    }

    /** Assessments with what a teacher made of them and the site does not know yet. */
    async applyAssessmentGrades(
        assessments: AddonModWorkshopAssessment[],
        { id, gradinggrade }: AddonModWorkshopData,
        siteId: string,
    ): Promise<AddonModWorkshopShownAssessment[]> {
        const rows = await this.offline.assessmentEvaluations.getAll({ workshopid: id }, siteId);

        return assessments.map((assessment) => {
            const row = rows.find(({ assessmentid }) => assessmentid === assessment.id);
            const points = row?.gradinggradeover ?? -1;
            const changes = row && { weight: row.weight, gradinggradeover: points < 0 ? null : (points * 100) / gradinggrade };

            return { ...assessment, ...changes, isWaiting: !!row };
        });
    }

    /** A work as it will be once the site has what waits. */
    applyOfflineData(
        work: AddonModWorkshopWork | undefined,
        rows: AddonModWorkshopOfflineSubmission[],
        authorid: number,
    ): AddonModWorkshopWork | undefined {
        return rows.reduce(
            (changed, { submissionid, action, title, timemodified }) =>
                action === 'delete'
                    ? changed && { ...changed, isDeleted: true }
                    : {
                          authorid,
                          ...changed,
                          id: submissionid,
                          title: this.textUtils.escapeHTML(title),
                          timemodified,
                          isWaiting: true,
                      },
            work,
        );
    }

    /** What the user has to assess. Forms are read too, so that all of it can be done without a connection. */
    async getOwnAssessments(workshopId: number, options: CoreActivityWSOptions): Promise<AddonModWorkshopOwnAssessment[]> {
        const [assessments, waiting] = await Promise.all([
            this.workshops.getReviewerAssessments(workshopId, options),
            this.offline.assessments.getAll({ workshopid: workshopId }, options.siteId),
        ]);

        return Promise.all(
            assessments.map(async (assessment) => {
                const [submission] = await Promise.all([
                    this.utils.ignoreErrors(this.workshops.getSubmission(workshopId, assessment.submissionid, options)),
                    this.utils.ignoreErrors(this.workshops.getAssessmentForm(workshopId, assessment.id, options)),
                ]);

                return {
                    ...assessment,
                    submission,
                    isWaiting: waiting.some(({ assessmentid }) => assessmentid === assessment.id),
                };
            }),
        );
    }
}
