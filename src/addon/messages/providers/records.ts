import type { CoreEventSiteData } from '@providers/events';
import type { CoreSitesReadingStrategy } from '@providers/sites/records';

import type { AddonMessagesSite } from './messages-site';

/** 1 individual, 2 group, 3 with oneself: see the constants of `AddonMessagesProvider`. */
export type AddonMessagesConversationType = 1 | 2 | 3;

/** Somebody who was asked to become a contact. */
export interface AddonMessagesContactRequest {
    id?: number;
    /** Who asked. */
    userid: number;
    requesteduserid: number;
    timecreated?: number;
}

/** A person as messaging knows them. */
export interface AddonMessagesMember {
    id: number;
    fullname: string;
    profileimageurl?: string;
    profileimageurlsmall?: string;
    /** Null when the person hides it. */
    isonline?: boolean | null;
    showonlinestatus?: boolean;
    isblocked?: boolean;
    iscontact?: boolean;
    isdeleted?: boolean;
    /** Absent or null where nobody asked for it. */
    canmessage?: boolean | null;
    /** Whether only contacts may write to the person. */
    requirescontact?: boolean | null;
    contactrequests?: AddonMessagesContactRequest[];
}

/** A message as sites give it. */
export interface AddonMessagesSiteMessage {
    id: number;
    useridfrom: number;
    /** HTML. */
    text: string;
    /** Seconds. */
    timecreated: number;
}

/** A conversation as sites give it. */
export interface AddonMessagesSiteConversation {
    id: number;
    name?: string | null;
    subname?: string | null;
    imageurl?: string | null;
    type: AddonMessagesConversationType;
    membercount?: number;
    ismuted?: boolean;
    isfavourite?: boolean;
    isread?: boolean;
    unreadcount?: number | null;
    candeletemessagesforallusers?: boolean;
    members?: AddonMessagesMember[];
    messages?: AddonMessagesSiteMessage[];
}

/** A conversation with what lists and headers show of it. */
export interface AddonMessagesConversation extends AddonMessagesSiteConversation {
    /** HTML of the newest message; null if there is none, like the next two. */
    lastmessage?: string | null;
    /** Seconds. */
    lastmessagedate?: number | null;
    sentfromcurrentuser?: boolean | null;
    /** The other person. Not in groups. */
    userid?: number;
    showonlinestatus?: boolean;
    isonline?: boolean | null;
    isblocked?: boolean;
    otherUser?: AddonMessagesMember;
}

/** A message of a conversation, or of an older discussion, with times in milliseconds. Rows that wait have no id. */
export interface AddonMessagesMessage {
    id?: number;
    useridfrom: number;
    /** HTML. */
    text: string;
    /** Milliseconds. */
    timecreated: number;
    /** Whether the site does not have it yet. */
    pending?: boolean;
    /** Set in what waits for a conversation. */
    conversationid?: number;
    /** Set in what waits for a user. */
    touserid?: number;
    smallmessage?: string;
}

/** A message of sites without conversations. */
export interface AddonMessagesDiscussionMessage extends AddonMessagesMessage {
    useridto?: number;
    userfromfullname?: string;
    usertofullname?: string;
    /** 1 when whoever got it has read it. */
    read?: 0 | 1;
    /** Milliseconds; 0 while it is unread. */
    timeread?: number;
}

/** One page of a conversation. */
export interface AddonMessagesMessagesPage<Message = AddonMessagesMessage> {
    messages: Message[];
    canLoadMore: boolean;
}

export interface AddonMessagesConversationPage extends AddonMessagesMessagesPage {
    members: AddonMessagesMember[];
}

export interface AddonMessagesConversationMessagesOptions {
    /** The account's user when absent. */
    userId?: number;
    limitFrom?: number;
    /** `LIMIT_MESSAGES` when absent; 0 for all. */
    limitTo?: number;
    /** Seconds. */
    timeFrom?: number;
    newestFirst?: boolean;
    /** Counts only for the first page: others are never stored. */
    readingStrategy?: CoreSitesReadingStrategy;
    /** Whether to leave out what waits to be sent. */
    excludePending?: boolean;
    siteId?: string;
}

/** What to get with a conversation. */
export interface AddonMessagesConversationOptions {
    includeContactRequests?: boolean;
    includePrivacyInfo?: boolean;
    messageOffset?: number;
    /** 1 when absent. */
    messageLimit?: number;
    memberOffset?: number;
    /** 2 when absent. */
    memberLimit?: number;
    newestFirst?: boolean;
    /** The account's user when absent. */
    userId?: number;
    siteId?: string;
    readingStrategy?: CoreSitesReadingStrategy;
}

/** How many conversations of each kind there are, or are unread. */
export interface AddonMessagesConversationCounts {
    favourites: number;
    individual: number;
    group: number;
    self: number;
}

