import { CoreWSExternalFile } from '@providers/ws';

/** What all lists of courses give of a course. */
export interface CoreCoursesCourseBase {
    id: number;
    fullname: string;
    shortname?: string;
    /** The name to show, where the site gives one. */
    displayname?: string;
    summary?: string;
    summaryformat?: number;
    /** Name of the course format. */
    format?: string;
    startdate?: number;
    /** 0 when the course has no end. */
    enddate?: number;
    /** Number of the highlighted section. */
    marker?: number;
    /** 0 when students do not see the course. */
    visible?: number;
    /** The first file is the course's picture. */
    overviewfiles?: CoreWSExternalFile[];
    enablecompletion?: boolean | number;
    showgrades?: boolean | number;
    idnumber?: string;
    lang?: string;
}

/** Per option name, whether the user may use it. */
export type CoreCoursesOptions = Record<string, boolean>;

export interface CoreCoursesAdminAndNavOptions {
    /** By course id. */
    navOptions: Record<number, CoreCoursesOptions>;
    admOptions: Record<number, CoreCoursesOptions>;
}

/** A course as the list of a user's courses has it, with what the app adds. */
export interface CoreCoursesUserCourse extends CoreCoursesCourseBase {
    category?: number;
    lastaccess?: number;
    timemodified?: number;
    /** Absent on sites without starred courses. */
    isfavourite?: boolean;
    /** Whether the user took the course out of their overview. */
    hidden?: boolean;
    completed?: boolean;
    completionhascriteria?: boolean;
    completionusertracked?: boolean;
    /** Per cent; null for a course that does not track it. */
    progress?: number | null;

    // Added by the app.
    navOptions?: CoreCoursesOptions;
    admOptions?: CoreCoursesOptions;
    categoryname?: string | null;
    /** Address of the picture. */
    courseImage?: string | false;
    /** From 0 to 9, for a course without a picture. */
    colorNumber?: number;
    /** The site's colour of that number. */
    color?: string | 0 | null;
}

export interface CoreCoursesCustomField {
    name: string;
    shortname: string;
    type?: string;
    /** HTML. */
    value: string;
    valueraw?: unknown;
}

/** A course as the site's catalogue has it. */
export interface CoreCoursesCatalogueCourse extends CoreCoursesCourseBase {
    categoryid?: number;
    categoryname?: string | null;
    sortorder?: number;
    /** Names of the ways into the course, such as "self" and "guest". */
    enrollmentmethods?: string[];
    customfields?: CoreCoursesCustomField[];
    contacts?: { id: number; fullname: string }[];
    timemodified?: number;
    courseformatoptions?: { name: string; value: unknown }[];
}

/** What the screens for a course take: a record of any list, or no more than its id. */
export type CoreCoursesAnyCourse = Partial<CoreCoursesUserCourse & CoreCoursesCatalogueCourse> & { id: number };

export interface CoreCoursesCategory {
    id: number;
    name: string;
    /** HTML. */
    description?: string;
    descriptionformat?: number;
    /** 0 at the top. */
    parent: number;
    coursecount: number;
    sortorder: number;
    depth: number;
    path?: string;
}

export interface CoreCoursesEnrolmentMethod {
    id: number;
    courseid?: number;
    type: string;
    name?: string;
    /** Whether the method is in use; some sites give a text that says why not. */
    status: boolean | string;
    wsfunction?: string;
}

export interface CoreCoursesGuestEnrolmentInfo {
    id?: number;
    courseid?: number;
    type?: string;
    name?: string;
    status: boolean;
    passwordrequired: boolean;
}

export interface CoreCoursesSearchResult {
    /** How many courses of the site match. */
    total: number;
    courses: CoreCoursesCatalogueCourse[];
}

/** Ids of the courses that a user got into and out of since the app last looked. */
export interface CoreCoursesMyCoursesChangedData {
    added: number[];
    removed: number[];
    siteId?: string;
}

/** What happened to one of the user's courses. */
export interface CoreCoursesMyCoursesUpdatedData {
    courseId: number;
    course?: CoreCoursesAnyCourse;
    /** One of the actions of `CoreCoursesProvider`. */
    action: string;
    /** For a changed state: which one, and what it is now. */
    state?: string;
    value?: boolean;
    siteId?: string;
}

export interface CoreCoursesDashboardDownloadEnabledChangedData {
    enabled: boolean;
}
