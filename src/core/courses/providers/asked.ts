// What is asked here of add-ons.

/** Knows how far the user is with a whole course. */
export abstract class CoreCoursesCompletion {
    abstract getCompletion(courseId: number): Promise<{ completed: boolean }>;
}

/** Knows whether the home tab can show what is due next, even without a dashboard. */
export abstract class CoreCoursesTimeline {
    abstract isAvailable(siteId?: string): Promise<boolean>;
}
