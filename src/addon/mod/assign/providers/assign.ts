import { inject, Service } from '@angular/core';

import { CoreInterceptor } from '@classes/interceptor';
import { CoreAppProvider } from '@providers/app';
import { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreOutboxDraft } from '@providers/sync/outbox';
import { CoreWSError } from '@providers/ws';
import type { CoreWSExternalWarning } from '@providers/ws/records';

import type { AddonModAssignPluginSources } from '../classes/submission-handler';
import { AddonModAssignHelper } from './assign-helper';
import {
    type AddonModAssignGivenGrade,
    type AddonModAssignGrading,
    AddonModAssignOfflineProvider,
    AddonModAssignOfflineSubmissionEntry,
    type AddonModAssignSeenDates,
} from './assign-offline';
import { AddonModAssignReading } from './assign-reading';
import { AddonModAssignSync } from './assign-sync';
import type { AddonModAssignPluginData, AddonModAssignSubmission } from './records';
import { getGradedDate, GradingStatus, SubmissionStatus } from './statuses';

/** With what a form began is only for the app to compare. */
export const withoutShown = (pluginData: AddonModAssignPluginData): AddonModAssignPluginData =>
    Object.fromEntries(
        Object.entries(pluginData).map(([name, data]) => [
            name,
            data && typeof data === 'object' && 'shown' in data
                ? Object.fromEntries(Object.entries(data).filter(([key]) => key !== 'shown'))
                : data,
        ]),
    );

/**
 * Assignments: work that students hand in and graders look at. What is handed in or graded is stored first and then sent, at once if
 * there is a connection.
 */
@Service()
export class AddonModAssignProvider extends AddonModAssignReading {
    static readonly ROOT_CACHE_KEY = 'bvaModAssign:';

    static readonly SUBMISSION_STATUS_NEW = SubmissionStatus.new;
    static readonly SUBMISSION_STATUS_DRAFT = SubmissionStatus.draft;
    static readonly SUBMISSION_STATUS_SUBMITTED = SubmissionStatus.submitted;
    static readonly SUBMISSION_STATUS_REOPENED = SubmissionStatus.reopened;
    static readonly GRADING_STATUS_GRADED = GradingStatus.graded;
    static readonly GRADING_STATUS_NOT_GRADED = GradingStatus.notGraded;
    static readonly GRADED_FOLLOWUP_SUBMIT = GradingStatus.gradedFollowUpSubmit;
    static readonly MARKING_WORKFLOW_STATE_RELEASED = GradingStatus.released;
    /** Stands for submissions without a current grade, where lists are filtered by status. */
    static readonly NEED_GRADING = 'needgrading';

    static readonly WARN_GROUPS_REQUIRED = 'warnrequired';
    static readonly WARN_GROUPS_OPTIONAL = 'warnoptional';
    static readonly UNLIMITED_ATTEMPTS = -1;
    static readonly ATTEMPT_REOPEN_METHOD_NONE = 'none';
    /** Graders say who may try again. Where it goes on until students pass, the grade alone decides. */
    static readonly ATTEMPT_REOPEN_METHOD_MANUAL = 'manual';

    static readonly SUBMISSION_SAVED_EVENT = 'addon_mod_assign_submission_saved';
    static readonly SUBMITTED_FOR_GRADING_EVENT = 'addon_mod_assign_submitted_for_grading';
    static readonly GRADED_EVENT = 'addon_mod_assign_graded';

    private readonly app = inject(CoreAppProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);
    /** By account. */
    private readonly gradingOfflineEnabled = new Map<string, boolean>();
    /** What was given last, by account, assignment and student: it may reach the site when the form of the next has been read. */
    private readonly given = new Map<string, AddonModAssignGivenGrade[]>();

    /**
     * Hands in what the plug-ins prepared for being stored: their files are uploaded on the way. Gives whether the site has it, or
     * fails when the site refuses it.
     *
     * @param allowOffline Whether it may wait for a connection.
     * @param timemodified When the submission that the student changed was last changed on the site.
     * @param hasDrafts Whether submitting for grading is a step of its own.
     */
    async saveSubmission(
        assignId: number,
        courseId: number,
        pluginData: AddonModAssignPluginData,
        allowOffline: boolean,
        timemodified: number,
        hasDrafts: boolean,
        userId?: number,
        siteId = this.sites.getCurrentSiteId(),
        draft?: CoreOutboxDraft,
        sources?: AddonModAssignPluginSources,
    ): Promise<boolean> {
        if (!allowOffline && !this.app.isOnline()) {
            throw CoreWSError.notReached(this.translate.instant('core.networkerrormsg'));
        }
        const row = await this.offline.createSubmission(
            assignId,
            courseId,
            pluginData,
            timemodified,
            !hasDrafts,
            userId,
            siteId,
            sources,
        );

        return this.handIn(row, siteId, draft);
    }

