import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalFile, CoreWSExternalWarning } from '@providers/ws/records';

/** A flag, as sites send it: tested for truth. */
export type AddonModAssignFlag = boolean | number;

/** A setting of one of the plug-ins of an assignment. */
export interface AddonModAssignConfig {
    /** Type of the plug-in, such as "file". */
    plugin: string;
    /** "assignsubmission" or "assignfeedback". */
    subtype: string;
    /** Such as "enabled" or "wordlimit". */
    name: string;
    value: string;
}

/** An assignment. All times of these records are seconds; 0 for none. */
export interface AddonModAssignAssign extends CoreCourseActivityRecord {
    /** Id of the course module. */
    cmid: number;
    course: number;
    name: string;
    intro?: string;
    introattachments?: CoreWSExternalFile[];
    allowsubmissionsfromdate: number;
    duedate: number;
    /** After this time nothing is accepted. */
    cutoffdate: number;
    /** Whether work stays a draft, which can be changed, until the student submits it for grading. */
    submissiondrafts: AddonModAssignFlag;
    requiresubmissionstatement: AddonModAssignFlag;
    /** HTML; may be missing although a statement is required. */
    submissionstatement?: string;
    /** Whether groups hand in together. */
    teamsubmission: AddonModAssignFlag;
    preventsubmissionnotingroup?: AddonModAssignFlag;
    /** Whether graders do not learn whose work it is, until `revealidentities` is set. */
    blindmarking: AddonModAssignFlag;
    revealidentities?: AddonModAssignFlag;
    markingworkflow?: AddonModAssignFlag;
    attemptreopenmethod?: string;
    maxattempts?: number;
    /** The most points, or the id of a scale as a negative number; 0 when nothing is graded. */
    grade?: number;
    configs: AddonModAssignConfig[];
    /** Set by the app while a grader looks at the work of somebody who is known by a blind id. */
    hasBlindId?: boolean;
}

/** What one plug-in holds of a submission or of the feedback on it. */
export interface AddonModAssignPlugin {
    /** By this its handler is found, such as "onlinetext". */
    type: string;
    name: string;
    fileareas?: { area?: string; files?: CoreWSExternalFile[] }[];
    editorfields?: { name?: string; description?: string; text: string; format?: number }[];
}

/** What a student or a group handed in, in one attempt. */
export interface AddonModAssignSubmission {
    id: number;
    /** Of the owner; 0 or missing when the site hides it. */
    userid?: number;
    /** Stands for the owner when the site hides who it is. */
    blindid?: number;
    /** The first one is 0. */
    attemptnumber: number;
    timecreated?: number;
    timemodified: number;
    /** One of `AddonModAssignProvider.SUBMISSION_STATUS_...`. */
    status: string;
    gradingstatus?: string;
    /** 0 or missing unless a group handed it in. */
    groupid?: number;
    plugins?: AddonModAssignPlugin[];
}

/** A submission in the list of a grader, with what the app knows of its owner. */
export interface AddonModAssignListedSubmission extends AddonModAssignSubmission {
    /** Id of the owner, or the blind id. */
    submitid?: number;
    /** Whether the site lists it once for a whole group: then it does not say how each member is graded. */
    isOfTeam?: boolean;
    /** When a member was graded, if the site was asked about each. */
    gradeddate?: number;
    userfullname?: string;
    userprofileimageurl?: string;
    /** Whether the owner is in several groups, or in none, where the assignment wants exactly one. */
    manyGroups?: boolean;
    noGroups?: boolean;
    groupname?: string;
    statusColor?: string;
    gradingColor?: string;
    statusTranslated?: string;
    gradingStatusTranslationId?: string;
    /** Whether a grade waits to be sent. */
    isWaiting?: boolean;
}

