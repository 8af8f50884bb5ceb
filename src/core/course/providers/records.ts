import { CoreWSExternalFile } from '@providers/ws';

/** One section of a course. */
export interface CoreCourseSection {
    id: number;
    name: string;
    /** HTML. */
    summary?: string;
    summaryformat?: number;
    /** The section's number in the course, from 0. */
    section?: number;
    visible?: number;
    uservisible?: boolean;
    /** HTML that says what is needed to open the section. */
    availabilityinfo?: string;
    hiddenbynumsections?: number | boolean;
    modules: CoreCourseModuleData[];

    /** Whether there is anything to show; set by the app. */
    hasContent?: boolean;
}

/** One activity or resource of a section. */
export interface CoreCourseModuleData {
    /** Id of the course module. */
    id: number;
    name: string;
    /** Id among the activities of its type. */
    instance?: number;
    modname: string;
    modplural?: string;
    modicon?: string;
    url?: string;
    /** HTML. */
    description?: string;
    visible?: number;
    uservisible?: boolean;
    visibleoncoursepage?: number;
    completion?: number;
    contents?: (CoreWSExternalFile & { type?: string })[];
    course?: number;
    section?: number;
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
