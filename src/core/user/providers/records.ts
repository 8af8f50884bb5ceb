/** A user as the site describes them. What else it sends passes through. */
export interface CoreUserProfile {
    id: number;
    fullname: string;
    profileimageurl?: string;
    firstname?: string;
    lastname?: string;
    username?: string;
    email?: string;
    phone1?: string;
    phone2?: string;
    address?: string;
    city?: string;
    /** A code; its name in the user's language once read with `getProfile`. */
    country?: string;
    url?: string;
    interests?: string;
    /** HTML. */
    description?: string;
    descriptionformat?: number;
    customfields?: CoreUserProfileCustomField[];
    roles?: CoreUserRole[];
    department?: string;
    institution?: string;
    idnumber?: string;
    /** Seconds. */
    firstaccess?: number;
    lastaccess?: number;
    /** The last access to the course that was asked about. */
    lastcourseaccess?: number;
    enrolledcourses?: { id: number; fullname: string; shortname: string }[];
    groups?: { id: number; name: string; description?: string }[];
    preferences?: { name: string; value: unknown }[];
}

export interface CoreUserProfileCustomField {
    type: string;
    value: string;
    name: string;
    shortname: string;
    displayvalue?: string;
}

export interface CoreUserRole {
    roleid?: number;
    name?: string;
    shortname: string;
    sortorder?: number;
}

/** What is kept of every user the app has met. */
export interface CoreUserBasicData {
    id: number;
    fullname: string;
    profileimageurl?: string;
}

export interface CoreUserParticipants {
    participants: CoreUserProfile[];
    canLoadMore: boolean;
}

export interface CoreUserPreferenceChange {
    /** Name of the preference. */
    type: string;
    /** Without one, the preference is unset. */
    value?: string | number | null;
}

export interface CoreUserProfileRefreshedData {
    courseId?: number;
    userId: number;
    user?: CoreUserProfile;
    siteId?: string;
}

export interface CoreUserPictureUpdatedData {
    userId: number;
    picture?: string;
    siteId?: string;
}
