/** Who may read a note: its author, the teachers of the course, or those of the whole site. */
export type AddonNotesPublishState = 'personal' | 'course' | 'site';

/** What somebody wrote about a user in a course. */
export interface AddonNotesNote {
    /** Notes that wait to be sent have none. */
    id?: number;
    /** Whom it is about. */
    userid: number;
    courseid: number;
    /** As the site gives it, or as it was typed. */
    content: string;
    /** Who wrote it. */
    usermodified?: number;
    publishstate?: AddonNotesPublishState;
    format?: number;
    /** Seconds. */
    created?: number;
    lastmodified?: number;
    /** Whether it waits to be sent. */
    offline?: boolean;
    /** Whether it is to be deleted, which the site does not know yet. */
    deleted?: boolean;
    userfullname?: string;
    userprofileimageurl?: string;
}

export type AddonNotesCourseNotes = {
    [list in `${AddonNotesPublishState}notes`]?: AddonNotesNote[];
};

/** A note as it is sent. */
export interface AddonNotesNewNote {
    userid: number;
    publishstate: AddonNotesPublishState;
    courseid: number;
    text: string;
    /** 1 for HTML. */
    format: number;
}

export interface AddonNotesCreatedNote {
    /** -1 if the site refused it. */
    noteid: number;
    errormessage?: string;
}
