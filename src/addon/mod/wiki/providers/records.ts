import type { CoreCourseActivityRecord } from '@core/activity/classes/activity-records';
import type { CoreTagItem } from '@core/tag/providers/tag';

export interface AddonModWikiWiki extends CoreCourseActivityRecord {
    /** What the first page is called, or will be. */
    firstpagetitle: string;
    /** Some people may change pages, but not add any. */
    cancreatepages?: boolean;
}

/** Whose pages: those of all, of a group, or of a user, who may belong to a group. An id that does not count is 0. */
export interface AddonModWikiPlace {
    wikiid: number;
    groupid: number;
    userid: number;
}

/** One of the wikis in an activity. It comes into being with its first page. */
export interface AddonModWikiSubwiki extends AddonModWikiPlace {
    /** Not positive as long as it has no page. */
    id: number;
    canedit?: boolean;
}

export interface AddonModWikiSubwikiPage {
    id: number;
    subwikiid: number;
    title: string;
    /** Seconds. */
    timemodified: number;
    firstpage?: boolean;
    /** Bytes. */
    contentsize?: number;
}

export interface AddonModWikiPageContents extends AddonModWikiPlace {
    id: number;
    subwikiid: number;
    title: string;
    /** HTML. */
    cachedcontent: string;
    caneditpage: boolean;
    tags?: CoreTagItem[];
}

/** What is to be edited of a page. */
export interface AddonModWikiPageSection {
    /** Absent when only the lock was asked for. */
    content?: string;
    /** "html", or the name of another markup, such as "creole". */
    contentformat?: string;
    version?: number;
}

/** An entry of the list of pages. Those that wait to be sent have no id. */
export type AddonModWikiListedPage = Pick<AddonModWikiSubwikiPage, 'title' | 'firstpage'> & { id?: number };
