import type { CoreWSExternalFile } from '@providers/ws/records';

/** A plug-in of the site that extends the app. The names of all fields are those of the site. */
export interface CoreSitePluginsPlugin {
    /** The kind of the plug-in and its name, such as "mod_certificate". */
    component: string;
    /** Its part for the app. */
    addon: string;
    /** JSON of its handlers by name. */
    handlers: string;
    /** JSON of its texts, by language. */
    lang?: string;

    // Added by the app. Nothing when it is no JSON.
    parsedHandlers?: Record<string, CoreSitePluginsHandlerSchema> | null;
    parsedLang?: Record<string, Record<string, string>> | null;
}

export type CoreSitePluginsFlag = boolean | number | string;

/** One thing that a plug-in adds. Which fields count depends on the delegate. */
export interface CoreSitePluginsHandlerSchema {
    /** The class of the delegate that it plugs into. */
    delegate?: string;
    /** The method of the plug-in whose first template is shown. */
    method?: string;
    /** The method that is called once, when the plug-in is loaded. */
    init?: string;
    styles?: { url?: string; version?: number | string };
    displaydata?: {
        /** Identifier of a text of the plug-in. */
        title?: string;
        icon?: string;
        class?: string;
        /** For blocks. */
        type?: 'title' | 'prerendered' | '';
    };
    priority?: number;
    ptrenabled?: CoreSitePluginsFlag;

    // User profiles and courses.
    restricttoenrolledcourses?: CoreSitePluginsFlag | null;
    restricttocurrentuser?: CoreSitePluginsFlag;
    type?: string;
    ismenuhandler?: CoreSitePluginsFlag;

    // Activities.
    /** What a download asks for: names of web services or of methods of the plug-in, with the arguments that each takes. */
    offlinefunctions?: Record<string, string[]>;
    downloadbutton?: CoreSitePluginsFlag;
    isresource?: CoreSitePluginsFlag;
    updatesnames?: string;
    supportedfeatures?: Record<string, unknown>;
    coursepagemethod?: string;
    displayopeninbrowser?: CoreSitePluginsFlag;
    displaydescription?: CoreSitePluginsFlag;
    displayrefresh?: CoreSitePluginsFlag;
    displayprefetch?: CoreSitePluginsFlag;
    displaysize?: CoreSitePluginsFlag;

    // Course formats.
    canviewallsections?: boolean;
    displayenabledownload?: boolean;
    displaysectionselector?: boolean;

    /** The block that stands in for one without a method. */
    fallback?: string;
    /** The component that the handler stands for, where that is not its plug-in. */
    brelvocomponent?: string;

    // Added by the app: what the method said when the plug-in was loaded.
    methodTemplates?: CoreSitePluginsTemplate[];
    methodJSResult?: unknown;
    methodOtherdata?: Record<string, unknown>;
}

export interface CoreSitePluginsTemplate {
    id: string;
    html: string;
}

/** Limits a handler to some courses or users. */
export interface CoreSitePluginsRestrict {
    courses?: number[];
    users?: number[];
}

/** What a method of a plug-in gives. */
export interface CoreSitePluginsContent {
    /** The first one is shown. */
    templates?: CoreSitePluginsTemplate[];
    javascript?: string;
    otherdata: Record<string, unknown>;
    files?: CoreWSExternalFile[];
    restrict?: CoreSitePluginsRestrict;
    disabled?: CoreSitePluginsFlag;
    /** What the script gave when the app ran it. */
    jsResult?: unknown;
}

/** What is kept of a handler that takes part. */
export interface CoreSitePluginsHandlerRecord {
    plugin: CoreSitePluginsPlugin;
    handlerName: string;
    handlerSchema: CoreSitePluginsHandlerSchema;
    initResult: CoreSitePluginsContent;
}