    /** Fails when the site does not take it. */
    saveSubmissionOnline(assignId: number, pluginData: AddonModAssignPluginData, siteId?: string): Promise<void> {
        return this.write('mod_assign_save_submission', { assignmentid: assignId, plugindata: pluginData }, siteId);
    }

    /** Ends the work on a submission, with all that waits of it. Gives whether the site has it. */
    async submitForGrading(
        assignId: number,
        courseId: number,
        isStatementAccepted: boolean,
        timemodified: number,
        siteId = this.sites.getCurrentSiteId(),
    ): Promise<boolean> {
        const row = await this.offline.createSubmitted(
            assignId,
            courseId,
            true,
            isStatementAccepted,
            timemodified,
            undefined,
            siteId,
        );

        return this.handIn(row, siteId);
    }

    submitForGradingOnline(assignId: number, isStatementAccepted: boolean, siteId?: string): Promise<void> {
        const params = { assignmentid: assignId, acceptsubmissionstatement: Number(isStatementAccepted) };

        return this.write('mod_assign_submit_for_grading', params, siteId);
    }

    /** Whether grades may wait. Other sites could not show what the student's grade is meanwhile. */
    async isGradingOfflineEnabled(siteId = this.sites.getCurrentSiteId()): Promise<boolean> {
        const known = this.gradingOfflineEnabled.get(siteId);
        if (known !== undefined) {
            return known;
        }
        const isEnabled = await this.grades.isGradeItemsAvailable(siteId);
        this.gradingOfflineEnabled.set(siteId, isEnabled);

        return isEnabled;
    }

    /**
     * Gives whether the site has the grade, or fails when it refuses it, or has a newer grade or newer work than the grader saw.
     *
     * @param grading For the student whom `getStudentKey` names.
     * @param shown What the form showed; by default what was read last.
     */
    async submitGradingForm(
        grading: AddonModAssignGrading,
        shown: AddonModAssignSeenDates = {},
        siteId = this.sites.getCurrentSiteId(),
        draft?: CoreOutboxDraft,
    ): Promise<boolean> {
        const { assignid, userid, grade, plugindata } = grading;
        const stored = await this.getSeenDates(assignid, userid, siteId);
        const workDate = shown.workDate ?? stored.workDate;
        if (!(await this.isGradingOfflineEnabled(siteId))) {
            const row = this.offline.createGrade(grading, { gradedDate: shown.gradedDate, workDate });
            await AddonModAssignSync.instance.sendGrade(row, { siteId, wasTaken: shown.gradedDate === undefined });
            await this.utils.ignoreErrors(AddonModAssignSync.instance.enterGrade(row, siteId));

            return true;
        }
        const waiting = await this.offline.getAssignSubmissionsGrade(assignid, siteId).catch(() => []);
        const earlier = waiting.find((row) => row.userid === userid);
        const toAll = waiting.filter(({ applytoall }) => applytoall);
        const mates = toAll.length
            ? await AddonModAssignHelper.instance.findTeamMates(grading, siteId).catch(() => toAll.map((row) => row.userid))
            : [];
        const key = [siteId, assignid, userid].join('#');
        const ofGroups = toAll
            .filter((row) => row === earlier || mates.includes(row.userid))
            .map((row) => ({ grade: row.grade, plugindata: row.plugindata }));
        const groupGrades = [...(earlier?.groupgrades ?? []), ...ofGroups, ...(this.given.get(key) ?? [])];
        const gradedDate = earlier?.onlinegradeddate ?? shown.gradedDate ?? stored.gradedDate;
        const row = this.offline.createGrade(grading, { gradedDate, workDate }, groupGrades);
        this.given.set(key, [{ grade, plugindata }]);
        if (earlier?.applytoall && !grading.applytoall) {
            await AddonModAssignSync.instance.handOnGroupGrade(earlier, !!grading.addattempt, siteId);
        }

        return (await AddonModAssignSync.instance.grades.submit(row, siteId, undefined, draft)).sent;
    }

