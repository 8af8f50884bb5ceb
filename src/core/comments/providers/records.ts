/** What people comment on. Rows, requests and records of comments name it so. */
export interface CoreCommentsItem {
    /** The kind of context that holds the item, such as "module" or "user". */
    contextlevel: string;
    /** Id in that context: of the course module, or of the user. */
    instanceid: number;
    /** Part of the site that owns the comments, such as "mod_data". */
    component: string;
    /** Id of the item within the component; 0 if that has one list of comments for each context. */
    itemid: number;
    /** Part of the component; may be empty. */
    area: string;
}

export interface CoreCommentsComment {
    id: number;
    /** HTML. */
    content: string;
    /** Seconds. */
    timecreated: number;
    userid: number;
    /** Whether the user may delete it. */
    delete?: boolean;
    fullname?: string;
    profileimageurl?: string;
}

export interface CoreCommentsPage {
    comments: CoreCommentsComment[];
    /** How many the item has; not all sites tell. */
    count?: number;
    /** Whether the user may comment on the item. */
    canpost?: boolean;
}

/** The item as events name it. What is missing stands for all. */
export interface CoreCommentsEventItem {
    contextLevel?: string;
    instanceId?: number;
    component?: string;
    itemId?: number;
    area?: string;
}

/** Whether an event is about an item. Ids may be texts. */
export const isAboutItem = (event: CoreCommentsEventItem, item: Required<CoreCommentsEventItem>): boolean =>
    (['contextLevel', 'instanceId', 'component', 'itemId', 'area'] as const).every(
        (name) => event[name] === undefined || String(event[name]) === String(item[name]),
    );

export const toEventItem = ({
    contextlevel,
    instanceid,
    component,
    itemid,
    area,
}: CoreCommentsItem): Required<CoreCommentsEventItem> => ({
    contextLevel: contextlevel,
    instanceId: instanceid,
    component,
    itemId: itemid,
    area,
});
