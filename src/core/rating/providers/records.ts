import type { CoreEventSiteData } from '@providers/events';
import type { CoreSyncResult } from '@providers/sync/base-sync';

/** The thing that is rated, such as a post. */
export interface CoreRatingItem {
    /** Always "module" so far. */
    contextLevel: string;
    /** Id of the course module. */
    instanceId: number;
    /** Such as "mod_forum". */
    component: string;
    /** Such as "post". */
    ratingArea: string;
    itemId: number;
}

export interface CoreRatingScale {
    id: number;
    /** Whether it is made of the points from 0 to `max`. */
    isnumeric: boolean;
    max: number;
    /** Its values in their order. Scales of points come without them. */
    items?: { value: number; name: string }[];
}

/** What the site says of the ratings of one item. */
export interface CoreRatingInfoItem {
    itemid: number;
    canrate: boolean;
    canviewaggregate: boolean;
    /** The user's own. */
    rating: number | null;
    aggregatestr: string;
    count: number;
}

/** Comes with the answers of activities whose items can be rated. */
export interface CoreRatingInfo {
    component: string;
    ratingarea: string;
    canviewall?: boolean;
    scales?: CoreRatingScale[];
    ratings?: CoreRatingInfoItem[];
}

/** What somebody gave an item. */
export interface CoreRatingItemRating {
    userid: number;
    userfullname: string;
    userpictureurl: string | null;
    /** As it is shown. */
    rating: string;
    /** Seconds; 0 if not known. */
    timemodified: number;
}

/** What the site says to a new rating. */
export interface CoreRatingAnswer {
    aggregate: string;
    count: number;
}

/** Items whose ratings are sent together, such as the posts of a discussion. */
export interface CoreRatingItemSet {
    component: string;
    ratingArea: string;
    contextLevel: string;
    instanceId: number;
    itemSetId: number;
    courseId: number;
}

declare module '@providers/events' {
    interface CoreEventsData {
        /** The site has taken a rating, and says what all of them give together. */
        core_rating_aggregate_changed: CoreEventSiteData & CoreRatingItem & CoreRatingAnswer;
        /** A rating waits to be sent. */
        core_rating_rating_saved: CoreEventSiteData & CoreRatingItem & { itemSetId: number };
        /** What waited of some items was sent. */
        core_rating_synced: CoreEventSiteData & CoreSyncResult & CoreRatingItemSet;
    }
}
