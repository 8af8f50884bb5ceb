import type { CoreFilterContext } from './records';

/** Knows which contexts are shown together, so that their filters are asked for at once. */
export abstract class CoreFilterFamilies {
    /**
     * All modules of a course that the user can see.
     *
     * @param wanted One of them. If it has come, or has been opened, since the course was read, it is given alone.
     */
    abstract getModules(courseId: number, siteId?: string, wanted?: number): Promise<CoreFilterContext[]>;
    /** All courses of the user if this is one of them. */
    abstract getCourses(courseId: number, siteId?: string): Promise<CoreFilterContext[]>;
    /** Gives nothing if the site does not tell. */
    abstract getBlocks(courseId: number, siteId?: string): Promise<CoreFilterContext[] | undefined>;
}
