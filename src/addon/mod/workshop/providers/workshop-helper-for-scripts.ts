import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { canAssess, canSubmit, isGraded, isTaskDone, toPoints } from '../classes/work';
import type { AddonModWorkshopValues } from '../classes/strategy-handler';
import { OverallFeedback } from '../constants';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopForm,
    AddonModWorkshopInputData,
    AddonModWorkshopListOptions,
    AddonModWorkshopSubmission,
    AddonModWorkshopTask,
} from './records';
import { AddonWorkshopAssessmentStrategyDelegate } from './strategy-delegate';
import { AddonModWorkshopProvider } from './workshop';
import { AddonModWorkshopHelperProvider } from './workshop-helper';
import { AddonModWorkshopOfflineProvider, type AddonModWorkshopOfflineSubmission } from './workshop-offline';

type Assessment = AddonModWorkshopAssessment & { form: AddonModWorkshopForm };

/** What scripts of sites find in `AddonModWorkshopHelperProvider` besides its own operations. */
@Service()
export class AddonModWorkshopHelperProviderForScripts {
    private readonly helper = inject(AddonModWorkshopHelperProvider);
    private readonly offline = inject(AddonModWorkshopOfflineProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly strategies = inject(AddonWorkshopAssessmentStrategyDelegate);
    private readonly translate = inject(TranslateService);
    private readonly workshops = inject(AddonModWorkshopProvider);

    canSubmit(workshop: AddonModWorkshopData, access: AddonModWorkshopAccess, tasks: AddonModWorkshopTask[]): boolean {
        return canSubmit(workshop, access, tasks);
    }

    canAssess(workshop: AddonModWorkshopData, access: AddonModWorkshopAccess): boolean {
        return canAssess(workshop, access);
    }

    isTaskDone(tasks: AddonModWorkshopTask[], taskCode: string): boolean {
        return isTaskDone(tasks, taskCode);
    }

    showGrade(grade: unknown): boolean {
        return isGraded(grade);
    }

    async getUserSubmission(
        workshopId: number,
        { userId, ...options }: AddonModWorkshopListOptions = {},
    ): Promise<AddonModWorkshopSubmission | false> {
        const [own] = userId
            ? (await this.workshops.getSubmissions(workshopId, { userId, ...options })).filter(
                  ({ authorid }) => Number(authorid) === Number(userId),
              )
            : [await this.helper.getUserSubmission(workshopId, options)];

        return own ?? false;
    }

    /** @param submissionId Nothing for a work that only the device has. */
    filterSubmissionActions(
        rows: AddonModWorkshopOfflineSubmission[],
        submissionId: number | false,
    ): AddonModWorkshopOfflineSubmission[] {
        return rows.filter(({ submissionid }) => (submissionId ? submissionid === Number(submissionId) : submissionid < 0));
    }

    /** A work as it will be once the site has what waits. It stays as it is if nothing does. */
    async applyOfflineData(
        submission: AddonModWorkshopSubmission | false | undefined,
        rows: AddonModWorkshopOfflineSubmission[],
    ): Promise<object | false | undefined> {
        if (!rows.length) {
            return submission;
        }
        const merged = { ...submission, attachmentfiles: [] };
        for (const row of rows) {
            const { action, submissionid: id, title, content, courseid, timemodified } = row;
            const change = action !== 'delete' && {
                ...(action === 'add' && { id }),
                title,
                content,
                courseid,
                offline: true,
                attachmentfiles: await this.offline.submissionFiles.read(row, this.sites.getCurrentSiteId()),
            };
            Object.assign(merged, change || { deleted: true }, { submissionmodified: timemodified });
        }

        return merged;
    }

    getSubmissionById(
        workshopId: number,
        submissionId: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModWorkshopSubmission> {
        return this.workshops.getSubmission(workshopId, submissionId, options);
    }

    async getReviewerAssessmentById(
        workshopId: number,
        assessmentId: number,
        { userId: _userId, ...options }: AddonModWorkshopListOptions = {},
    ): Promise<Assessment> {
        const [assessment, form] = await Promise.all([
            this.workshops.getAssessment(workshopId, assessmentId, options),
            this.workshops.getAssessmentForm(workshopId, assessmentId, options),
        ]);

        return { ...assessment, form };
    }

    async getReviewerAssessments(
        workshopId: number,
        { userId, ...options }: AddonModWorkshopListOptions = {},
    ): Promise<(Assessment & { submission: AddonModWorkshopSubmission })[]> {
        const assessments = await this.workshops.getReviewerAssessments(workshopId, { userId, ...options });

        return Promise.all(
            assessments.map(async (assessment) => {
                const [submission, form] = await Promise.all([
                    this.workshops.getSubmission(workshopId, assessment.submissionid, options),
                    this.workshops.getAssessmentForm(workshopId, assessment.id, options),
                ]);

                return { ...assessment, submission, form };
            }),
        );
    }

    /** Fails with the texts of what is missing, by field. */
    async prepareAssessmentData(
        workshop: AddonModWorkshopData,
        selectedValues: AddonModWorkshopValues[],
        feedbackText: string,
        _feedbackFiles: unknown,
        form: AddonModWorkshopForm,
        attachmentsId = 0,
    ): Promise<AddonModWorkshopInputData> {
        if (workshop.overallfeedbackmode === OverallFeedback.required && !feedbackText) {
            throw { feedbackauthor: this.translate.instant('core.err_required') };
        }
        const data = await this.strategies.prepareAssessmentData(workshop.strategy, selectedValues, form);

        return {
            ...data!,
            feedbackauthor: feedbackText,
            feedbackauthorattachmentsid: attachmentsId,
            nodims: form.dimenssionscount,
        };
    }

    realGradeValueHelper(value: number | string | null | undefined, most: number, decimals?: number): number | undefined {
        return toPoints(value, most, decimals);
    }

    /** Changes the percentages of an assessment to points, in place. */
    realGradeValue(workshop: AddonModWorkshopData, assessment: AddonModWorkshopAssessment): AddonModWorkshopAssessment {
        const { grade, gradinggrade, gradedecimals } = workshop;

        return Object.assign(assessment, {
            grade: toPoints(assessment.grade, grade, gradedecimals),
            gradinggrade: toPoints(assessment.gradinggrade, gradinggrade, gradedecimals),
            gradinggradeover: toPoints(assessment.gradinggradeover, gradinggrade, gradedecimals),
        });
    }
}
