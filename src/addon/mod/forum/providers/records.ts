import type { CoreActivityWSOptions } from '@providers/sites/records';
import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreAttachment } from '@core/fileuploader/providers/fileuploader';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import type { CoreTagItem } from '@core/tag/providers/tag';
import type { CoreWSExternalFile } from '@providers/ws/records';

/** A forum. Times are in seconds; 0 if there is none. */
export interface AddonModForumData extends CoreCourseActivityRecord {
    course: number;
    /** Id of the course module. */
    cmid: number;
    /** Such as "news", "blog", "qanda" or "single". */
    type: string;
    name: string;
    duedate?: number;
    cutoffdate?: number;
    numdiscussions?: number;
    /** Whether the user's unread posts are counted; absent on older sites. */
    istracked?: boolean;
    unreadpostscount?: number;
    cancreatediscussions?: boolean;
    maxbytes?: number;
    maxattachments?: number;
    /** How ratings of posts are summed up; 0 if there are none. */
    assessed?: number;
    /** The scale of ratings. */
    scale?: number;
}

export interface AddonModForumDiscussion {
    /** Id of its first post. That of the discussion is `discussion`. */
    id: number;
    discussion: number;
    subject: string;
    userid: number;
    userfullname?: string | false;
    userpictureurl?: string;
    usermodified?: number;
    usermodifiedfullname?: string;
    usermodifiedpictureurl?: string;
    /** `AddonModForumProvider.ALL_PARTICIPANTS` if it is for everybody. */
    groupid: number;
    /** Filled by `formatDiscussionsGroups`. */
    groupname?: string;
    /** Seconds. */
    created: number;
    timemodified: number;
    parent?: number;
    /** May come as a text. */
    numreplies: number | string;
    numunread?: number | string;
    message?: string;
    /** Those of its first post. */
    attachments?: AddonModForumPost['attachments'];
    messageinlinefiles?: AddonModForumPost['messageinlinefiles'];
    locked?: boolean;
    pinned?: boolean;
    starred?: boolean;
    canlock?: boolean;
    canfavourite?: boolean;
}

export interface AddonModForumDiscussionsPage {
    discussions: AddonModForumDiscussion[];
    canLoadMore: boolean;
}

export interface AddonModForumPost {
    /** Negative for a reply that waits to be sent. */
    id: number;
    discussionid: number;
    /** 0 or absent for the first post. */
    parentid?: number | null;
    hasparent?: boolean;
    author: {
        id?: number;
        fullname?: string;
        urls?: { profileimage?: string };
        groups?: { name: string }[];
    };
    /** Seconds; `false` while it waits to be sent. */
    timecreated: number | false;
    subject: string;
    message: string;
    attachments?: CoreAttachment[];
    messageinlinefiles?: CoreWSExternalFile[];
    capabilities: { reply?: boolean; edit?: boolean; delete?: boolean; canreplyprivately?: boolean };
    unread?: boolean;
    isprivatereply?: boolean;
    tags?: CoreTagItem[];
    haswordcount?: boolean;
    wordcount?: number | null;
    replysubject?: string;
}

export interface AddonModForumPosts {
    posts: AddonModForumPost[];
    ratinginfo?: CoreRatingInfo;
    [field: string]: unknown;
}

/** Rights of the user in a forum. */
export interface AddonModForumAccessInformation {
    cancanoverridecutoff?: boolean;
    canpostprivatereply?: boolean;
}

export interface AddonModForumCanAddDiscussion {
    status: boolean;
    canpindiscussions: boolean;
    cancreateattachment: boolean;
}

export interface AddonModForumSortOrder {
    /** Key of its text. */
    label: string;
    value: number;
}

export interface AddonModForumReadOptions extends CoreActivityWSOptions {
    sortOrder?: number;
    page?: number;
}

/** A post as functions of older sites give it. */
export interface AddonModForumOldPost {
    id: number;
    discussion: number;
    parent?: number;
    userid: number;
    userfullname?: string;
    userpictureurl?: string;
    groupname?: string;
    created: number;
    subject: string;
    message: string;
    attachments?: CoreWSExternalFile[];
    tags?: CoreTagItem[];
    canreply?: unknown;
    postread?: unknown;
    isprivatereply?: unknown;
}

/** A tag as the newer function gives it. */
export interface AddonModForumPostTag {
    id: number;
    tagid: number;
    isstandard?: boolean;
    displayname: string;
    flag?: unknown;
    urls?: { view?: string };
}
