import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';

/** One pair of a name and a value, as sites write what a package has reported. */
export interface AddonModScormDataEntry {
    element: string;
    value: string;
}

/** A package as its site lists it. One that nobody can enter now has only the first fields. */
export interface AddonModScormRecord extends CoreCourseActivityRecord {
    course: number;
    name: string;
    /** Bytes. */
    packagesize?: number;
    packageurl?: string;
    /** Name of the file. */
    reference?: string;
    protectpackagedownloads?: boolean | number;
    /** The standard that it was made for, such as "SCORM_1.2". */
    version?: string;
    sha1hash?: string;
    /** 0 for as many as people like. */
    maxattempt?: number;
    grademethod?: number;
    whatgrade?: number;
    maxgrade?: number;
    forcenewattempt?: number;
    /** Whether an object that has a score counts as completed, though it says that it is not. */
    forcecompleted?: boolean | number;
    /** Whether people cannot preview it. */
    hidebrowse?: boolean | number;
    /** 0 shows the table of contents beside the package, 1 in a menu, 3 not at all. */
    hidetoc?: number;
    skipview?: number;
    /** Whether nobody comes in once the attempts are used up. */
    lastattemptlock?: boolean | number;
    displaycoursestructure?: boolean | number;
    popup?: number;
    width?: number;
    height?: number;
    /** Whether the next object begins when one ends. */
    auto?: boolean | number;
    /** Id of the object with which an attempt begins. */
    launch?: number;
    /** Only there if the user may enter it now. */
    timeopen?: number;
    scormtype?: string;
    /** Why the user may not. */
    warningMessage?: string;
}

/** Something in a package: an organisation, a chapter, or what can be played. */
export interface AddonModScormScoRecord {
    id: number;
    identifier: string;
    title: string;
    /** Empty for organisations. */
    organization: string;
    /** "/" for organisations. */
    parent: string;
    launch: string;
    /** "sco" reports what people do, "asset" does not. */
    scormtype: string;
    sortorder?: number;
    extradata?: AddonModScormDataEntry[];
}

/**
 * What is known of one object in one attempt. Elements with a dot in their names are what it has reported; the site works out the
 * others.
 */
export interface AddonModScormUserData {
    scoid: number;
    userdata: Record<string, string>;
    defaultdata: Record<string, string>;
}

/** By the ids of the objects. */
export type AddonModScormAttemptData = Record<number, AddonModScormUserData>;

export interface AddonModScormAttempt {
    /** 0 if there is none. */
    number: number;
    /** Whether something of it waits on this device. */
    offline: boolean;
}

export interface AddonModScormAttemptCountResult {
    online: number[];
    offline: number[];
    total: number;
    lastAttempt: AddonModScormAttempt;
}

/** What the user may do. Older sites do not say. */
export interface AddonModScormAccessInformation {
    canskipview?: boolean;
    canviewreport?: boolean;
    canviewscores?: boolean;
}
