/** Whether and how an activity tracks completion. */
export const CompletionTracking = { none: 0, manual: 1, automatic: 2 } as const;

/** How far a user is with an activity. */
export const CompletionState = { incomplete: 0, complete: 1, completePass: 2, completeFail: 3 } as const;

/** The section in which a site returns activities that are available, but not shown on the course page. */
export const stealthModulesSectionId = -1;

/** How a course page shows its sections: all on one page, or one at a time. */
export const CourseDisplay = { singlePage: 0, multiPage: 1 } as const;
