import { CoreTextUtils } from '@providers/utils/text';

import { ExamplesMode, WorkshopPhase } from '../constants';
import type {
    AddonModWorkshopAccess,
    AddonModWorkshopData,
    AddonModWorkshopReportRow,
    AddonModWorkshopSubmission,
    AddonModWorkshopTask,
} from '../providers/records';

/** Something that was handed in, as lists and pages show it. */
export interface AddonModWorkshopWork {
    /** Negative for one that waits to be sent; none for people who have handed in nothing. */
    id?: number;
    authorid: number;
    /** HTML. */
    title: string;
    /** Seconds. */
    timemodified?: number;
    /** Points that the reviewers gave. */
    grade?: number;
    /** Points that a teacher gave instead. */
    gradeover?: number;
    /** How many people have assessed it. */
    received?: number;
    /** How many works its author has assessed. */
    given?: number;
    isWaiting?: boolean;
    /** Whether it is to be deleted, which the site does not know yet. */
    isDeleted?: boolean;
}

/** A feedback, if it says anything: an editor that was left empty sends a paragraph without words. */
export const getFeedback = (html: string | null | undefined): string =>
    html && !CoreTextUtils.instance.htmlIsBlank(html) ? html : '';

/** Whether something was graded. 0 is a grade. */
export const isGraded = (grade: unknown): boolean => grade !== null && grade !== undefined && grade !== '';

/** Points in place of a percentage; nothing if there is none. */
export function toPoints(percent: number | string | null | undefined, most: number, decimals = 0): number | undefined {
    return isGraded(percent) ? Number(((Number(percent) * most) / 100).toFixed(decimals)) : undefined;
}

export function isTaskDone(tasks: AddonModWorkshopTask[], code: string): boolean {
    return tasks.some((task) => task.code === code && ['1', 'true'].includes(String(task.completed)));
}

/** Whether the user takes part by handing in something. */
export function canSubmit(
    { phase, useexamples, examplesmode }: AddonModWorkshopData,
    { cansubmit, canmanageexamples }: AddonModWorkshopAccess,
    submissionTasks: AddonModWorkshopTask[],
): boolean {
    const needsExamples = !!useexamples && examplesmode === ExamplesMode.beforeSubmission;

    return (
        phase > WorkshopPhase.setup &&
        cansubmit &&
        (!needsExamples || canmanageexamples || isTaskDone(submissionTasks, 'examples'))
    );
}

/** Whether the user may have something to assess. */
export function canAssess({ phase }: AddonModWorkshopData, { cansubmit, assessingallowed }: AddonModWorkshopAccess): boolean {
    return phase >= WorkshopPhase.assessment && (cansubmit || assessingallowed);
}

export function toWork(
    submission: AddonModWorkshopSubmission,
    { grade, gradedecimals }: AddonModWorkshopData,
): AddonModWorkshopWork {
    const { id, authorid, title, timemodified } = submission;

    return {
        id,
        authorid,
        title,
        timemodified,
        grade: toPoints(submission.grade, grade, gradedecimals),
        gradeover: toPoints(submission.gradeover, grade, gradedecimals),
    };
}

/** The report has points where the works themselves have percentages. */
export function rowToWork(row: AddonModWorkshopReportRow, { phase }: AddonModWorkshopData): AddonModWorkshopWork {
    const count = (assessments: AddonModWorkshopReportRow['reviewedby']) =>
        phase === WorkshopPhase.assessment ? assessments?.filter(({ grade }) => isGraded(grade)).length : undefined;

    return {
        id: row.submissionid || undefined,
        authorid: row.userid,
        title: row.submissiontitle ?? '',
        timemodified: row.submissionmodified || undefined,
        grade: toPoints(row.submissiongrade, 100, 5),
        gradeover: toPoints(row.submissiongradeover, 100, 5),
        received: count(row.reviewedby),
        given: count(row.reviewerof),
    };
}
