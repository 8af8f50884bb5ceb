import { inject, Service } from '@angular/core';

import { CoreCourseActivityReadOptions, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreEventsProvider } from '@providers/events';
import { CoreSite } from '@providers/site';
import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { readPages } from '@providers/utils/promises';
import { CoreUtilsProvider } from '@providers/utils/utils';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalWarning } from '@providers/ws/records';

import { parseFields } from '../classes/form-fields';
import { ExamplesMode, REPORT_PAGE_SIZE, SubmissionType, WorkshopPhase } from '../constants';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopAssessment,
    AddonModWorkshopData,
    AddonModWorkshopForm,
    AddonModWorkshopFormEntry,
    AddonModWorkshopGrades,
    AddonModWorkshopInputData,
    AddonModWorkshopListOptions,
    AddonModWorkshopPhase,
    AddonModWorkshopPhases,
    AddonModWorkshopReport,
    AddonModWorkshopReportRow,
    AddonModWorkshopSubmission,
} from './records';

declare module '@providers/events' {
    interface CoreEventsData {
        /** A work was handed in, changed, deleted or graded. */
        [AddonModWorkshopProvider.SUBMISSION_CHANGED]: CoreEventSiteData & {
            workshopId: number;
            cmId: number;
            /** Absent for a work that the site does not know. */
            submissionId?: number;
        };
        /** Somebody has assessed a work, or a teacher an assessment. */
        [AddonModWorkshopProvider.ASSESSMENT_SAVED]: CoreEventSiteData & {
            workshopId: number;
            assessmentId: number;
            userId: number;
        };
        /** Assessments that are shown are to be read anew. */
        [AddonModWorkshopProvider.ASSESSMENT_INVALIDATED]: CoreEventSiteData | undefined;
    }
}

// Who has written or assessed a work may be kept from the user.
const SUBMISSION = { id: 0, 'authorid?': 0, title: '', timemodified: 0 } as const;
const ASSESSMENT = { id: 0, submissionid: 0, 'reviewerid?': 0, timemodified: 0 } as const;
const ENTRY = { name: '' } as const;

interface FormAnswer extends Pick<AddonModWorkshopForm, 'dimenssionscount' | 'dimensionsinfo'> {
    options: AddonModWorkshopFormEntry[];
    fields: AddonModWorkshopFormEntry[];
    current: AddonModWorkshopFormEntry[];
}

interface WriteAnswer {
    status?: boolean;
    warnings?: CoreWSExternalWarning[];
}

/** What the site knows of workshops, and what it is told. */
@Service()
export class AddonModWorkshopProvider {
    static readonly COMPONENT = 'bvaModWorkshop';
    static readonly PER_PAGE = REPORT_PAGE_SIZE;
    static readonly SUBMISSION_CHANGED = 'addon_mod_workshop_submission_changed';
    static readonly ASSESSMENT_SAVED = 'addon_mod_workshop_assessment_saved';
    static readonly ASSESSMENT_INVALIDATED = 'addon_mod_workshop_assessment_invalidated';

    // How scripts of sites know what stands in `constants.ts`.
    static readonly PHASE_SETUP = WorkshopPhase.setup;
    static readonly PHASE_SUBMISSION = WorkshopPhase.submission;
    static readonly PHASE_ASSESSMENT = WorkshopPhase.assessment;
    static readonly PHASE_EVALUATION = WorkshopPhase.evaluation;
    static readonly PHASE_CLOSED = WorkshopPhase.closed;
    static readonly SUBMISSION_TYPE_DISABLED = SubmissionType.disabled;
    static readonly SUBMISSION_TYPE_AVAILABLE = SubmissionType.available;
    static readonly SUBMISSION_TYPE_REQUIRED = SubmissionType.required;
    static readonly EXAMPLES_VOLUNTARY = ExamplesMode.voluntary;
    static readonly EXAMPLES_BEFORE_SUBMISSION = ExamplesMode.beforeSubmission;

