import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { AddonModAssignProvider } from './assign';
import { AddonModAssignHelperProvider } from './assign-helper';
import { AddonModAssignOfflineProvider } from './assign-offline';
import type {
    AddonModAssignAssign,
    AddonModAssignGrade,
    AddonModAssignListedSubmission,
    AddonModAssignSubmission,
} from './records';
import { GradingStatus, SubmissionStatus } from './statuses';

const { NEED_GRADING } = AddonModAssignProvider;

/** Makes the rows in which graders see who has handed in something. */
@Service()
export class AddonModAssignSubmissionRows {
    private readonly assignments = inject(AddonModAssignProvider);
    private readonly helper = inject(AddonModAssignHelperProvider);
    private readonly offline = inject(AddonModAssignOfflineProvider);
    private readonly translate = inject(TranslateService);

    /** Those of a group, in the order of the site. @param filter A status, or `NEED_GRADING`; all without it. */
    async getRows(
        assign: AddonModAssignAssign,
        submissions: AddonModAssignSubmission[],
        groupId: number,
        filter: string | undefined,
        siteId: string,
    ): Promise<AddonModAssignListedSubmission[]> {
        const options = { cmId: assign.cmid, siteId };
        const [listed, grades, waiting] = await Promise.all([
            this.helper.getSubmissionsUserData(assign, submissions, groupId, options),
            assign.markingworkflow ? [] : this.assignments.getAssignmentGrades(assign.id, options),
            this.offline.getAssignSubmissionsGrade(assign.id, siteId).catch(() => []),
        ]);
        const all = await Promise.all(
            listed.map(async (row) =>
                row.isOfTeam ? { ...row, gradingstatus: await this.findGradingStatus(assign, row, grades, siteId) } : row,
            ),
        );
        const status = filter === NEED_GRADING ? SubmissionStatus.submitted : filter;
        const candidates = all.filter((row) => !status || row.status === status);
        const gradedAt = new Map<number, number>();
        for (const { userid, timemodified } of grades) {
            gradedAt.set(userid, Math.max(timemodified, gradedAt.get(userid) ?? 0));
        }
        const needsGrade = async (row: AddonModAssignListedSubmission) => {
            const time = row.gradingstatus === GradingStatus.graded && gradedAt.get(row.userid!);

            // Whoever cannot be checked now is rather shown than missed.
            return time ? time < row.timemodified : this.assignments.needsSubmissionToBeGraded(row, assign.id).catch(() => true);
        };
        const isWanted = await Promise.all(candidates.map((row) => filter !== NEED_GRADING || needsGrade(row)));
        // Whose grade it is the site does not tell where names are hidden, so each work says itself whether it has changed.
        const hasChanged = await Promise.all(
            candidates.map(async (row) => {
                const time = gradedAt.get(row.userid!);
                if (assign.markingworkflow || row.gradingstatus !== GradingStatus.graded) {
                    return false;
                }

                return time || !row.blindid
                    ? !!time && time < row.timemodified
                    : this.assignments.needsSubmissionToBeGraded(row, assign.id).catch(() => false);
            }),
        );
        const waitingSince = new Map(waiting.map(({ userid, timemodified }) => [userid, timemodified]));

        return candidates
            .map((row, index) => ({ row, hasFollowUp: hasChanged[index] }))
            .filter((_, index) => isWanted[index])
            .map(({ row, hasFollowUp }) => {
                const isWaiting = (waitingSince.get(row.submitid!) ?? 0) > row.timemodified;

                return this.describe(row, hasFollowUp, isWaiting);
            });
    }

    private async findGradingStatus(
        assign: AddonModAssignAssign,
        { userid, submitid, blindid }: AddonModAssignListedSubmission,
        grades: AddonModAssignGrade[],
        siteId: string,
    ): Promise<string | undefined> {
        if (userid && !assign.markingworkflow) {
            // A grade below nothing is none.
            const isGraded = grades.some((entry) => entry.userid === userid && parseFloat(entry.grade ?? '0') >= 0);

            return isGraded ? GradingStatus.graded : GradingStatus.notGraded;
        }
        const options = { userId: submitid, isBlind: !!blindid, cmId: assign.cmid, siteId };

        return (await this.assignments.getSubmissionStatus(assign.id, options).catch(() => undefined))?.lastattempt
            ?.gradingstatus;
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
            gradingStatusTranslationId: isWaiting
                ? 'addon.mod_assign.gradenotsynced'
                : saysNothing
                  ? ''
                  : this.assignments.getSubmissionGradingStatusTranslationId(gradingstatus),
        };
    }
}
