/** One filter of the site in one context. */
export interface CoreFilterRecord {
    contextid: number;
    contextlevel: string;
    /** The site's name of the filter, by which its handler is found. */
    filter: string;
    /** 1 on, -1 off, as set above this context. */
    inheritedstate: number;
    instanceid: number;
    /** 1 on, 0 as above, -1 off, as set in this context. */
    localstate: number;
}

export interface CoreFilterContext {
    contextlevel: string;
    instanceid: number;
}

/** The filters of several contexts, by level and instance. */
export type CoreFilterClassifiedFilters = Record<string, Record<number, CoreFilterRecord[]>>;

export interface CoreFilterTextOptions {
    /** Whether only the plain text remains. */
    clean?: boolean;
    /** Whether line breaks of a plain text become spaces. */
    singleLine?: boolean;
    /** The length above which the text is shortened; 0 for never. */
    shortenLength?: number;
    /** A text to mark where it occurs. The result is then HTML, also for a plain text. */
    highlight?: string;
    /** Whether the site's filters are applied. */
    filter?: boolean;
    contextLevel?: string;
    instanceId?: number;
    courseId?: number;
    /** Whether the web service left the text unfiltered. */
    wsNotFiltered?: boolean;
}
