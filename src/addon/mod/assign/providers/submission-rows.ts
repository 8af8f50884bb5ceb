import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import type { CoreSitesReadingStrategy } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import { inParts } from '@providers/utils/promises';

import { AddonModAssignProvider } from './assign';
import { AddonModAssignHelperProvider } from './assign-helper';
import { AddonModAssignGradeDrafts } from './grade-drafts';
import type { AddonModAssignAssign, AddonModAssignListedSubmission, AddonModAssignSubmission } from './records';
import { getOwner, getStudentKey, GradingStatus, isBlindMarking, isGrade, SubmissionStatus } from './statuses';

const { NEED_GRADING } = AddonModAssignProvider;

/** Before any work. */
const NEVER = 0;

const isGraded = ({ gradingstatus }: AddonModAssignSubmission): boolean =>
    gradingstatus === GradingStatus.graded || gradingstatus === GradingStatus.released;

const hasBlindId = ({ blindid, submitid }: AddonModAssignListedSubmission): boolean => blindid === submitid;

/** Makes the rows in which graders see who has handed in something. */
@Service()
export class AddonModAssignSubmissionRows {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly gradeDrafts = inject(AddonModAssignGradeDrafts);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly translate = inject(TranslateService);

    /**
     * Those of a group, in the order of the site.
     *
     * @param filter A status, or `NEED_GRADING`; all without it.
     * @param changed What `findChanged` gave.
     */
    async getRows(
        assign: AddonModAssignAssign,
        submissions: AddonModAssignSubmission[],
        groupId: number,
        filter: string | undefined,
        siteId: string,
        changed: ReadonlyMap<number, boolean> = new Map(),
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<AddonModAssignListedSubmission[]> {
        const options = { cmId: assign.cmid, siteId, readingStrategy };
        const readGrades = () => this.assignments.getAssignmentGrades(assign.id, options);
        const [listed, known] = await Promise.all([
            this.helper.getSubmissionsUserData(assign, submissions, groupId, options),
            assign.markingworkflow ? (filter === NEED_GRADING ? readGrades().catch(() => undefined) : undefined) : readGrades(),
        ]);
        const grades = known ?? [];
        const waiting = await this.helper.getWaitingGrades(assign.id, siteId);
        // A grade below nothing is none.
        const graded = new Set(grades.filter(({ grade }) => Number(grade ?? 0) >= 0).map(({ userid }) => userid));
        const gradedTeams = new Set(listed.filter(({ userid }) => graded.has(userid!)).map(({ groupid }) => groupid));
        const all = await inParts(listed, async (row) =>
            row.isOfTeam ? { ...row, ...(await this.findGrading(assign, row, graded, gradedTeams, options)) } : row,
        );
        const status = filter === NEED_GRADING ? SubmissionStatus.submitted : filter;
        const gradedAt = new Map<number, number>();
        for (const { userid, timemodified } of grades) {
            gradedAt.set(userid, Math.max(timemodified, gradedAt.get(userid) ?? 0));
        }
        const hasChanged = ({ gradeddate, id, userid, timemodified }: AddonModAssignListedSubmission) =>
            changed.get(id) || (gradeddate ?? gradedAt.get(userid!) ?? Infinity) < timemodified;

        // A marking workflow can end without a grade. Those of others are not told with names hidden.
        const lacksGrade = ({ gradingstatus, userid, isOfTeam }: AddonModAssignListedSubmission) =>
            !!known && gradingstatus === GradingStatus.released && !!userid && !isOfTeam && !graded.has(userid);

        return all
            .filter((row) => !status || row.status === status)
            .filter(
                (row) => filter !== NEED_GRADING || !isGraded(row) || lacksGrade(row) || changed.has(row.id) || hasChanged(row),
            )
            .map((row) => {
                const hasFollowUp = !assign.markingworkflow && row.gradingstatus === GradingStatus.graded && hasChanged(row);
                const key = getStudentKey({ hasBlindId: hasBlindId(row) }, row.submitid!);
                const isWaiting = (waiting.get(key)?.timemodified ?? 0) > row.timemodified;

                return this.describe(row, hasFollowUp, isWaiting);
            });
    }

    /**
     * The ids of submissions that may have changed since they were graded, and whether that is certain, where names are hidden: there the
     * site tells neither whose a grade is nor when a work was graded, but how many need a grade. None of those may be missing.
     */
    async findChanged(
        assign: AddonModAssignAssign,
        submissions: AddonModAssignSubmission[],
        siteId: string,
        readingStrategy?: CoreSitesReadingStrategy,
    ): Promise<ReadonlyMap<number, boolean>> {
        if (!isBlindMarking(assign)) {
            return new Map();
        }
        const options = { cmId: assign.cmid, siteId };
        const [participants, grades, { gradingsummary }, gradedHere] = await Promise.all([
            this.helper.getParticipants(assign, 0, { ...options, readingStrategy }),
            this.assignments.getAssignmentGrades(assign.id, { ...options, readingStrategy }),
            this.assignments.getSubmissionStatus(assign.id, options),
            this.gradeDrafts.getGradedVersions(assign.id, siteId),
        ]);
        const times = grades.filter(({ grade }) => isGrade(grade)).map(({ timemodified }) => timemodified);
        // Sites list the work of who has left the course too, but do not count it. That of a team has no owner.
        const owners = new Set([0, ...participants.map(({ id }) => id)]);
        const submitted = submissions.filter(
            (entry) => entry.status === SubmissionStatus.submitted && owners.has(getOwner(entry)),
        );
        const graded = submitted.filter(isGraded);
        const count = (gradingsummary?.submissionsneedgradingcount ?? 0) - (submitted.length - graded.length);
        const isOfThisVersion = (submission: AddonModAssignSubmission) =>
            gradedHere.get(getStudentKey({ hasBlindId: !submission.userid }, getOwner(submission))) === submission.timemodified;
        // What is older than all grades is older than its own, and what is newer than all is newer.
        const possible = graded.filter((entry) => entry.timemodified > Math.min(...times) && !isOfThisVersion(entry));
        const certain = possible.length <= count ? possible : possible.filter((entry) => entry.timemodified > Math.max(...times));

        return new Map((certain.length < count ? possible : certain).map((entry) => [entry.id, certain.includes(entry)]));
    }

    private async findGrading(
        assign: AddonModAssignAssign,
        { userid, submitid, blindid, groupid }: AddonModAssignListedSubmission,
        graded: ReadonlySet<number>,
        gradedTeams: ReadonlySet<number | undefined>,
        readOptions: CoreActivityWSOptions,
    ): Promise<Pick<AddonModAssignListedSubmission, 'gradeddate' | 'gradingstatus'>> {
        const hasGrade = !!userid && graded.has(userid);
        // Who has handed in nothing may be missing among the grades, though their group has one.
        if (userid && !assign.markingworkflow && (hasGrade || !gradedTeams.has(groupid))) {
            return { gradingstatus: hasGrade ? GradingStatus.graded : GradingStatus.notGraded };
        }
        const options = { ...readOptions, userId: submitid, isBlind: !!blindid };
        const status = await this.assignments.getSubmissionStatus(assign.id, options).catch(() => undefined);

        const gradingstatus = status?.lastattempt?.gradingstatus;

        return {
            gradingstatus,
            gradeddate: status?.feedback?.gradeddate ?? (gradingstatus === GradingStatus.released ? NEVER : undefined),
        };
    }

    /**
     * @param hasFollowUp Whether the work has changed since it was graded.
     * @param isWaiting Whether a grade is on this device and not on the site.
     */
    private describe(
        row: AddonModAssignListedSubmission,
        hasFollowUp: boolean,
        isWaiting: boolean,
    ): AddonModAssignListedSubmission {
        const gradingstatus = hasFollowUp ? GradingStatus.gradedFollowUpSubmit : row.gradingstatus;
        const statusColor = this.assignments.getSubmissionStatusColor(row.status);
        const gradingColor = isWaiting ? '' : this.assignments.getSubmissionGradingStatusColor(gradingstatus);
        const isGradingEnough = statusColor === 'success' && !!gradingstatus;
        const saysNothing = statusColor === 'danger' && gradingColor === 'danger';

        return {
            ...row,
            gradingstatus,
            statusColor,
            gradingColor,
            statusTranslated: isGradingEnough
                ? ''
                : (this.translate.instant(`addon.mod_assign.submissionstatus_${row.status}`) as string),
            isWaiting,
            gradingStatusTranslationId: isWaiting
                ? 'addon.mod_assign.gradenotsynced'
                : saysNothing
                  ? ''
                  : this.assignments.getSubmissionGradingStatusTranslationId(gradingstatus),
        };
    }
}