    async submitGradingFormOnline(grading: Omit<AddonModAssignGrading, 'courseid'>, siteId?: string): Promise<void> {
        const { assignid, userid, outcomes, plugindata, grade, attemptnumber, addattempt, workflowstate, applytoall } = grading;
        const site = await this.sites.getSite(siteId);
        const student = userid || site.getUserId();
        const feedback = withoutShown(plugindata);
        const values = { grade, attemptnumber, addattempt, workflowstate, applytoall };
        if (site.wsAvailable('mod_assign_submit_grading_form')) {
            const chosen = Object.entries(outcomes).map(([item, value]) => [`outcome_${item}[${student}]`, value]);
            const { grade: _, ...others } = values;
            const given = grade === null ? others : values;
            const form = CoreInterceptor.serialize({ ...given, ...Object.fromEntries(chosen), ...feedback }, true);
            const params = { assignmentid: assignid, userid: student, jsonformdata: JSON.stringify(form) };

            return this.write('mod_assign_submit_grading_form', params, siteId);
        }
        if (grade === null) {
            throw CoreWSError.refused(this.translate.instant('core.grades.badgrade'));
        }
        // This function knows only numbers.
        const params = {
            assignmentid: assignid,
            userid: student,
            ...values,
            grade: grade === '' ? -1 : grade,
            plugindata: feedback,
        };
        await site.write('mod_assign_save_grade', params, { responseExpected: false });
    }

    /**
     * What is refused while somebody waits leaves its table without a trace, since the form still shows it. Who submits for grading has no
     * such form: so the row is put back, to be refused again while nobody waits. Then it stays readable in the assignment.
     */
    private async handIn(
        handed: AddonModAssignOfflineSubmissionEntry,
        siteId: string,
        draft?: CoreOutboxDraft,
    ): Promise<boolean> {
        const sync = AddonModAssignSync.instance;
        const row = { ...handed, seen: handed.seen ?? (await this.findSeen(handed, siteId)) };
        try {
            return (await sync.submissions.submit(row, siteId, undefined, draft)).sent;
        } catch (error) {
            const hasContent = Object.keys(row.plugindata).length > 0;
            if (hasContent && sync.isRefusal(error) && !(await this.sites.getSite(siteId)).isOfflineDisabled()) {
                await this.offline.submissions.put(row, siteId);
                void sync.submissions.syncSite(siteId).catch(() => undefined);
            }
            throw error;
        }
    }

    /** The submission that a student has seen: until theirs is sent, the site may tell of another one. */
    private async findSeen(
        { assignid, courseid, onlinetimemodified }: AddonModAssignOfflineSubmissionEntry,
        siteId: string,
    ): Promise<AddonModAssignSubmission | null> {
        // What was written is not stored yet, so it must not wait for the site.
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        try {
            const assign = await this.getAssignmentById(courseid, assignid, stored);
            const { lastattempt } = await this.getSubmissionStatus(assignid, stored);
            const submission = this.getSubmissionObjectFromAttempt(assign, lastattempt);

            return submission?.timemodified === onlinetimemodified ? submission : null;
        } catch {
            return null;
        }
    }

    /** Since when the grade and the work of a student are as the grader has seen them. */
    async getSeenDates(
        assignId: number,
        studentKey: number,
        siteId?: string,
    ): Promise<{ gradedDate: number; workDate: number | null }> {
        const who = { userId: Math.abs(studentKey), isBlind: studentKey < 0 };
        const stored = { siteId, readingStrategy: CoreSitesReadingStrategy.OnlyCache };
        const seen = await this.getSubmissionStatus(assignId, { ...who, ...stored }).catch(() => undefined);
        const { submission, teamsubmission } = seen?.lastattempt ?? {};

        return {
            gradedDate: getGradedDate(seen?.feedback),
            workDate: seen ? ((teamsubmission ?? submission)?.timemodified ?? 0) : null,
        };
    }

    /** Fails with the first of the warnings that the site answers. */
    private async write(method: string, params: Record<string, unknown>, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        const warnings = await site.write<CoreWSExternalWarning[] | undefined>(method, params);
        if (warnings?.length) {
            throw warnings[0];
        }
    }
}