/** How far a user is. */
export interface AddonModAssignSubmissionAttempt {
    submission?: AddonModAssignSubmission;
    /** That of the user's group. */
    teamsubmission?: AddonModAssignSubmission;
    /** Id of the group for which the user hands in. */
    submissiongroup?: number;
    /** Ids of the members of the group who still have to submit. */
    submissiongroupmemberswhoneedtosubmit?: number[];
    submissionsenabled: AddonModAssignFlag;
    locked: AddonModAssignFlag;
    canedit: AddonModAssignFlag;
    cansubmit: AddonModAssignFlag;
    extensionduedate?: number;
    gradingstatus?: string;
}

/** An attempt before the last one. */
export interface AddonModAssignPreviousAttempt {
    attemptnumber: number;
    submission?: AddonModAssignSubmission;
    grade?: AddonModAssignGrade;
    feedbackplugins?: AddonModAssignPlugin[];
}

export interface AddonModAssignGrade {
    id?: number;
    userid: number;
    attemptnumber?: number;
    timemodified: number;
    /** Id of who graded; 0 or less when nobody did, or when it is hidden. */
    grader?: number;
    grade?: string;
    /** The grade as people read it; HTML. */
    gradefordisplay?: string;
}

export interface AddonModAssignFeedback {
    grade?: AddonModAssignGrade;
    /** HTML. */
    gradefordisplay?: string;
    gradeddate?: number;
    /** Whether a rubric or the like was filled in. */
    advancedgrade?: AddonModAssignFlag;
    plugins?: AddonModAssignPlugin[];
}

/** What a grader sees of all submissions. */
export interface AddonModAssignGradingSummary {
    participantcount: number;
    submissiondraftscount: number;
    submissionsenabled: AddonModAssignFlag;
    submissionssubmittedcount: number;
    submissionsneedgradingcount: number;
    /** One of `AddonModAssignProvider.WARN_GROUPS_...`, or a flag. */
    warnofungroupedusers: string | AddonModAssignFlag;
}

/** All that a site says of a user's work in an assignment. */
export interface AddonModAssignSubmissionStatus {
    lastattempt?: AddonModAssignSubmissionAttempt;
    previousattempts?: AddonModAssignPreviousAttempt[];
    feedback?: AddonModAssignFeedback;
    gradingsummary?: AddonModAssignGradingSummary;
    warnings?: CoreWSExternalWarning[];
}

/** What a site says of one of the students. */
export interface AddonModAssignStanding {
    userId: number;
    /** Whether `userId` is a blind id. */
    isBlind: boolean;
    status: AddonModAssignSubmissionStatus;
}

export interface AddonModAssignParticipant {
    /** Of the user, or the blind id. */
    id: number;
    fullname: string;
    profileimageurl?: string;
    groups?: { id: number; name: string }[];
    groupid?: number;
    groupname?: string;
    submitted: AddonModAssignFlag;
}

/** The submissions of an assignment, if the user may see them. */
export interface AddonModAssignSubmissionsResult {
    canviewsubmissions: boolean;
    submissions?: AddonModAssignSubmission[];
}

/** Says whose status is read. */
export interface AddonModAssignSubmissionStatusOptions extends CoreActivityWSOptions {
    /** The user of the account when absent. */
    userId?: number;
    groupId?: number;
    /** Whether `userId` is a blind id. */
    isBlind?: boolean;
    /** Whether texts are filtered and addresses of files rewritten; true by default. Editors need the original. */
    filter?: boolean;
    /** True by default. */
    saveToCache?: boolean;
}

/**
 * What plug-ins add to the data of a submission or a feedback: names of parameters of the site's functions, and their values.
 * What waits to be sent has the same form.
 */
export type AddonModAssignPluginData = Record<string, unknown>;

/** Points, or a place in a scale. -1 stands for no grade of a scale, an empty text for no points, and null for what the site has. */
export type AddonModAssignGradeValue = number | '' | null;

/** How a student's last attempt is graded. */
export interface AddonModAssignKnownGrade {
    /** Absent for no grade. */
    grade?: string;
    /** Seconds; 0 for never. */
    gradeddate: number;
}