    private readonly events = inject(CoreEventsProvider);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);

    readonly records = new CoreCourseActivityRecords<AddonModWorkshopData>({
        type: 'workshop',
        component: AddonModWorkshopProvider.COMPONENT,
        method: 'mod_workshop_get_workshops_by_courses',
        list: 'workshops',
        complete: (workshop) => {
            if (workshop.submissiontypetext === undefined) {
                const hasFiles = Number(workshop.nattachments) > 0;
                workshop.submissiontypetext = hasFiles ? SubmissionType.available : SubmissionType.required;
                workshop.submissiontypefile = hasFiles ? SubmissionType.available : SubmissionType.disabled;
            }
        },
    });

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return this.records.isAvailable(siteId ? await this.sites.getSite(siteId) : undefined);
    }

    getWorkshop(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModWorkshopData> {
        return this.records.get(courseId, moduleId, options);
    }

    getWorkshopById(courseId: number, id: number, options?: CoreActivityWSOptions): Promise<AddonModWorkshopData> {
        return this.records.find(courseId, 'id', id, options);
    }

    getWorkshopAccessInformation(workshopId: number, options?: CoreActivityWSOptions): Promise<AddonModWorkshopAccess> {
        return this.records.read<AddonModWorkshopAccess>(
            workshopId,
            'mod_workshop_get_workshop_access_information',
            { workshopid: workshopId },
            {},
            options,
        );
    }

    /** What is to be done in each phase, by the phases' codes. */
    async getUserPlanPhases(workshopId: number, options?: CoreActivityWSOptions): Promise<AddonModWorkshopPhases> {
        const { userplan } = await this.records.read<{ userplan: { phases: AddonModWorkshopPhase[] } }>(
            workshopId,
            'mod_workshop_get_user_plan',
            { workshopid: workshopId },
            { userplan: { phases: [{ code: 0, title: '', tasks: [{ code: '', title: '' }] }] } },
            { ...options, updateFrequency: CoreSite.FREQUENCY_OFTEN },
        );

        return this.utils.arrayToObject(userplan.phases, 'code') as AddonModWorkshopPhases;
    }

    async getSubmissions(
        workshopId: number,
        { userId = 0, groupId = 0, ...options }: AddonModWorkshopListOptions = {},
    ): Promise<AddonModWorkshopSubmission[]> {
        const { submissions } = await this.records.read<{ submissions: AddonModWorkshopSubmission[] }>(
            workshopId,
            'mod_workshop_get_submissions',
            { workshopid: workshopId, userid: userId, groupid: groupId },
            { submissions: [SUBMISSION] },
            { ...options, updateFrequency: CoreSite.FREQUENCY_OFTEN },
        );

        return submissions;
    }

    async getSubmission(
        workshopId: number,
        submissionId: number,
        options: CoreCourseActivityReadOptions = {},
    ): Promise<AddonModWorkshopSubmission> {
        const { submission } = await this.records.read<{ submission: AddonModWorkshopSubmission }>(
            this.about(workshopId, 'submission', submissionId),
            'mod_workshop_get_submission',
            { submissionid: submissionId },
            { submission: SUBMISSION },
            {
                ...options,
                // What was seen in a list opens without a connection too.
                standIn: () =>
                    this.records.findStored<
                        { submissions: AddonModWorkshopSubmission[] },
                        { submission: AddonModWorkshopSubmission }
                    >(
                        workshopId,
                        'mod_workshop_get_submissions',
                        String(submissionId),
                        ({ submissions }) =>
                            submissions.filter(({ id }) => id === submissionId).map((found) => ({ submission: found }))[0],
                        options.siteId,
                    ),
            },
        );

        return submission;
    }

    getGrades(workshopId: number, options?: CoreActivityWSOptions): Promise<AddonModWorkshopGrades> {
        return this.records.read<AddonModWorkshopGrades>(
            workshopId,
            'mod_workshop_get_grades',
            { workshopid: workshopId },
            {},
            options,
        );
    }

    async getGradesReport(
        workshopId: number,
        { groupId = 0, page = 0, perPage = REPORT_PAGE_SIZE, ...options }: AddonModWorkshopListOptions = {},
    ): Promise<AddonModWorkshopReport> {
        const { report } = await this.records.read<{ report: AddonModWorkshopReport }>(
            workshopId,
            'mod_workshop_get_grades_report',
            { workshopid: workshopId, groupid: groupId, page, perpage: perPage },
            { report: { grades: [{ userid: 0 }], totalcount: 0 } },
            { ...options, updateFrequency: CoreSite.FREQUENCY_OFTEN },
        );

        return report;
    }

    /** All rows of the report for a group. */
    async fetchAllGradeReports(workshopId: number, options: AddonModWorkshopListOptions): Promise<AddonModWorkshopReportRow[]> {
        const pages = await readPages(
            (page) => this.getGradesReport(workshopId, { ...options, page }),
            ({ totalcount }) => Math.ceil(totalcount / REPORT_PAGE_SIZE),
        );

        return pages.flatMap(({ grades }) => grades);
    }

    async getSubmissionAssessments(
        workshopId: number,
        submissionId: number,
        options?: CoreActivityWSOptions,
    ): Promise<AddonModWorkshopAssessment[]> {
        const { assessments } = await this.records.read<{ assessments: AddonModWorkshopAssessment[] }>(
            this.about(workshopId, 'submission', submissionId),
            'mod_workshop_get_submission_assessments',
            { submissionid: submissionId },
            { assessments: [ASSESSMENT] },
            options,
        );

        return assessments;
    }

    /** What a reviewer has to assess; the user by default. */
    async getReviewerAssessments(
        workshopId: number,
        { userId, ...options }: AddonModWorkshopListOptions = {},
    ): Promise<AddonModWorkshopAssessment[]> {
        const { assessments } = await this.records.read<{ assessments: AddonModWorkshopAssessment[] }>(
            workshopId,
            'mod_workshop_get_reviewer_assessments',
            { workshopid: workshopId, ...(userId && { userid: userId }) },
            { assessments: [ASSESSMENT] },
            options,
        );

        return assessments;
    }

    async getAssessment(
        workshopId: number,
        assessmentId: number,
        options: CoreCourseActivityReadOptions = {},
    ): Promise<AddonModWorkshopAssessment> {
        const { assessment } = await this.records.read<{ assessment: AddonModWorkshopAssessment }>(
            this.about(workshopId, 'assessment', assessmentId),
            'mod_workshop_get_assessment',
            { assessmentid: assessmentId },
            { assessment: ASSESSMENT },
            {
                ...options,
                standIn: () =>
                    this.records.findStored<
                        { assessments: AddonModWorkshopAssessment[] },
                        { assessment: AddonModWorkshopAssessment }
                    >(
                        workshopId,
                        'mod_workshop_get_reviewer_assessments',
                        String(assessmentId),
                        ({ assessments }) =>
                            assessments.filter(({ id }) => id === assessmentId).map((found) => ({ assessment: found }))[0],
                        options.siteId,
                    ),
            },
        );

        return assessment;
    }

    async getAssessmentForm(
        workshopId: number,
        assessmentId: number,
        { mode = 'assessment', ...options }: CoreCourseActivityReadOptions & { mode?: string } = {},
    ): Promise<AddonModWorkshopForm> {
        const {
            fields,
            current,
            options: settings,
            ...form
        } = await this.records.read<FormAnswer>(
            this.about(workshopId, 'assessment', assessmentId),
            'mod_workshop_get_assessment_form_definition',
            { assessmentid: assessmentId, mode },
            { dimenssionscount: 0, options: [ENTRY], fields: [ENTRY], current: [ENTRY] },
            { ...options, updateFrequency: CoreSite.FREQUENCY_RARELY },
        );

        return {
            ...form,
            options: this.utils.objectToKeyValueMap(settings, 'name', 'value') as Record<string, string>,
            fields: parseFields(fields),
            current: parseFields(current),
        };
    }

    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logActivityView(id, name, siteId);
    }

    logViewSubmission(submissionId: number, id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_workshop_view_submission', { submissionid: submissionId }, id, name, siteId);
    }

    /** @param submissionId As the user's device knows it. */
    announceSubmission(workshopId: number, cmId: number, submissionId: number | undefined, siteId: string): void {
        const data = { workshopId, cmId, ...(Number(submissionId) > 0 && { submissionId }) };
        this.events.trigger(AddonModWorkshopProvider.SUBMISSION_CHANGED, data, siteId);
    }

    announceAssessment(workshopId: number, assessmentId: number, siteId: string): void {
        const userId = this.sites.getCurrentSiteUserId();
        this.events.trigger(AddonModWorkshopProvider.ASSESSMENT_SAVED, { workshopId, assessmentId, userId }, siteId);
    }

    /** Makes old what is known of a workshop, where assessments are shown. */
    async refreshAssessments(workshopId: number, siteId: string): Promise<void> {
        try {
            await this.records.invalidateAnswers(workshopId, siteId);
        } finally {
            this.events.trigger(AddonModWorkshopProvider.ASSESSMENT_INVALIDATED, undefined, siteId);
        }
    }

    /** For what is read of a part of a workshop. `invalidateAnswers` of the workshop makes it old too. */
    about(workshopId: number, part: 'submission' | 'assessment', id: number): string {
        return `${workshopId}:${part}${id}`;
    }

    // What the site is told. Each fails if the site does not take it.

    /**
     * Gives the id of the new work.
     *
     * @param attachmentsId The draft area with the files; 0 for none.
     */
    async addSubmissionOnline(
        workshopId: number,
        title: string,
        content: string,
        attachmentsId = 0,
        siteId?: string,
    ): Promise<number> {
        const answer = await this.write<{ submissionid?: number }>(
            'mod_workshop_add_submission',
            { workshopid: workshopId, title, content, attachmentsid: attachmentsId },
            siteId,
            ({ submissionid }) => !!submissionid,
        );

        return answer.submissionid!;
    }

    /** @param attachmentsId The draft area with the files; 0 leaves them as they are. */
    async updateSubmissionOnline(
        submissionId: number,
        title: string,
        content: string,
        attachmentsId = 0,
        siteId?: string,
    ): Promise<number> {
        const params = { submissionid: submissionId, title, content, attachmentsid: attachmentsId };
        await this.write('mod_workshop_update_submission', params, siteId);

        return submissionId;
    }

    async deleteSubmissionOnline(submissionId: number, siteId?: string): Promise<number> {
        await this.write('mod_workshop_delete_submission', { submissionid: submissionId }, siteId);

        return submissionId;
    }

    /** Gives the grade of the work in percent, if the site tells it. */
    async updateAssessmentOnline(
        assessmentId: number,
        inputData: AddonModWorkshopInputData,
        siteId?: string,
    ): Promise<number | undefined> {
        const { rawgrade } = await this.write<{ rawgrade?: number }>(
            'mod_workshop_update_assessment',
            { assessmentid: assessmentId, data: this.utils.objectToArrayOfObjects(inputData, 'name', 'value') },
            siteId,
        );

        return rawgrade;
    }

    /** @param gradeOver Points in place of what the reviewers gave; negative for none. */
    async evaluateSubmissionOnline(
        submissionId: number,
        feedback: string,
        published: boolean,
        gradeOver: number | '',
        siteId?: string,
    ): Promise<true> {
        const gradeover = Number(gradeOver) < 0 ? '' : gradeOver;
        const params = {
            submissionid: submissionId,
            feedbacktext: feedback,
            feedbackformat: 1,
            published: published ? 1 : 0,
            gradeover,
        };
        await this.write('mod_workshop_evaluate_submission', params, siteId);

        return true;
    }

    /** @param gradingGradeOver Points for assessing in place of those that the site worked out; negative for none. */
    async evaluateAssessmentOnline(
        assessmentId: number,
        feedback: string,
        weight: number,
        gradingGradeOver: number | '',
        siteId?: string,
    ): Promise<true> {
        const gradinggradeover = Number(gradingGradeOver) < 0 ? '' : gradingGradeOver;
        const params = { assessmentid: assessmentId, feedbacktext: feedback, feedbackformat: 1, weight, gradinggradeover };
        await this.write('mod_workshop_evaluate_assessment', params, siteId);

        return true;
    }

    private async write<Answer extends object>(
        method: string,
        params: object,
        siteId?: string,
        isTaken = ({ status }: WriteAnswer & Answer): boolean => !!status,
    ): Promise<Answer> {
        const site = await this.sites.getSite(siteId);
        const answer = await site.write<WriteAnswer & Answer>(method, params as Record<string, unknown>);
        if (!isTaken(answer)) {
            throw CoreWSError.refused(answer.warnings?.[0]?.message ?? '');
        }

        return answer;
    }
}
