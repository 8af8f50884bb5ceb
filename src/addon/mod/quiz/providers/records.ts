import type { CoreEventSiteData } from '@providers/events';
import type { CoreCourseActivityRecord } from '@core/course/classes/activity-records';
import type { CoreQuestionRecord } from '@core/question/providers/records';

/** A quiz. Times are in seconds; 0 if there is none. */
export interface AddonModQuizQuizWSData extends CoreCourseActivityRecord {
    course: number;
    name: string;
    timeclose?: number;
    timelimit?: number;
    graceperiod?: number;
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
    allowofflineattempts?: number;
    /** "sequential" if nobody may go back. */
    navmethod?: string;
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
    /** Marks; null while it is not marked. */
    sumgrades: number | null;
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

/** A question of an attempt. */
export type AddonModQuizQuestionWSData = CoreQuestionRecord & { page: number; status?: string; mark?: string; maxmark?: number };

export interface AddonModQuizAttemptPage {
    attempt: AddonModQuizAttemptWSData;
    questions: AddonModQuizQuestionWSData[];
    /** -1 after the last. */
    nextpage: number;
}

export interface AddonModQuizReview {
    grade: string;
    attempt: AddonModQuizAttemptWSData;
    questions: AddonModQuizQuestionWSData[];
}

declare module '@providers/events' {
    interface CoreEventsData {
        /** The user has finished an attempt; the site knows of it if it is synchronised. */
        addon_mod_quiz_attempt_finished: CoreEventSiteData & { quizId: number; attemptId: number; synced: boolean };
    }
}
