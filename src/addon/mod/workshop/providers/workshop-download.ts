import { inject, Service } from '@angular/core';

import { CoreCourseActivityDownload, CoreCourseDownloadOptions } from '@core/activity/downloads/activity-download';
import { CoreGroupsProvider } from '@core/course/providers/groups';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreUserProvider } from '@core/user/providers/user';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { inParts } from '@providers/utils/promises';
import type { CoreWSExternalFile } from '@providers/ws/records';

import { canAssess, canSubmit } from '../classes/work';
import { WorkshopPhase } from '../constants';
import type { AddonModWorkshopAssessment, AddonModWorkshopData, AddonModWorkshopSubmission } from './records';
import { AddonModWorkshopProvider } from './workshop';

/** How many works are asked about at the same time. Each has several assessments, which are two requests each. */
const WORKS_AT_ONCE = 5;

/** Downloads workshops: the works and assessments that the user may see, and the forms of those that are still to be made. */
@Service()
export class AddonModWorkshopPrefetchHandler extends CoreCourseActivityDownload<AddonModWorkshopData> {
    override readonly updatesNames =
        /^configuration$|^.*files$|^completion|^gradeitems$|^outcomes$|^submissions$|^assessments$|^assessmentgrades$|^usersubmissions$|^userassessments$|^userassessmentgrades$/;

