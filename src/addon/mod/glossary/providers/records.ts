import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreRatingInfo } from '@core/rating/providers/records';
import type { CoreTagItem } from '@core/tag/providers/tag';
import type { CoreWSExternalFile } from '@providers/ws/records';

export interface AddonModGlossaryGlossary extends CoreCourseActivityRecord {
    course: number;
    /** What it looks like on the site, which also says what an entry tells of its author. */
    displayformat?: string;
    /** The ways of browsing that its teacher wants: "letter", "cat", "date", "author". */
    browsemodes?: string[];
    canaddentry?: boolean | number;
    allowcomments?: boolean | number;
    allowduplicatedentries?: boolean | number;
    /** Whether entries may be linked wherever their words stand in the course. */
    usedynalink?: boolean | number;
    /** How ratings are summed up; 0 if nobody rates. */
    assessed?: number;
    scale?: number;
}

export interface AddonModGlossaryEntry {
    id: number;
    glossaryid: number;
    concept: string;
    /** HTML. */
    definition: string;
    definitioninlinefiles?: CoreWSExternalFile[];
    attachments?: CoreWSExternalFile[];
    userid?: number;
    userfullname?: string;
    userpictureurl?: string;
    timecreated?: number;
    timemodified?: number;
    /** Whether others can read it. */
    approved?: boolean;
    tags?: CoreTagItem[];
    /** Only in a list by categories, which has an entry once for each of its own. */
    categoryname?: string;
}

export interface AddonModGlossaryEntries {
    entries: AddonModGlossaryEntry[];
    /** Of the whole list. */
    count: number;
}

export interface AddonModGlossaryEntryAnswer {
    entry: AddonModGlossaryEntry;
    ratinginfo?: CoreRatingInfo;
}

export interface AddonModGlossaryCategory {
    id: number;
    name: string;
}

/** One of the lists that a site makes of a glossary's entries. */
export interface AddonModGlossaryListing {
    method: string;
    params: Record<string, string | number>;
}
