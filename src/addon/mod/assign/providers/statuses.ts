import { CoreSiteClock } from '@providers/site-clock';
import { CoreTextUtils } from '@providers/utils/text';

import type {
    AddonModAssignAssign,
    AddonModAssignFeedback,
    AddonModAssignPlugin,
    AddonModAssignPreviousAttempt,
    AddonModAssignSubmission,
    AddonModAssignSubmissionAttempt,
} from './records';

/** How far a submission is, as sites name it. */
export const SubmissionStatus = {
    new: 'new',
    draft: 'draft',
    submitted: 'submitted',
    reopened: 'reopened',
} as const;

export const GradingStatus = {
    graded: 'graded',
    notGraded: 'notgraded',
    /** Graded, and changed by the student since. Only the app says so. */
    gradedFollowUpSubmit: 'gradedfollowupsubmit',
    /** The grade is open to the student, where marking has a workflow. */
    released: 'released',
} as const;

export type AddonModAssignColor = 'success' | 'info' | 'danger' | 'light' | 'warning';

/** Colour of a submission's status; also of those that say why there is no submission. */
export function getSubmissionStatusColor(status: string): AddonModAssignColor {
    switch (status) {
        case SubmissionStatus.submitted:
            return 'success';
        case SubmissionStatus.draft:
            return 'info';
        case SubmissionStatus.new:
        case 'noattempt':
        case 'noonlinesubmissions':
        case 'nosubmission':
        case GradingStatus.gradedFollowUpSubmit:
            return 'danger';
        default:
            return 'light';
    }
}

export function getSubmissionGradingStatusColor(status?: string): AddonModAssignColor {
    switch (status) {
        case GradingStatus.graded:
        case GradingStatus.released:
            return 'success';
        case GradingStatus.notGraded:
        case GradingStatus.gradedFollowUpSubmit:
            return 'danger';
        default:
            return 'light';
    }
}

/** Key of the text for a grading status, which may be a state of the marking workflow. */
export function getSubmissionGradingStatusTranslationId(status?: string): string | undefined {
    if (!status) {
        return undefined;
    }
    const { graded, notGraded, gradedFollowUpSubmit } = GradingStatus;
    const isState = ![graded, notGraded, gradedFollowUpSubmit].some((other) => other === status);

    return `addon.mod_assign.${isState ? 'markingworkflowstate' : ''}${status}`;
}

/** What the user, or the user's group, works on. */
export function getSubmissionObjectFromAttempt(
    assign: Pick<AddonModAssignAssign, 'teamsubmission'>,
    attempt?: AddonModAssignSubmissionAttempt,
): AddonModAssignSubmission | undefined {
    return (assign.teamsubmission ? attempt?.teamsubmission : attempt?.submission) ?? undefined;
}

/** Whether work is still taken: only the dates, locks and earlier submissions count. */
export function isSubmissionOpen(
    assign: AddonModAssignAssign | undefined,
    status: { lastattempt?: AddonModAssignSubmissionAttempt } | undefined,
): boolean {
    if (!assign || !status) {
        return false;
    }
    const attempt = status.lastattempt;
    const { allowsubmissionsfromdate = 0, cutoffdate = 0 } = assign;
    // An extension never makes the time shorter, and without an end there is nothing to extend.
    const end = cutoffdate && Math.max(cutoffdate, attempt?.extensionduedate ?? 0);
    const now = CoreSiteClock.instance.getLastSecond(undefined, allowsubmissionsfromdate, end);
    const isDone =
        !!assign.submissiondrafts && getSubmissionObjectFromAttempt(assign, attempt)?.status === SubmissionStatus.submitted;

    return !attempt?.locked && allowsubmissionsfromdate <= now && (!end || now <= end) && !isDone;
}

/** Whether work that waits to be sent can be submitted for grading. */
export function canSubmitOffline(
    assign: AddonModAssignAssign,
    status: { lastattempt?: AddonModAssignSubmissionAttempt },
): boolean {
    const { submission, teamsubmission, submissiongroup } = status.lastattempt ?? {};
    const isSubmitted = [submission, teamsubmission].some((entry) => entry?.status === SubmissionStatus.submitted);
    const lacksGroup = !!teamsubmission && !!assign.preventsubmissionnotingroup && !submissiongroup;

    return (
        isSubmissionOpen(assign, status) &&
        !!(submission || teamsubmission) &&
        !isSubmitted &&
        !lacksGroup &&
        !!assign.submissiondrafts
    );
}

/** When a student was given something; 0 for never. What comes without a grade may have no date but its own. */
export const getGradedDate = (feedback?: AddonModAssignFeedback): number =>
    feedback?.gradeddate || feedback?.grade?.timemodified || 0;

/** Whether a record has a grade. Whoever opens the grading in a browser, or lets a student try again, leaves one without. */
export const isGrade = (grade?: string): boolean => Number(grade ?? -1) >= 0;

/** What a student was told of an attempt before the last one. */
export const getFeedbackOfEarlier = ({ grade, feedbackplugins }: AddonModAssignPreviousAttempt): AddonModAssignFeedback => ({
    grade,
    gradefordisplay: grade?.gradefordisplay,
    gradeddate: isGrade(grade?.grade) ? grade?.timemodified : 0,
    plugins: feedbackplugins,
});

/** Whether there is anything to read. What comes without a grade may have no date. */
export const isGiven = ({ gradeddate, plugins }: AddonModAssignFeedback): boolean => !!gradeddate || !!plugins?.some(hasContent);

/** Whether it is feedback to the last attempt. The date alone may still be that of a grade for the one before. */
export const isOfLastAttempt = (feedback: AddonModAssignFeedback): boolean =>
    isGrade(feedback.grade?.grade) || isGiven({ ...feedback, gradeddate: 0 });

const hasContent = ({ editorfields, fileareas }: AddonModAssignPlugin): boolean =>
    !!editorfields?.some(({ text }) => !CoreTextUtils.instance.htmlIsBlank(text)) ||
    !!fileareas?.some((area) => area?.files?.length);

/**
 * Whether a student has handed in something else since a grader looked at the work.
 *
 * @param seenDate When the work had been changed last, as the grader saw it; nothing if that is not known.
 */
export const isNewerWork = (work?: AddonModAssignSubmission, seenDate?: number | null): boolean =>
    !!work && work.status !== SubmissionStatus.new && work.timemodified > (seenDate ?? Infinity);

/** Whether graders must not learn whose work it is. */
export const isBlindMarking = (assign: Pick<AddonModAssignAssign, 'blindmarking' | 'revealidentities'>): boolean =>
    !!assign.blindmarking && !assign.revealidentities;

/** Whose work it is, by the id or the blind id; 0 for that of a group. */
export const getOwner = ({ userid = 0, blindid }: AddonModAssignSubmission): number => (userid > 0 ? userid : (blindid ?? 0));

/**
 * Tells students apart in what graders leave on this device. A blind id is negative there: it may be the id of somebody else, who would
 * get the grade once names are revealed.
 */
export const getStudentKey = ({ hasBlindId }: Pick<AddonModAssignAssign, 'hasBlindId'>, submitId: number): number =>
    hasBlindId ? -submitId : submitId;
