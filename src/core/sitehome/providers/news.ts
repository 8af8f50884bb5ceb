/** A forum, as far as the site home needs to know it. */
export interface CoreSiteHomeForum {
    /** Id of the course module. */
    cmid: number;
    /** Such as "news". */
    type: string;
}

/** Reads the forums of the site home. An add-on does. */
export abstract class CoreSiteHomeForums<Forum extends CoreSiteHomeForum = CoreSiteHomeForum> {
    abstract getCourseForums(courseId: number): Promise<Forum[]>;
    abstract invalidateForumData(courseId: number): Promise<void>;
}
