import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';

import { AddonModWorkshopWork, toWork } from '../classes/work';
import type { AddonModWorkshopAssessment, AddonModWorkshopData, AddonModWorkshopSubmission } from './records';
import { AddonModWorkshopProvider } from './workshop';
import { AddonModWorkshopOfflineProvider, AddonModWorkshopOfflineSubmission } from './workshop-offline';

/** An assessment that the user has to make, with the work that it is about, if that can be read. */
export type AddonModWorkshopOwnAssessment = AddonModWorkshopAssessment & {
    submission?: AddonModWorkshopSubmission;
    isWaiting: boolean;
};

/** Brings together what the site has and what waits on the device. */
@Service()
export class AddonModWorkshopHelperProvider {
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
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

    /** The same as lists show it, with the changes that wait. Nothing else can belong to a work that the site does not have yet. */
    async getUserWork(
        workshop: AddonModWorkshopData,
        waiting: AddonModWorkshopOfflineSubmission[],
        options: CoreActivityWSOptions,
    ): Promise<AddonModWorkshopWork | undefined> {
        const submission = await this.getUserSubmission(workshop.id, options);
        const rows = waiting.filter(({ submissionid }) => (submission ? submissionid === submission.id : submissionid < 0));
        const authorid = (await this.sites.getSite(options.siteId)).getUserId();

        return this.applyOfflineData(submission && toWork(submission, workshop), rows, authorid);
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
                    : { authorid, ...changed, id: submissionid, title, timemodified, isWaiting: true },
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
