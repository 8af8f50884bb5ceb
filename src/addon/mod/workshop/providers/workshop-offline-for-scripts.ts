import { inject, Service } from '@angular/core';

import {
    AddonModWorkshopOfflineAssessment as Assessment,
    AddonModWorkshopOfflineAssessmentEvaluation as AssessmentEvaluation,
    AddonModWorkshopOfflineProvider,
    AddonModWorkshopOfflineSubmission as Submission,
    AddonModWorkshopOfflineSubmissionEvaluation as SubmissionEvaluation,
} from './workshop-offline';

/** What scripts of sites learn of the work that waits. `AddonModWorkshopProvider` writes it. */
@Service()
export class AddonModWorkshopOfflineProviderForScripts {
    private readonly offline = inject(AddonModWorkshopOfflineProvider);

    async getAllWorkshops(siteId?: string): Promise<number[]> {
        const { submissions, assessments, submissionEvaluations, assessmentEvaluations } = this.offline;
        const tables = [submissions, assessments, submissionEvaluations, assessmentEvaluations];
        const rows = await Promise.all(tables.map((table) => table.getAll({}, siteId)));

        return [...new Set(rows.flat().map(({ workshopid }) => workshopid))].sort((a, b) => a - b);
    }

    async hasWorkshopOfflineData(workshopId: number, siteId?: string): Promise<boolean> {
        return (await this.getAllWorkshops(siteId)).includes(Number(workshopId));
    }

    getAllSubmissions(siteId?: string): Promise<Submission[]> {
        return this.offline.submissions.getAll({}, siteId);
    }

    getSubmissions(workshopid: number, siteId?: string): Promise<Submission[]> {
        return this.offline.submissions.getAll({ workshopid }, siteId);
    }

    getSubmissionActions(workshopid: number, submissionid: number, siteId?: string): Promise<Submission[]> {
        return this.offline.submissions.getAll({ workshopid, submissionid }, siteId);
    }

    getSubmissionAction(
        workshopid: number,
        submissionid: number,
        action: Submission['action'],
        siteId?: string,
    ): Promise<Submission> {
        return this.offline.submissions.get({ workshopid, submissionid, action }, siteId);
    }

    deleteSubmissionAction(
        workshopid: number,
        submissionid: number,
        action: Submission['action'],
        siteId?: string,
    ): Promise<void> {
        return this.offline.submissions.delete({ workshopid, submissionid, action }, siteId);
    }

    deleteAllSubmissionActions(workshopid: number, submissionid: number, siteId?: string): Promise<void> {
        return this.offline.submissions.delete({ workshopid, submissionid }, siteId);
    }

    getAllAssessments(siteId?: string): Promise<Assessment[]> {
        return this.offline.assessments.getAll({}, siteId);
    }

    getAssessments(workshopid: number, siteId?: string): Promise<Assessment[]> {
        return this.offline.assessments.getAll({ workshopid }, siteId);
    }

    getAssessment(workshopid: number, assessmentid: number, siteId?: string): Promise<Assessment> {
        return this.offline.assessments.get({ workshopid, assessmentid }, siteId);
    }

    deleteAssessment(workshopid: number, assessmentid: number, siteId?: string): Promise<void> {
        return this.offline.assessments.delete({ workshopid, assessmentid }, siteId);
    }

    getAllEvaluateSubmissions(siteId?: string): Promise<SubmissionEvaluation[]> {
        return this.offline.submissionEvaluations.getAll({}, siteId);
    }

    getEvaluateSubmissions(workshopid: number, siteId?: string): Promise<SubmissionEvaluation[]> {
        return this.offline.submissionEvaluations.getAll({ workshopid }, siteId);
    }

    getEvaluateSubmission(workshopid: number, submissionid: number, siteId?: string): Promise<SubmissionEvaluation> {
        return this.offline.submissionEvaluations.get({ workshopid, submissionid }, siteId);
    }

    deleteEvaluateSubmission(workshopid: number, submissionid: number, siteId?: string): Promise<void> {
        return this.offline.submissionEvaluations.delete({ workshopid, submissionid }, siteId);
    }

    getAllEvaluateAssessments(siteId?: string): Promise<AssessmentEvaluation[]> {
        return this.offline.assessmentEvaluations.getAll({}, siteId);
    }

    getEvaluateAssessments(workshopid: number, siteId?: string): Promise<AssessmentEvaluation[]> {
        return this.offline.assessmentEvaluations.getAll({ workshopid }, siteId);
    }

    getEvaluateAssessment(workshopid: number, assessmentid: number, siteId?: string): Promise<AssessmentEvaluation> {
        return this.offline.assessmentEvaluations.get({ workshopid, assessmentid }, siteId);
    }

    deleteEvaluateAssessment(workshopid: number, assessmentid: number, siteId?: string): Promise<void> {
        return this.offline.assessmentEvaluations.delete({ workshopid, assessmentid }, siteId);
    }
}
