import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

/** What stands for yes and no, which sites also write as 1 and 0. */
type Flag = boolean | number;

export interface AddonModWorkshopData extends CoreCourseActivityRecord {
    /** Id of its course. */
    course: number;
    name: string;
    instructauthors?: string;
    instructauthorsfiles?: CoreWSExternalFile[];
    instructreviewers?: string;
    instructreviewersfiles?: CoreWSExternalFile[];
    /** See `WorkshopPhase`. */
    phase: number;
    /** How works are judged, such as "rubric". */
    strategy: string;
    useexamples?: Flag;
    examplesmode?: number;
    /** See `OverallFeedback`. */
    overallfeedbackmode?: number;
    overallfeedbackfiles?: number;
    overallfeedbackfiletypes?: string;
    overallfeedbackmaxbytes?: number;
    /** See `SubmissionType`. Filled in where a site does not tell. */
    submissiontypetext: number;
    submissiontypefile: number;
    nattachments?: number;
    submissionfiletypes?: string;
    maxbytes?: number;
    /** The most points for a work. */
    grade: number;
    /** The most points for assessing. */
    gradinggrade: number;
    gradedecimals?: number;
}

/** What the user may do. */
export interface AddonModWorkshopAccess {
    cansubmit: boolean;
    canswitchphase: boolean;
    canviewallsubmissions: boolean;
    canviewpublishedsubmissions: boolean;
    canmanageexamples: boolean;
    canallocate: boolean;
    canoverridegrades: boolean;
    creatingsubmissionallowed: boolean;
    modifyingsubmissionallowed: boolean;
    assessingallowed: boolean;
}

export interface AddonModWorkshopTask {
    code: string;
    title: string;
    /** HTML. */
    details?: string;
    /** Address on the site. */
    link?: string;
    /** "1" if done, "info" if there is nothing to do, empty if it was missed, nothing if it is still to be done. */
    completed?: string | null;
}

export interface AddonModWorkshopPhase {
    /** See `WorkshopPhase`. */
    code: number;
    title: string;
    tasks: AddonModWorkshopTask[];
    actions?: { type?: string; url?: string }[];
}

export type AddonModWorkshopPhases = Record<number, AddonModWorkshopPhase>;

export interface AddonModWorkshopSubmission {
    id: number;
    workshopid: number;
    authorid: number;
    /** HTML. */
    title: string;
    /** HTML. */
    content: string;
    contentfiles?: CoreWSExternalFile[];
    attachmentfiles?: CoreWSExternalFile[];
    /** Seconds. */
    timemodified: number;
    published?: Flag;
    /** What the reviewers gave, in percent. */
    grade?: number | null;
    /** What a teacher gave instead, in percent. */
    gradeover?: number | null;
    gradeoverby?: number | null;
    /** HTML that a teacher wrote. */
    feedbackauthor?: string | null;
}

export interface AddonModWorkshopReportAssessment {
    userid?: number;
    assessmentid?: number;
    grade?: number | null;
}

/** What somebody has handed in, and how it was assessed. Those who handed in nothing have a row too. */
export interface AddonModWorkshopReportRow {
    userid: number;
    submissionid?: number | null;
    submissiontitle?: string | null;
    submissionmodified?: number | null;
    /** Points. */
    submissiongrade?: number | null;
    submissiongradeover?: number | null;
    reviewedby?: AddonModWorkshopReportAssessment[];
    reviewerof?: AddonModWorkshopReportAssessment[];
}

export interface AddonModWorkshopReport {
    grades: AddonModWorkshopReportRow[];
    /** How many rows there are on all pages. */
    totalcount: number;
}

export interface AddonModWorkshopAssessment {
    id: number;
    submissionid: number;
    reviewerid: number;
    weight?: number;
    /** In percent, as the next two; none until it was assessed. */
    grade?: number | null;
    gradinggrade?: number | null;
    gradinggradeover?: number | null;
    gradinggradeoverby?: number | null;
    /** HTML for the author. */
    feedbackauthor?: string | null;
    feedbackcontentfiles?: CoreWSExternalFile[];
    feedbackattachmentfiles?: CoreWSExternalFile[];
    /** HTML for the reviewer. */
    feedbackreviewer?: string | null;
    /** Seconds. */
    timemodified: number;
}

export interface AddonModWorkshopGrades {
    /** As the site shows them. */
    submissionlongstrgrade?: string;
    assessmentlongstrgrade?: string;
}

/** An entry of a form as sites write it: `grade__idx_0`. */
export interface AddonModWorkshopFormEntry {
    name: string;
    value: string | number;
}

/** What the form says, or holds, about one criterion. */
export interface AddonModWorkshopFormField {
    /** Its place, from 1. */
    number: number;
    /** The levels of a criterion that has some. */
    fields?: AddonModWorkshopFormField[];
    [name: string]: unknown;
}

export interface AddonModWorkshopForm {
    /** How many criteria there are. Sites spell it so. */
    dimenssionscount: number;
    dimensionsinfo?: { id: number; scale?: string }[];
    options: Record<string, string>;
    fields: AddonModWorkshopFormField[];
    /** What the reviewer has written so far. */
    current: AddonModWorkshopFormField[];
}

/** What an assessment is sent as: values by the names of the site's form. */
export type AddonModWorkshopInputData = Record<string, string | number>;

export interface AddonModWorkshopListOptions extends CoreActivityWSOptions {
    userId?: number;
    groupId?: number;
    /** Counted from 0. */
    page?: number;
    perPage?: number;
}
