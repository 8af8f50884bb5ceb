import type { CorePackageStatus } from '@singletons/constants';
import type { CoreTagItem } from '@core/tag/providers/tag';
import { CoreWSExternalFile, CoreWSExternalWarning } from '@providers/ws/records';

import type { CoreCourseModuleHandlerData } from './module-handler';

/** One section of a course. */
export interface CoreCourseSection {
    id: number;
    /** May hold texts in several languages. */
    name: string;
    /** HTML. */
    summary?: string;
    summaryformat?: number;
    /** The section's number in the course, from 0. */
    section?: number;
    /** 0 when it is hidden from students. */
    visible?: number;
    /** Whether the user can open it. */
    uservisible?: boolean;
    /** HTML that says what is needed to open the section. */
    availabilityinfo?: string;
    hiddenbynumsections?: number | boolean;
    /** In the course's order. */
    modules: CoreCourseModuleData[];

    // Added by the app, for screens.
    hasContent?: boolean;
    formattedName?: string;
    /** Per cent. */
    progress?: number;
    downloadStatus?: CorePackageStatus;
    /** Whether the site can tell what has changed since a download. */
    canCheckUpdates?: boolean;
    isDownloading?: boolean;
    isCalculating?: boolean;
    /** Activities that the download under way is done with. */
    count?: number;
    /** All activities of that download; 0 when there is none. */
    total?: number;
    totalSize?: number;
}

/** What all readers need of the sections of a course. */
export const SECTIONS_SHAPE = [
    {
        id: 0,
        name: '',
        modules: [{ id: 0, name: '', modname: '', 'contents?': [], 'completiondata?': { state: 0 } }],
    },
] as const;

/** A file, or something else, that a resource consists of. */
export interface CoreCourseModuleContent extends CoreWSExternalFile {
    /** "file" for a file. */
    type?: string;
    content?: string;
    sortorder?: number;
    /** Seconds. */
    timecreated?: number | null;
    tags?: CoreTagItem[];
}

export interface CoreCourseModuleContentsInfo {
    /** The first is the type of the main file. */
    mimetypes?: string[];
    repositorytype?: string;
    filescount?: number;
    filessize?: number;
    lastmodified?: number;
}

/** One activity or resource of a section. */
export interface CoreCourseModuleData {
    /** Id of the course module, unique in the site. */
    id: number;
    name: string;
    /** Id among the activities of its type. */
    instance: number;
    /** The type, such as "forum". */
    modname: string;
    modplural?: string;
    /** Address of the site's icon. */
    modicon?: string;
    /** Address of its page on the site. */
    url?: string;
    /** HTML. */
    description?: string;
    visible?: number;
    uservisible?: boolean;
    visibleoncoursepage?: number;
    availabilityinfo?: string;
    indent?: number;
    /** HTML that follows the link. */
    afterlink?: string;
    /** JSON text of what its type adds, such as how it is displayed. */
    customdata?: string;
    /** Whether it has no page of its own. */
    noviewlink?: boolean;
    /** One of `CompletionTracking`. */
    completion?: number;
    completiondata?: CoreCourseModuleCompletionData;
    contents?: CoreCourseModuleContent[];
    contentsinfo?: CoreCourseModuleContentsInfo;

    // Added by the app.
    course?: number;
    section?: number;
    /** How it is shown in a list. */
    handlerData?: CoreCourseModuleHandlerData;
    /** The same record as `completiondata`, under its older name. */
    completionstatus?: CoreCourseModuleCompletionData;
    /** Whether it can be opened, but is not shown on the course page. */
    isStealth?: boolean;
    /** What its type is called. */
    modnametranslated?: string;
}

/** How far one user is with one activity. */
export interface CoreCourseModuleCompletionData {
    /** Id of the course module. */
    cmid: number;
    /** One of `CompletionState`. */
    state: number;
    /** Seconds. */
    timecompleted: number;
    /** One of `CompletionTracking`. */
    tracking: number;
    /** Id of the user who set the state by hand in place of the site's rules. */
    overrideby?: number | null;
    valueused?: boolean;

