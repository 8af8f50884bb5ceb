import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalFile, CoreWSExternalWarning } from '@providers/ws/records';

export interface AddonModFeedbackWSFeedback extends CoreCourseActivityRecord {
    name: string;
    /** Seconds; 0 if there is no limit. */
    timeopen: number;
    timeclose: number;
    /** Whether people may answer again. */
    multiple_submit: boolean;
    pageaftersubmitfiles?: CoreWSExternalFile[];
}

/** What the user may do. */
export interface AddonModFeedbackWSAccessInfo {
    canviewanalysis: boolean;
    canviewreports: boolean;
    canedititems: boolean;
    cancomplete: boolean;
    /** Whether the site would take answers from the user, who may have answered already. */
    cansubmit: boolean;
    isempty: boolean;
    isopen: boolean;
    isanonymous: boolean;
}

/** A question, or what stands between questions. */
export interface AddonModFeedbackWSItem {
    id: number;
    /** What is asked. */
    name: string;
    typ: string;
    /** What the type needs to know, such as the choices; see `constants.ts`. */
    presentation: string;
    options?: string;
    otherdata?: string | null;
    required: boolean;
    hasvalue: boolean | number;
    /** The item, on an earlier page, whose answer must be `dependvalue`; 0 if the item is always shown. */
    dependitem: number;
    dependvalue: string;
    itemfiles?: (CoreWSExternalFile & { url?: string })[];
    /** The user's answer; the numbers of ticked choices stand in one text. Filled in by the app. */
    rawValue?: string | number;
}

/** What stands on a page. */
export interface AddonModFeedbackPageItems {
    items: AddonModFeedbackWSItem[];
    hasprevpage: boolean;
    hasnextpage: boolean;
}

/** An answer as the site keeps it. */
export interface AddonModFeedbackWSValue {
    /** Id of the item. */
    item: number;
    value: string | number;
}

/** The answers of one page, by the names of the fields in the site's own form. */
export type AddonModFeedbackPageResponses = Record<string, string | number>;

/** What came of sending a page. */
export interface AddonModFeedbackProcessPageReply {
    /** The page to show next. */
    jumpto: number;
    /** Whether the questionnaire is handed in. */
    completed: boolean;
    /** HTML to show then. */
    completionpagecontents?: string;
    /** Where the user is to go on then. */
    siteaftersubmit?: string;
    /** Whether the app found this out by itself, while the answers wait to be sent. */
    offline?: boolean;
}

export interface AddonModFeedbackProcessPageOptions {
    goPrevious?: boolean;
    /** Whether something on the page has to be answered first, or differently. */
    formHasErrors?: boolean;
    courseId: number;
    cmId?: number;
    siteId?: string;
}

export interface AddonModFeedbackWSAnalysis {
    completedcount: number;
    itemscount: number;
    itemsdata: { item: AddonModFeedbackWSItem; data?: string[] }[];
    warnings?: CoreWSExternalWarning[];
}

/** What somebody has handed in. */
export interface AddonModFeedbackWSAttempt {
    id: number;
    courseid: number;
    /** Nobody's if the questionnaire is anonymous; so are name and time. */
    userid?: number;
    fullname?: string;
    /** Seconds. */
    timemodified?: number;
    /** By which anonymous people are told apart. */
    number?: number;
    responses: { id: number; name: string; printval: string; rawval?: string }[];
    /** Filled in by the app. */
    profileimageurl?: string;
}

export interface AddonModFeedbackWSResponsesAnalysis {
    attempts: AddonModFeedbackWSAttempt[];
    totalattempts: number;
    anonattempts: AddonModFeedbackWSAttempt[];
    totalanonattempts: number;
}

export interface AddonModFeedbackWSNonRespondent {
    userid: number;
    courseid: number;
    fullname: string;
    started: boolean;
    /** Filled in by the app. */
    profileimageurl?: string;
}

export interface AddonModFeedbackWSNonRespondents {
    users: AddonModFeedbackWSNonRespondent[];
    total: number;
}

export interface AddonModFeedbackGroupOptions extends CoreActivityWSOptions {
    /** 0 for everybody. */
    groupId?: number;
    /** Counted from 0. */
    page?: number;
}
