import type { CoreCourseActivityReadOptions, CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import type { CoreTagItem } from '@core/tag/providers/tag';
import type { CoreWSExternalFile } from '@providers/ws';

/** The texts in which a teacher says how entries look. */
export type AddonModDataTemplateKind =
    'listtemplateheader' | 'listtemplate' | 'listtemplatefooter' | 'singletemplate' | 'addtemplate' | 'asearchtemplate';

export interface AddonModDataDatabase extends CoreCourseActivityRecord, Partial<Record<AddonModDataTemplateKind, string>> {
    course: number;
    name: string;
    /** Whether people may comment on entries. */
    comments?: boolean;
    /** Whether others see an entry only once a teacher has approved it. */
    approval?: boolean;
    /** Whether people may change their own entries after that. */
    manageapproved?: boolean;
    /** Seconds; 0 for none. */
    timeavailablefrom?: number;
    timeavailableto?: number;
    /** How ratings are summed up; 0 if entries are not rated. */
    assessed?: number;
    scale?: number;
}

export interface AddonModDataField {
    id: number;
    dataid: number;
    /** Selects the handler of the field. */
    type: string;
    /** In double brackets it stands for the field in templates. */
    name: string;
    required?: boolean | number;
    /** What they mean depends on the type. */
    param1?: string | null;
    param2?: string | null;
    param3?: string | null;
}

/** What an entry has of a field. */
export interface AddonModDataEntryContent {
    fieldid: number;
    recordid?: number;
    content?: string | null;
    content1?: string | null;
    files?: CoreWSExternalFile[];
}

/** An entry as the site lists it. */
export interface AddonModDataSiteEntry {
    id: number;
    dataid: number;
    userid: number;
    fullname?: string;
    /** 0 for all participants. */
    groupid: number;
    /** Seconds. */
    timecreated: number;
    timemodified: number;
    approved: boolean;
    canmanageentry: boolean;
    contents?: AddonModDataEntryContent[];
    tags?: CoreTagItem[];
}

/** An entry as screens show it, with what the user has done to it and not sent yet. */
export interface AddonModDataEntry extends Omit<AddonModDataSiteEntry, 'contents'> {
    /** By the id of the field. */
    contents: Record<number, AddonModDataEntryContent>;
    /** Whether the user wants it gone, and the site does not know yet. */
    deleted?: boolean;
    hasOffline?: boolean;
    /** When the site's version was changed, where it shows with what waits. */
    timeonsite?: number;
}

export interface AddonModDataAccessInfo {
    /** Whether the database is open for the user now. */
    timeavailable: boolean;
    canaddentry: boolean;
    canapprove: boolean;
}

export interface AddonModDataEntries {
    entries: AddonModDataEntry[];
    /** How many there are, on all pages. */
    totalcount: number;
    /** Of a search: how many were looked through. */
    maxcount?: number;
}

export interface AddonModDataReadOptions extends CoreCourseActivityReadOptions {
    groupId?: number;
    /** Id of the field to sort by, or a number of the site's own. */
    sort?: number;
    order?: 'ASC' | 'DESC';
    page?: number;
    perPage?: number;
}

/** Something that is looked for in one field. */
export interface AddonModDataSearchItem {
    name: string;
    /** JSON. */
    value: string;
}

/** What people look for in a database, and how its entries are sorted. */
export interface AddonModDataSearch {
    text: string;
    /** What is looked for in single fields. */
    advanced: AddonModDataSearchItem[];
    /** Whether that counts, rather than the text. */
    searchingAdvanced: boolean;
    sortBy: number;
    sortDirection: 'ASC' | 'DESC';
}

/** One value of an entry that is sent. */
export interface AddonModDataSubfieldValue {
    fieldid: number;
    /** The part of the field; empty for its main value. */
    subfield: string;
    /** JSON, or an empty text. */
    value: string;
    /** The value with which the form began, of an entry that the site has. It is not sent. */
    shown?: string;
}

/** What is wrong with a field of an entry. */
export interface AddonModDataFieldNotification {
    fieldname: string;
    notification: string;
}

export interface AddonModDataEntryAnswer {
    entry: AddonModDataEntry;
    ratinginfo?: CoreRatingInfo;
}