    private readonly groups = inject(CoreGroupsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly users = inject(CoreUserProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    constructor() {
        super(inject(AddonModWorkshopProvider).records);
    }

    /** Before it begins there is something to see only for those who prepare it. */
    async isDownloadable(
        module: CoreCourseModuleData,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        const readingStrategy = CoreSitesReadingStrategy.PreferCache;
        const { id, phase } = await this.workshops.getWorkshop(courseId, module.id, { siteId, readingStrategy });

        return (
            phase > WorkshopPhase.setup ||
            (await this.workshops.getWorkshopAccessInformation(id, { cmId: module.id, siteId })).canswitchphase
        );
    }

    protected async downloadAnswers(
        workshop: AddonModWorkshopData,
        options: CoreCourseDownloadOptions,
    ): Promise<CoreWSExternalFile[]> {
        const { id, phase, instructauthorsfiles = [], instructreviewersfiles = [] } = workshop;
        const [access, phases] = await Promise.all([
            this.workshops.getWorkshopAccessInformation(id, options),
            this.workshops.getUserPlanPhases(id, options),
        ]);
        const seesAll = access.canviewallsubmissions && phase >= WorkshopPhase.submission;
        const seesPublished = phase === WorkshopPhase.closed && access.canviewpublishedsubmissions;
        const hasWork = canSubmit(workshop, access, phases[WorkshopPhase.submission]?.tasks ?? []);

        const [submissions, given] = await Promise.all([
            seesAll || seesPublished || hasWork ? this.workshops.getSubmissions(id, options) : [],
            canAssess(workshop, access) ? this.workshops.getReviewerAssessments(id, options) : [],
            phase === WorkshopPhase.closed && this.workshops.getGrades(id, options),
            seesAll && this.downloadReport(workshop, options),
        ]);
        const [toAssess, received] = await Promise.all([
            inParts(given, ({ submissionid }) => this.workshops.getSubmission(id, submissionid, options)),
            // Authors see them once the workshop is closed.
            seesAll || phase === WorkshopPhase.closed
                ? inParts(submissions, (submission) => this.downloadAssessments(id, submission, options), WORKS_AT_ONCE)
                : [],
            inParts(given, (assessment) => this.workshops.getAssessmentForm(id, assessment.id, options)),
            phase !== WorkshopPhase.closed && this.downloadOriginals(id, submissions, given, options),
        ]);
        const people = [...submissions, ...toAssess].map(({ authorid }) => authorid);
        await this.users.prefetchProfiles(people, options.courseId, options.siteId);

        return [
            ...this.fileTexts.getFilesOfText(workshop.instructauthors, instructauthorsfiles),
            ...this.fileTexts.getFilesOfText(workshop.instructreviewers, instructreviewersfiles),
            ...this.getFilesOfWorks([...submissions, ...toAssess]),
            ...[...given, ...received.flat()].flatMap(
                ({ feedbackauthor, feedbackattachmentfiles = [], feedbackcontentfiles = [] }) => [
                    ...feedbackattachmentfiles,
                    ...this.fileTexts.getFilesOfText(feedbackauthor ?? '', feedbackcontentfiles),
                ],
            ),
        ];
    }

    protected override readOverview({ id }: AddonModWorkshopData, options: CoreCourseDownloadOptions): Promise<unknown> {
        return Promise.all([
            this.workshops.getWorkshopAccessInformation(id, options),
            this.workshops.getUserPlanPhases(id, options),
        ]);
    }

    protected override async listFiles(
        { id, phase, instructauthorsfiles = [], instructreviewersfiles = [] }: AddonModWorkshopData,
        options: CoreActivityWSOptions,
    ): Promise<CoreWSExternalFile[]> {
        const submissions = phase > WorkshopPhase.setup ? await this.workshops.getSubmissions(id, options).catch(() => []) : [];

        return [...instructauthorsfiles, ...instructreviewersfiles, ...this.getFilesOfWorks(submissions)];
    }

    private getFilesOfWorks(works: AddonModWorkshopSubmission[]): CoreWSExternalFile[] {
        return works.flatMap(({ content, contentfiles = [], attachmentfiles = [] }) => [
            ...this.fileTexts.getFilesOfText(content ?? '', contentfiles),
            ...attachmentfiles,
        ]);
    }

    private async downloadAssessments(
        workshopId: number,
        submission: AddonModWorkshopSubmission,
        options: CoreCourseDownloadOptions,
    ): Promise<AddonModWorkshopAssessment[]> {
        let assessments: AddonModWorkshopAssessment[];
        try {
            assessments = await this.workshops.getSubmissionAssessments(workshopId, submission.id, options);
        } catch (error) {
            if (this.utils.isWebServiceError(error)) {
                // Those of others are not for everybody.
                return [];
            }
            throw error;
        }
        // Each opens on a page of its own.
        await Promise.all(
            assessments.flatMap(({ id }) => [
                this.workshops.getAssessment(workshopId, id, options),
                this.workshops.getAssessmentForm(workshopId, id, options),
            ]),
        );

        return assessments;
    }

    /** The user's own texts as they were written, to go on with them offline. */
    private async downloadOriginals(
        workshopId: number,
        submissions: AddonModWorkshopSubmission[],
        given: AddonModWorkshopAssessment[],
        options: CoreCourseDownloadOptions,
    ): Promise<void> {
        const userId = (await this.sites.getSite(options.siteId)).getUserId();
        const own = submissions.filter(({ authorid, content }) => authorid === userId && content);
        const begun = given.filter(({ feedbackauthor }) => feedbackauthor);
        const original = { ...options, readingStrategy: CoreSitesReadingStrategy.Original };
        await Promise.all([
            inParts(own, ({ id }) => this.workshops.getSubmission(workshopId, id, original)),
            inParts(begun, ({ id }) => this.workshops.getAssessment(workshopId, id, original)),
        ]);
    }

    private async downloadReport({ id, coursemodule }: AddonModWorkshopData, options: CoreCourseDownloadOptions): Promise<void> {
        const { groups } = await this.groups.getActivityGroupInfo(coursemodule, false, undefined, options.siteId, true);
        const groupIds = groups.length ? groups.map((group) => group.id) : [0];
        const rows = await Promise.all(
            groupIds.map((groupId) => this.workshops.fetchAllGradeReports(id, { ...options, groupId })),
        );
        await this.users.prefetchProfiles(
            rows.flat().map(({ userid }) => userid),
            options.courseId,
            options.siteId,
        );
    }
}
