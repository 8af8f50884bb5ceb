/** A notification of a site, as it comes. */
export interface AddonNotificationsSiteRecord {
    id: number;
    /** Above 0 for a person. */
    useridfrom?: number;
    subject?: string;
    smallmessage?: string;
    fullmessage?: string;
    fullmessagehtml?: string;
    /** What of the site sent it. */
    component?: string;
    /** Which kind of its notifications it is. */
    eventtype?: string;
    /** The page of the site that it is about. */
    contexturl?: string;
    /** JSON text. */
    customdata?: string | Record<string, unknown>;
    courseid?: number;
    read?: boolean;
    /** Seconds. */
    timecreated: number;
    userfromfullname?: string;
}

/** A notification with all that the app knows about it. It has what a push has, so the same handlers open both. */
export type AddonNotificationsRecord = Omit<AddonNotificationsSiteRecord, 'customdata'> & {
    /** Tells it from others, also on sites that give it another id once it was read. */
    key: number | string;
    customdata?: Record<string, unknown>;
    /** The text to show: plain, as people typed it. */
    mobiletext: string;
    brelvocomponent?: string;
    notification: 1;
    notif: 1;
    /** The sender, as pushes name them. */
    userfromid?: number;
    profileimageurlfrom?: string;
    /** Set when the site was told that it was read, while the list still shows it as new. */
    isMarkedRead?: boolean;
};

export interface AddonNotificationsPage {
    /** Newest first. */
    notifications: AddonNotificationsRecord[];
    canLoadMore: boolean;
}

/** Whether a kind of notification takes one way to the user, in one state. */
export interface AddonNotificationsPreferenceState {
    /** What the name of the preference ends with. */
    name: string;
    displayname?: string;
    checked: boolean | number;
}

export type AddonNotificationsState = 'loggedin' | 'loggedoff';

export interface AddonNotificationsPreferenceProcessor extends Record<
    AddonNotificationsState,
    AddonNotificationsPreferenceState
> {
    name: string;
    displayname?: string;
    /** Whether the site decides, and not the user. */
    locked?: boolean | number;
    lockedmessage?: string;
}

export interface AddonNotificationsPreferenceKind {
    displayname: string;
    preferencekey: string;
    processors: AddonNotificationsPreferenceProcessor[];
    /** The way that is being looked at. */
    currentProcessor?: AddonNotificationsPreferenceProcessor;
}

export interface AddonNotificationsPreferenceComponent {
    displayname: string;
    notifications: AddonNotificationsPreferenceKind[];
}

/** A way that notifications take, such as e-mail. */
export interface AddonNotificationsProcessor {
    name: string;
    displayname?: string;
    hassettings?: boolean | number;
}

export interface AddonNotificationsPreferences {
    userid?: number;
    disableall: boolean | number;
    processors: AddonNotificationsProcessor[];
    components: AddonNotificationsPreferenceComponent[];
}
