import type { CoreEventSiteData } from '@providers/events';

/** What the screens of forums tell each other. */
export const AddonModForumEvents = {
    NEW_DISCUSSION: 'addon_mod_forum_new_discussion',
    REPLY_DISCUSSION: 'addon_mod_forum_reply_discussion',
    CHANGE_DISCUSSION: 'addon_mod_forum_change_discussion',
    VIEW_DISCUSSION: 'addon_mod_forum_view_discussion',
    MARK_READ: 'addon_mod_forum_mark_read',
} as const;

interface ForumData extends CoreEventSiteData {
    forumId: number;
}

export interface AddonModForumDiscussionChange {
    locked?: boolean;
    pinned?: boolean;
    starred?: boolean;
    /** Whether the whole discussion was deleted. */
    isDeleted?: boolean;
}

declare module '@providers/events' {
    interface CoreEventsData {
        /** The ids are missing when it waits to be sent, or was given up. */
        addon_mod_forum_new_discussion: ForumData & { discussionIds: number[] };
        addon_mod_forum_reply_discussion: ForumData & { discussionId: number };
        addon_mod_forum_change_discussion: ForumData & { discussionId: number } & AddonModForumDiscussionChange;
        /** For one that waits to be sent, minus the time of its creation; 0 for none. */
        addon_mod_forum_view_discussion: ForumData & { discussion: number };
        addon_mod_forum_mark_read: CoreEventSiteData & { courseId: number; moduleId: number };
    }
}
