import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreWSExternalFile } from '@providers/ws/records';

/** Sites send flags as booleans or as 0 and 1. */
type Flag = boolean | number;

/** A lesson. Before its password is accepted, the site tells only what stands above `ongoing`. Times are in seconds. */
export interface AddonModLessonLessonRecord extends CoreCourseActivityRecord {
    name: string;
    /** Whether it may be taken without a connection. */
    allowofflineattempts?: Flag;
    /** Whether to show the score so far. */
    ongoing?: Flag;
    progressbar?: Flag;
    mediafiles?: CoreWSExternalFile[];
    /** Whether pages stand in a box of `mediawidth` by `mediaheight` pixels. */
    slideshow?: Flag;
    mediawidth?: number;
    mediaheight?: number;
    /** For one retake; 0 for as long as you like. */
    timelimit?: number;
    /** How often each question may be answered; 0 for as often as you like. */
    maxattempts?: number;
    /** How many questions the grade is based on at least. */
    minquestions?: number;
    /** Whether the lesson may be taken again. */
    retake?: Flag;
    /** Whether a question may be tried again after a wrong answer. */
    review?: Flag;
    /** Whether something is said to answers that have no response of their own. */
    feedback?: Flag;
    /** Whether each answer has its own points. */
    custom?: Flag;
    /** The highest grade; 0 if there is none. */
    grade?: number;
}

export interface AddonModLessonPageRecord {
    id: number;
    /** One of `LessonPageType`. */
    type: number;
    /** One of `LessonPageKind`. */
    qtype: number;
    /** Whether several answers may be chosen, or whether short answers are regular expressions. */
    qoption?: Flag;
    title?: string;
    /** HTML. */
    contents?: string;
    /** 0 after the last page. */
    nextpageid: number;
    display?: Flag;
    displayinmenublock?: Flag;
}

export interface AddonModLessonPageListEntry {
    page: AddonModLessonPageRecord;
    /** Bytes. */
    filessizetotal?: number;
}

/** The pages of a lesson by their ids. */
export type AddonModLessonPageIndex = Record<number, AddonModLessonPageRecord>;

export interface AddonModLessonAnswerRecord {
    id: number;
    answer?: string;
    response?: string;
    answerfiles?: CoreWSExternalFile[];
    responsefiles?: CoreWSExternalFile[];
    /** A page's id, or one of `LessonJump`. Where lessons need the site, it may keep this from learners. */
    jumpto?: number;
    score?: number;
    /** The page that it belongs to. The site does not say so. */
    pageid?: number;
}

export interface AddonModLessonMessageRecord {
    message: string;
}

/** How far the user is, as every page tells it. */
export interface AddonModLessonStanding {
    /** HTML. */
    ongoingscore?: string;
    /** Per cent. */
    progress?: number | null;
    reviewmode?: Flag;
}

export interface AddonModLessonPageDataResult extends AddonModLessonStanding {
    page?: AddonModLessonPageRecord;
    /** The page to show in place of the one that was asked for. */
    newpageid?: number | null;
    /** The whole page as the site draws it. */
    pagecontent?: string;
    answers: AddonModLessonAnswerRecord[];
    messages: AddonModLessonMessageRecord[];
    displaymenu?: Flag;
}

/** Why somebody cannot enter a lesson. */
export interface AddonModLessonPreventAccessReason {
    /** Such as "lessonclosed". */
    reason: string;
    /** When it opens or has closed, in seconds, if it is about that. */
    data?: string;
    message: string;
}

export interface AddonModLessonAccessInfo {
    canmanage?: Flag;
    canviewreports?: Flag;
    reviewmode?: Flag;
    /** How many retakes the user has finished, which is also the number of the one under way. */
    attemptscount: number;
    firstpageid: number;
    lastpageseen?: number;
    leftduringtimedsession?: Flag;
    preventaccessreasons: AddonModLessonPreventAccessReason[];
}

export interface AddonModLessonUserTimerRecord {
    starttime: number;
}

/** An answer that the site has. */
export interface AddonModLessonQuestionAttemptRecord {
    pageid: number;
    /** 0 if it matched none. */
    answerid: number;
    correct: Flag;
    useranswer?: unknown;
    timeseen: number;
}

/** A page without a question that the user has left through one of its buttons. */
export interface AddonModLessonContentPageViewedRecord {
    pageid: number;
    timeseen: number;
}

/** Where the jumps of each page lead, by the pages' ids and what their answers name. */
export type AddonModLessonPossibleJumps = Record<number, Record<number, number>>;

/** A retake as reports list it. */
export interface AddonModLessonAttemptsOverviewRetake {
    /** Counted from 0. */
    try: number;
    grade?: number | null;
    timestart: number;
    timeend: number;
    end?: Flag;
}

export interface AddonModLessonAttemptsOverviewStudent {
    id: number;
    fullname: string;
    /** 0 also for who has none: `listStudents` leaves that out. */
    bestgrade?: number;
    attempts: AddonModLessonAttemptsOverviewRetake[];
}

/** Scores are per cent. */
export interface AddonModLessonAttemptsOverview {
    lessonscored?: Flag;
    numofattempts: number;
    avescore?: number | null;
    highscore?: number | null;
    lowscore?: number | null;
    /** Seconds of all retakes together. */
    avetime?: number | null;
    hightime?: number | null;
    lowtime?: number | null;
    students?: AddonModLessonAttemptsOverviewStudent[];
}

export interface AddonModLessonUserRetakePageRecord {
    title?: string;
    contents?: string;
    /** The kind of the page, in the site's words. */
    qtype: string;
    answerdata?: {
        score?: string;
        /** What the site says to the answer, as HTML. */
        response?: string;
        /** HTML of each answer, and what is known of it. */
        answers?: (string | null)[][];
    } | null;
}

export interface AddonModLessonUserRetakeResult {
    /** -1 as long as it is not finished. */
    completed?: number;
    userstats: { grade?: number | null; timetotake?: number | null };
    answerpages: AddonModLessonUserRetakePageRecord[];
}

/** Something to tell at the end of a lesson. */
export interface AddonModLessonEolPageDataEntry {
    name: string;
    value: unknown;
    message: string;
}

export interface AddonModLessonFinishRetakeResult {
    data: Record<string, AddonModLessonEolPageDataEntry>;
    messages: AddonModLessonMessageRecord[];
}

/** What came of an answer, or of a button, whoever judged it. */
export interface AddonModLessonProcessPageResult extends AddonModLessonStanding {
    newpageid: number;
    /** Whether to go on at once, since nothing was answered. */
    inmediatejump?: Flag;
    /** Whether to go on without a word. */
    nodefaultresponse?: Flag;
    /** HTML. */
    feedback?: string;
    attemptsremaining?: number | null;
    correctanswer?: Flag;
    noanswer?: Flag;
    isessayquestion?: Flag;
    maxattemptsreached?: Flag;
    displaymenu?: Flag;
    messages?: AddonModLessonMessageRecord[];
    /** Whether the site has it. */
    sent: boolean;
}

/** What the fields of a page's form hold, by their names. */
export type AddonModLessonFormData = Record<string, string>;

/** Options of what is read about a lesson that may have a password. */
export interface AddonModLessonReadOptions extends CoreActivityWSOptions {
    password?: string;
}