export interface AddonMessagesUnreadCounts extends AddonMessagesConversationCounts {
    /** Whether there may be more than were counted. */
    orMore?: boolean;
}

/** What people of a site without conversations see of a discussion in a list. */
export interface AddonMessagesDiscussion {
    fullname: string;
    profileimageurl: string;
    unread?: true;
    /** The newest message. */
    message?: {
        id?: number;
        /** The other person. */
        user: number;
        message: string;
        /** Milliseconds. */
        timecreated: number;
        pending: boolean;
    };
}

/** By the id of the other person. */
export type AddonMessagesDiscussions = Record<number, AddonMessagesDiscussion>;

/** Contacts of sites without conversations. */
export interface AddonMessagesContacts {
    online: AddonMessagesMember[];
    offline: AddonMessagesMember[];
    strangers: AddonMessagesMember[];
    blocked?: AddonMessagesMember[];
}

/** A message that a search found, with who wrote or got it. */
export interface AddonMessagesFoundMessage {
    /** The person. */
    id: number;
    userid: number;
    fullname: string;
    profileimageurl?: string;
    messageid?: number | null;
    /** HTML. */
    lastmessage?: string | null;
    /** Seconds. */
    lastmessagedate?: number | null;
    ismessaging?: boolean;
    sentfromcurrentuser?: boolean;
    isread?: boolean;
    isblocked?: boolean;
    unreadcount?: number | null;
    conversationid?: number | null;
}

/** One way in which people are told of a message, in one of the two states of being logged in. */
export interface AddonMessagesPreferencesProcessorState {
    name: string;
    displayname: string;
    checked: boolean;
}

export interface AddonMessagesPreferencesProcessor {
    name: string;
    displayname: string;
    locked?: boolean;
    lockedmessage?: string;
    userconfigured?: number;
    loggedin: AddonMessagesPreferencesProcessorState;
    loggedoff: AddonMessagesPreferencesProcessorState;
}

export interface AddonMessagesPreferencesNotification {
    displayname?: string;
    preferencekey: string;
    processors: AddonMessagesPreferencesProcessor[];
}

export interface AddonMessagesPreferences {
    userid?: number;
    disableall?: number;
    processors?: { name: string; displayname: string; hassettings?: boolean; userconfigured?: number }[];
    components: { displayname?: string; notifications: AddonMessagesPreferencesNotification[] }[];
    /** Who may write to the user: see the constants `MESSAGE_PRIVACY_`. Only 0 and 1 on older sites. */
    blocknoncontacts: number;
}

/** What the site says about a message that it was given for a user. */
export interface AddonMessagesSendToUserAnswer {
    /** -1 when the site refused it. */
    msgid: number;
    errormessage?: string;
    /** The conversation that it is in, on sites that have them. */
    conversationid?: number;
    /** As the site keeps it. */
    text?: string;
    /** Seconds. */
    timecreated?: number;
}

/** A change of what the user and another person are to each other. */
export type AddonMessagesMemberChange =
    | 'userBlocked'
    | 'userUnblocked'
    | 'contactRequestCreated'
    | 'contactRequestConfirmed'
    | 'contactRequestDeclined'
    | 'contactRemoved';

declare module '@providers/events' {
    interface CoreEventsData {
        [AddonMessagesSite.NEW_MESSAGE_EVENT]: CoreEventSiteData & {
            conversationId?: number;
            userId?: number;
            /** HTML of the newest message; empty when there is none. */
            message: string;
            /** Milliseconds. */
            timecreated: number;
            /** Who wrote it. */
            useridfrom?: number;
            /** Whether it still waits to be sent. */
            pending?: boolean;
            isfavourite?: boolean;
            type?: AddonMessagesConversationType;
        };
        [AddonMessagesSite.READ_CHANGED_EVENT]: CoreEventSiteData & { conversationId?: number; userId?: number };
        [AddonMessagesSite.OPEN_CONVERSATION_EVENT]: CoreEventSiteData & { userId: number };
        [AddonMessagesSite.SPLIT_VIEW_LOAD_EVENT]: CoreEventSiteData & { discussion: number; onlyWithSplitView?: boolean };
        [AddonMessagesSite.UPDATE_CONVERSATION_LIST_EVENT]: CoreEventSiteData & {
            conversationId: number;
            action: 'favourite' | 'mute' | 'delete';
            value?: boolean;
        };
        [AddonMessagesSite.MEMBER_INFO_CHANGED_EVENT]: CoreEventSiteData & { userId: number } & Partial<
                Record<AddonMessagesMemberChange, true>
            >;
        [AddonMessagesSite.UNREAD_CONVERSATION_COUNTS_EVENT]: CoreEventSiteData & AddonMessagesUnreadCounts;
        [AddonMessagesSite.CONTACT_REQUESTS_COUNT_EVENT]: CoreEventSiteData & { count: number };
    }
}
