import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';

export interface AddonModChatChat extends CoreCourseActivityRecord {
    /** When the next session begins, in seconds. */
    chattime?: number;
    /** 0 where the site does not announce the sessions. */
    schedule?: number;
}

/** What somebody said. */
export interface AddonModChatMessage {
    id?: number | string;
    userid: number | string;
    /** HTML. */
    message: string;
    /** Seconds. */
    timestamp: number;
    /** Whether the site says it, such as that somebody came. Sites use one name or the other. */
    system?: boolean | number;
    issystem?: boolean | number;

    // Added by the app.
    userfullname?: string;
    userprofileimageurl?: string;
}

/** A message, and how it is shown. */
export interface AddonModChatShownMessage extends AddonModChatMessage {
    /** Whether a new day begins with it. */
    showDate?: boolean;
    /** Whom it beeps: the id of a user, or "all". */
    beep?: string | false;
    /** Whether it stands by itself, and not in a bubble. */
    special?: boolean;
    /** Whether name and picture of its author stand with it. */
    showUserData?: boolean;
    /** Whether the bubble has a tail: the author says no more after it. */
    showTail?: boolean;
}

export interface AddonModChatSessionUser {
    userid: number;
    userfullname?: string;
    messagecount?: number;
}

/** A talk in the past. */
export interface AddonModChatSession {
    /** Seconds. */
    sessionstart: number;
    sessionend: number;
    sessionusers: AddonModChatSessionUser[];
}

/** Somebody who is in the chat. */
export interface AddonModChatUser {
    id: number | string;
    fullname: string;
    profileimageurl?: string;
}