    // Added by the app.
    courseId?: number;
    courseName?: string;
    /** Whether the state still waits to be sent. */
    offline?: boolean;
}

/** What the site tells of a course module without reading its course. */
export interface CoreCourseModuleBasicInfo {
    id: number;
    course: number;
    /** Id of the section. */
    section: number;
    sectionnum?: number;
    instance: number;
    modname: string;
    name: string;
    /** The highest grade; negative for a scale. */
    grade?: number;
    advancedgrading?: { area: string; method: string | null }[];
    gradecat?: number;
    gradepass?: string;
    outcomes?: { id: string; name: string; scale: string }[];
    /** The items of the scale, joined by commas. */
    scale?: string;
}

type GradeField = 'advancedgrading' | 'grade' | 'gradecat' | 'gradepass' | 'outcomes' | 'scale';

/** How an activity is graded; false for what does not apply. */
export type CoreCourseModuleGradeInfo = { [Field in GradeField]: NonNullable<CoreCourseModuleBasicInfo[Field]> | false };

/** What came of marking an activity as done by hand. */
export interface CoreCourseMarkCompletedResult {
    /** Whether it is saved, on the site or on the device. */
    status: boolean;
    /** Whether it waits on the device. */
    offline?: boolean;
    warnings?: CoreWSExternalWarning[];
}

/** How far a course is downloaded as a whole. */
export interface CoreCourseStatusEntry {
    id: number;
    status: CorePackageStatus;
    /** What the last change replaced. */
    previous?: CorePackageStatus | null;
    /** Milliseconds. */
    updated?: number;
    /** When the last download started, in seconds. */
    downloadTime?: number | null;
    previousDownloadTime?: number | null;
}

/** Whether a course is looked at as a guest or as a participant. */
export interface CoreCourseAccess {
    /** `ACCESS_GUEST` or `ACCESS_DEFAULT` of `CoreCourseProvider`. */
    type: string;
}

/** What a button that downloads a course shows; the download changes it as it goes. */
export interface CoreCoursePrefetchCourseData {
    downloadSucceeded: boolean;
    /** Name of an icon; "spinner" while it runs. */
    prefetchCourseIcon: string;
    /** Key of a text. */
    title: string;
}

/** The same for a button that downloads several courses. */
export interface CoreCoursePrefetchCoursesData {
    /** Empty when nothing is offered. */
    icon: string;
    /** How far the download is. */
    badge: string;
}

export interface CoreCourseStatusIconAndTitle {
    icon: string;
    title: string;
}

/** How far a download of several courses is. */
export interface CoreCourseCoursesProgress {
    /** Courses that have ended, well or not. */
    count: number;
    total: number;
    /** The one that has just ended. */
    courseId?: number;
    success: boolean;
}

/** How far the modules of a list are downloaded. */
export interface CoreCourseModulesStatus {
    /** How many modules are in the lists. */
    total: number;
    /** Of the whole list. */
    status: CorePackageStatus;
    not_downloaded: CoreCourseModuleData[];
    downloaded: CoreCourseModuleData[];
    downloading: CoreCourseModuleData[];
    outdated: CoreCourseModuleData[];
}

/** What changed in a module on the site since it was downloaded. */
export interface CoreCourseModuleUpdates {
    /** Id of the course module. */
    id: number;
    contextlevel?: string;
    /** By kind, such as "contentfiles". */
    updates: { name: string; timeupdated?: number; itemids?: number[] }[];
}

/** Per course module, what changed; false for one that the site cannot check. */
export type CoreCourseUpdates = Record<number, CoreCourseModuleUpdates | false>;

/** How far a download of several modules is. */
export interface CoreCourseModulesProgress {
    count: number;
    total: number;
}
