import type { CoreEventSiteData } from '@providers/events';
import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreQuestionRecord } from '@core/question/providers/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

/** A quiz. Times are in seconds; 0 if there is none. */
export interface AddonModQuizQuizWSData extends CoreCourseActivityRecord {
    course: number;
    name: string;
    timeopen?: number;
    timeclose?: number;
    timelimit?: number;
    graceperiod?: number;
    /** What becomes of an attempt whose time is up: `autosubmit`, `graceperiod` or `autoabandon`. */
    overduehandling?: string;
    preferredbehaviour?: string;
    /** How many attempts there are; 0 if any number. */
    attempts?: number;
    grademethod?: number | string;
    decimalpoints?: number;
    /** For the marks of single questions; -1 if they have as many as the grade. */
    questiondecimalpoints?: number;
    /** The marks of all questions together. */
    sumgrades?: number;
    grade?: number;
    hasquestions?: number;
    hasfeedback?: number;
    /** How often answers are saved while they are given, in seconds; 0 for never. */
    autosaveperiod?: number;
    allowofflineattempts?: number;
    /** "sequential" if nobody may go back. */
    navmethod?: string;

    // What is added for the forms that are shown before an attempt.

    /** How long it may take. */
    readableTimeLimit?: string;
    /** Milliseconds. */
    syncTime?: number;
    syncTimeReadable?: string;
}

export interface AddonModQuizAttemptWSData {
    id: number;
    quiz: number;
    userid: number;
    /** Its number among those of the user. */
    attempt: number;
    uniqueid: number;
    layout: string;
    /** From 0. */
    currentpage: number;
    preview?: number;
    state: string;
    timestart: number;
    timefinish: number;
    /** When something was handed in last. */
    timemodified?: number;
    /** Marks; null while it is not marked. */
    sumgrades: number | null;
    /** Whether the user has handed it in here, and the site does not know yet. */
    finishedOffline?: boolean;
}

/** A quiz with what screens show of it. */
export interface AddonModQuizQuizData extends AddonModQuizQuizWSData {
    sumGradesFormatted: string;
    gradeFormatted: string;
    showAttemptColumn: boolean;
    showGradeColumn: boolean;
    showMarkColumn: boolean;
    showFeedbackColumn: boolean;
}

/** An attempt with what screens show of it. */
export interface AddonModQuizAttemptData extends AddonModQuizAttemptWSData {
    /** What it is worth in the quiz. Absent while it is not marked. */
    rescaledGrade?: number;
    finished: boolean;
    readableState: string[];
    readableMark: string;
    readableGrade: string;
    /** Whether it has the best grade. */
    highlightGrade: boolean;
}

/** What the rules of a quiz are told before an attempt is started or gone on with, such as its password. */
export type AddonModQuizPreflightData = Record<string, unknown>;

/** An attempt that the user is making. */
export interface AddonModQuizPlay {
    quiz: AddonModQuizQuizWSData;
    attempt: AddonModQuizAttemptWSData;
    preflightData: AddonModQuizPreflightData;
    /** Whether answers are kept on the device and sent later. */
    offline: boolean;
    siteId?: string;
}

export interface AddonModQuizAccessInformation {
    canattempt: boolean;
    canpreview: boolean;
    canreviewmyattempts: boolean;
    /** What rules hold, in words. */
    accessrules: string[];
    activerulenames: string[];
    preventaccessreasons: string[];
}

export interface AddonModQuizAttemptAccessInformation {
    endtime: number;
    /** Whether there is no further attempt. */
    isfinished: boolean;
    preventnewattemptreasons: string[];
}

export interface AddonModQuizBestGrade {
    hasgrade: boolean;
    grade?: number;
}

export interface AddonModQuizFeedback {
    /** HTML. */
    feedbacktext: string;
    feedbackinlinefiles?: CoreWSExternalFile[];
}

/** What may be seen of the user's attempts, by the names of the options. */
export interface AddonModQuizCombinedReviewOptions {
    /** Of at least one of them. */
    someoptions: Record<string, number>;
    alloptions: Record<string, number>;
}

/** A question of an attempt. */
export type AddonModQuizQuestionWSData = CoreQuestionRecord & {
    page: number;
    status?: string;
    mark?: string;
    maxmark?: number;
    /** What the site says of its marks. */
    readableMark?: string;
    /** Whether it cannot be answered before the one before it. */
    blockedbyprevious?: boolean;
    /** When it was answered last, in seconds. */
    lastactiontime?: number;
    /** Whether what it shows was only saved, and not handed in. That leaves its sequence check as it is. */
    hasautosavedstep?: boolean;
};

export interface AddonModQuizAttemptPage {
    attempt: AddonModQuizAttemptWSData;
    questions: AddonModQuizQuestionWSData[];
    /** -1 after the last. */
    nextpage: number;
}

export interface AddonModQuizReview {
    /** On the scale of the quiz; absent while it is not marked. */
    grade?: string | null;
    attempt: AddonModQuizAttemptWSData;
    questions: AddonModQuizQuestionWSData[];
    /** What the site has to say besides. The content is HTML. */
    additionaldata?: { id: string; title: string; content: string }[];
}

declare module '@providers/events' {
    interface CoreEventsData {
        /** The user has finished an attempt; the site knows of it if it is synchronised. */
        addon_mod_quiz_attempt_finished: CoreEventSiteData & { quizId: number; attemptId: number; synced: boolean };
    }
}
