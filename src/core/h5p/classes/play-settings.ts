import type { CoreH5PDisplayOptions } from './display-options';

/** What the page that plays a content is told. */
export interface CoreH5PPlaySettings {
    siteUrl: string;
    lang: string;
    /** The texts of the player itself. */
    texts: Record<string, string>;
    /** Whose results they are. */
    user: { name: string; mail: string };
    title: string;
    /** Name of the library that runs it. */
    library: string;
    isFullscreen: boolean;
    /** The parameters, as JSON. */
    params: string;
    metadata: object;
    displayOptions: CoreH5PDisplayOptions;
    /** Under which address the site knows the activity; empty if nothing is to be reported. */
    trackingUrl: string;
}
