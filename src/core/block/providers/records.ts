import { Type } from '@angular/core';

import type { CorePage } from '@navigation/pages';

/** One setting of a block. */
export interface CoreBlockConfig {
    name: string;
    /** JSON text as the site sends it; decoded once the block's component has started. */
    value: unknown;
    type?: string;
}

/** A panel that the site places on a page. */
export interface CoreCourseBlock {
    instanceid: number;
    /** The type of the block, such as "timeline". */
    name: string;
    visible: boolean;
    region?: string;
    weight?: number;
    /** A list from the site; block components turn it into a record by name. */
    configs?: CoreBlockConfig[] | Record<string, CoreBlockConfig>;
    /** What the site rendered. */
    contents?: CoreBlockContents;
}

export interface CoreBlockContents {
    title: string;
    /** HTML. */
    content: string;
    contentformat?: number;
    /** HTML. */
    footer: string;
    files?: unknown[];
}

/** How a block is shown. */
export interface CoreBlockHandlerData {
    /** Key of a text, or the text itself. */
    title: string;
    /** Style class of the block's box. */
    class?: string;
    component: Type<unknown>;
    /** More inputs for the component; they win over others of the same name. */
    componentData?: Record<string, unknown>;
    /** The page that a block of a title only opens. */
    link?: CorePage;
    linkParams?: Record<string, unknown>;
}
