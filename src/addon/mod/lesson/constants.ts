// What sites and the app say to each other about lessons, in numbers and marks. The demo site speaks by the same list.

/** What a page is for: to ask something, or to lead through the lesson. */
export const LessonPageType = { question: 0, structure: 1 } as const;

/** The kinds of pages: a page's `qtype`. */
export const LessonPageKind = {
    shortAnswer: 1,
    trueFalse: 2,
    multichoice: 3,
    matching: 5,
    numerical: 8,
    essay: 10,
    branchTable: 20,
    endOfBranch: 21,
    cluster: 30,
    endOfCluster: 31,
} as const;

/** Where an answer leads, if it is not a page's id. */
export const LessonJump = {
    thisPage: 0,
    nextPage: -1,
    endOfLesson: -9,
    unseenBranchPage: -50,
    randomPage: -60,
    clusterJump: -80,
} as const;

/** Stands where an answer is right or wrong, as long as only the site can tell. Only on the device: sites never see it. */
export const LESSON_NOT_JUDGED = -1;

/** Stands between the answers, and between the responses, of a page on which several may be chosen. */
export const MULTIANSWER_DELIMITER = '@^#|';

/** The text of the answer that stands for all that no other answer expects. */
export const LESSON_OTHER_ANSWERS = '@#wronganswer#@';
