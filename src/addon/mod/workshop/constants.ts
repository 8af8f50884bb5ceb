/** How sites write down where a workshop is and how it is set up. */

/** One after another. */
export const WorkshopPhase = { setup: 10, submission: 20, assessment: 30, evaluation: 40, closed: 50 } as const;

/** Whether people hand in a text, or files. */
export const SubmissionType = { disabled: 0, available: 1, required: 2 } as const;

/** When the examples have to be assessed. */
export const ExamplesMode = { voluntary: 0, beforeSubmission: 1, beforeAssessment: 2 } as const;

/** Whether reviewers write something about a work as a whole. */
export const OverallFeedback = { disabled: 0, optional: 1, required: 2 } as const;

/** How heavy an assessment can weigh. */
export const MAX_WEIGHT = 16;

/** How many rows a page of the grades report has. */
export const REPORT_PAGE_SIZE = 10;
