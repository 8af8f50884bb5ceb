import { inject, Service } from '@angular/core';

import { appendPages } from '@core/activity/classes/pages-for-scripts';
import { CoreSitesProvider, CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { getLastSecond } from '@providers/utils/time';

import { parseFields } from '../classes/form-fields';
import type {
    AddonModWorkshopData,
    AddonModWorkshopFormEntry,
    AddonModWorkshopFormField,
    AddonModWorkshopInputData,
    AddonModWorkshopListOptions,
    AddonModWorkshopReportRow,
} from './records';
import { AddonModWorkshopProvider } from './workshop';
import { AddonModWorkshopSyncProvider } from './workshop-sync';

/**
 * What scripts of sites find in `AddonModWorkshopProvider` besides its own operations. Those that write give what the site answered, or
 * false for what waits on the device. One that brings a draft area of the site with it never waits: the site would forget the area.
 */
@Service()
export class AddonModWorkshopProviderForScripts {
    private readonly sites = inject(CoreSitesProvider);
    private readonly sync = inject(AddonModWorkshopSyncProvider);
    private readonly workshops = inject(AddonModWorkshopProvider);

    getWorkshopByKey(
        courseId: number,
        key: keyof AddonModWorkshopData,
        value: unknown,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModWorkshopData> {
        return this.workshops.records.find(courseId, key, value, options);
    }

    fetchGradeReportsRecursive(
        workshopId: number,
        rows: AddonModWorkshopReportRow[],
        options: AddonModWorkshopListOptions & { page: number; perPage: number },
    ): Promise<AddonModWorkshopReportRow[]> {
        return appendPages(rows, options, async () => {
            const { grades, totalcount } = await this.workshops.getGradesReport(workshopId, options);

            return { rows: grades, totalcount };
        });
    }

    parseFields(fields: AddonModWorkshopFormEntry[]): AddonModWorkshopFormField[] {
        return parseFields(fields);
    }

    async addSubmission(
        workshopId: number,
        courseId: number,
        title: string,
        content: string,
        attachmentsId = 0,
        siteId = this.sites.getCurrentSiteId(),
        offlineId = 0,
        allowOffline = false,
    ): Promise<number | false> {
        if (!allowOffline || attachmentsId) {
            return this.workshops.addSubmissionOnline(workshopId, title, content, attachmentsId, siteId);
        }
        const now = getLastSecond();
        const row = {
            workshopid: workshopId,
            submissionid: offlineId || -now,
            action: 'add' as const,
            courseid: courseId,
            title,
            content,
            files: { online: [], offline: 0 },
            sitemodified: 0,
            timemodified: now,
            shown: null,
        };
        const result = await this.sync.submissions.submit(row, siteId);

        return result.sent && result.answer?.id;
    }

    async updateSubmission(
        workshopId: number,
        submissionId: number,
        courseId: number,
        title: string,
        content: string,
        attachmentsId = 0,
        siteId = this.sites.getCurrentSiteId(),
        allowOffline = false,
    ): Promise<number | false> {
        if (allowOffline && !attachmentsId) {
            return this.change('update', workshopId, submissionId, courseId, title, content, siteId);
        }
        const read = (readingStrategy: CoreSitesReadingStrategy) =>
            this.workshops.getSubmission(workshopId, submissionId, { siteId, readingStrategy });
        const shown = await read(CoreSitesReadingStrategy.OnlyCache).catch(() => undefined);
        const text = content && content === shown?.content ? (await read(CoreSitesReadingStrategy.Original)).content : content;

        return this.workshops.updateSubmissionOnline(submissionId, title, text ?? '', attachmentsId, siteId);
    }

    deleteSubmission(
        workshopId: number,
        submissionId: number,
        courseId: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<number | false> {
        return this.change('delete', workshopId, submissionId, courseId, '', '', siteId);
    }

    /** Gives the grade of the work in percent, if the site tells it. */
    async updateAssessment(
        workshopId: number,
        assessmentId: number,
        courseId: number,
        inputData: AddonModWorkshopInputData,
        siteId = this.sites.getCurrentSiteId(),
        allowOffline = false,
    ): Promise<number | null | undefined | false> {
        if (!allowOffline || Number(inputData['feedbackauthorattachmentsid'])) {
            return this.workshops.updateAssessmentOnline(assessmentId, inputData, siteId);
        }
        const assessment = await this.workshops.getAssessment(workshopId, assessmentId, { siteId });
        const row = {
            workshopid: workshopId,
            assessmentid: assessmentId,
            courseid: courseId,
            inputdata: inputData,
            files: { online: assessment.feedbackattachmentfiles ?? [], offline: 0 },
            sitemodified: Number(assessment.timemodified),
            timemodified: getLastSecond(),
            shown: getUntouched(inputData['feedbackauthor'], assessment.feedbackauthor),
        };
        const result = await this.sync.assessments.submit(row, siteId);

        return result.sent && result.answer?.record?.grade;
    }

    async evaluateSubmission(
        workshopId: number,
        submissionId: number,
        courseId: number,
        feedbackText: string,
        published: boolean | number,
        gradeOver: number | '',
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        const { timemodified, feedbackauthor } = await this.workshops.getSubmission(workshopId, submissionId, { siteId });
        const row = {
            workshopid: workshopId,
            submissionid: submissionId,
            courseid: courseId,
            feedbacktext: feedbackText,
            published: Number(published),
            gradeover: gradeOver === '' ? -1 : Number(gradeOver),
            sitemodified: Number(timemodified),
            timemodified: getLastSecond(),
            shown: getUntouched(feedbackText, feedbackauthor),
        };

        return (await this.sync.submissionEvaluations.submit(row, siteId)).sent;
    }

    async evaluateAssessment(
        workshopId: number,
        assessmentId: number,
        courseId: number,
        feedbackText: string,
        weight: number,
        gradingGradeOver: number | '',
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        const { timemodified, feedbackreviewer } = await this.workshops.getAssessment(workshopId, assessmentId, { siteId });
        const row = {
            workshopid: workshopId,
            assessmentid: assessmentId,
            courseid: courseId,
            feedbacktext: feedbackText,
            weight: Number(weight),
            gradinggradeover: gradingGradeOver === '' ? -1 : Number(gradingGradeOver),
            sitemodified: Number(timemodified),
            timemodified: getLastSecond(),
            shown: getUntouched(feedbackText, feedbackreviewer),
        };

        return (await this.sync.assessmentEvaluations.submit(row, siteId)).sent;
    }

    // What was answered about a workshop gets old together.

    invalidateWorkshopData(courseId: number, siteId?: string): Promise<void> {
        return this.workshops.records.invalidate(courseId, siteId);
    }

    invalidateWorkshopWSData(workshopId: number, siteId?: string): Promise<void> {
        return this.workshops.records.invalidateAnswers(workshopId, siteId);
    }

    async invalidateContentById(workshopId: number, courseId: number, siteId?: string): Promise<void> {
        await Promise.all([this.invalidateWorkshopData(courseId, siteId), this.invalidateWorkshopWSData(workshopId, siteId)]);
    }

    invalidateWorkshopAccessInformationData(workshopId: number, siteId?: string): Promise<void> {
        return this.invalidateWorkshopWSData(workshopId, siteId);
    }

    invalidateUserPlanPhasesData(workshopId: number, siteId?: string): Promise<void> {
        return this.invalidateWorkshopWSData(workshopId, siteId);
    }

    invalidateGradesData(workshopId: number, siteId?: string): Promise<void> {
        return this.invalidateWorkshopWSData(workshopId, siteId);
    }

    invalidateGradeReportData(workshopId: number, siteId?: string): Promise<void> {
        return this.invalidateWorkshopWSData(workshopId, siteId);
    }

    invalidateSubmissionsData(workshopId: number, _userId?: number, _groupId?: number, siteId?: string): Promise<void> {
        return this.invalidateWorkshopWSData(workshopId, siteId);
    }

    invalidateReviewerAssessmentsData(workshopId: number, _userId?: number, siteId?: string): Promise<void> {
        return this.invalidateWorkshopWSData(workshopId, siteId);
    }

    invalidateSubmissionData(workshopId: number, submissionId: number, siteId?: string): Promise<void> {
        return this.workshops.records.invalidateAnswers(this.workshops.about(workshopId, 'submission', submissionId), siteId);
    }

    invalidateSubmissionAssessmentsData(workshopId: number, submissionId: number, siteId?: string): Promise<void> {
        return this.invalidateSubmissionData(workshopId, submissionId, siteId);
    }

    invalidateAssessmentData(workshopId: number, assessmentId: number, siteId?: string): Promise<void> {
        return this.workshops.records.invalidateAnswers(this.workshops.about(workshopId, 'assessment', assessmentId), siteId);
    }

    invalidateAssessmentFormData(workshopId: number, assessmentId: number, _mode?: string, siteId?: string): Promise<void> {
        return this.invalidateAssessmentData(workshopId, assessmentId, siteId);
    }

    private async change(
        action: 'update' | 'delete',
        workshopId: number,
        submissionId: number,
        courseId: number,
        title: string,
        content: string,
        siteId: string,
    ): Promise<number | false> {
        const { attachmentfiles, timemodified, ...known } = await this.workshops.getSubmission(workshopId, submissionId, {
            siteId,
        });
        const row = {
            workshopid: workshopId,
            submissionid: submissionId,
            action,
            courseid: courseId,
            title,
            content,
            files: { online: (action === 'update' && attachmentfiles) || [], offline: 0 },
            sitemodified: Number(timemodified),
            timemodified: getLastSecond(),
            shown: getUntouched(content, known.content),
        };

        return (await this.sync.submissions.submit(row, siteId)).sent && submissionId;
    }
}

/** Scripts begin with texts as they are shown, which may lack languages. One that comes back as it was stays as the site has it. */
const getUntouched = (written: unknown, shown?: string | null): string | null => (shown && written === shown ? shown : null);
