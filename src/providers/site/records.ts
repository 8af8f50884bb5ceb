import { CoreWSPreSetsSplitRequest, CoreWSTypeExpected } from '../ws';

import type { CoreAnswerShape } from './shape';

/** Tunes one call of a site. `read` and `write` fill in what is not set. */
export interface CoreSiteWSPreSets {
    /** Whether a fresh stored answer will do, or that of an equal call under way. */
    getFromCache?: boolean;
    /** Whether to store the answer. */
    saveToCache?: boolean;
    /** Whether a stored answer of any age will do. */
    omitExpires?: boolean;
    /** Whether the site must not be called: without a stored answer the call fails. */
    forceOffline?: boolean;
    /** Whether a stored answer of any age will do when the call fails. Only false turns this off. */
    emergencyCache?: boolean;
    /** Whether to wait for a silent site when nothing is stored. Callers that can do without the answer turn this off, with false. */
    patient?: boolean;
    /** Groups stored answers, to invalidate them together. */
    cacheKey?: string;
    /** Whether to look the stored answer up by `cacheKey`, whatever the arguments were. */
    getCacheUsingCacheKey?: boolean;
    /** The same, only for when the call fails. */
    getEmergencyCacheUsingCacheKey?: boolean;
    /** Whether the answer replaces all others of the same `cacheKey`. */
    uniqueCacheKey?: boolean;
    /** One of `CoreSite.FREQUENCY_USUALLY`, `FREQUENCY_OFTEN`, `FREQUENCY_SOMETIMES`, `FREQUENCY_RARELY`. */
    updateFrequency?: number;
    /** For how many milliseconds a stored answer is fresh, whatever its frequency. */
    lifetime?: number;
    /** What the answer belongs to, to count and free the space that it takes. On a full device such answers are the last to go. */
    component?: string;
    componentId?: number;
    /** Error codes that are an answer in themselves, to be stored like one. */
    cacheErrors?: string[];
    /** Whether a refusal by the site makes the stored answer wrong, so that it must go. */
    deleteCacheIfWSError?: boolean;
    /** Whether the site applies its text filters. Only false turns this off. */
    filter?: boolean;
    /** Whether the site rewrites the addresses of files. Only false turns this off. */
    rewriteurls?: boolean;
    typeExpected?: CoreWSTypeExpected;
    /** Whether an empty answer is an error; true by default. */
    responseExpected?: boolean;
    /** A list argument too long for one request. */
    splitRequest?: CoreWSPreSetsSplitRequest;
    /** Whether to share an equal call that still waits to be sent. */
    reusePending?: boolean;
    /** Whether to send the call at once and alone. */
    skipQueue?: boolean;
    /**
     * Whether a change may come twice without harm, and something waits for its answer: it only asks, it says what was read, or the site
     * takes it only for a short time. Then it is waited for no longer than a question, so that it can be sent again in time.
     */
    isUrgent?: boolean;
}

/** Tunes one read. */
export interface CoreSiteReadPreSets<T = unknown> extends CoreSiteWSPreSets {
    /**
     * What the reader needs of the answer, by an example: `{ pages: [{ id: 0 }] }`. An answer without it counts as a failure and is
     * not stored, and a stored one counts as none.
     */
    shape?: CoreAnswerShape<T>;
    /**
     * Finds something else on the device that will do, for when the site cannot be asked and was never asked this: see `findStored`.
     * Without it an activity that people opened from its course would be unknown to a link.
     */
    standIn?: () => Promise<T | undefined>;
}

/** What a call needs, whoever reads its answer. */
export interface CoreSiteRequestPreSets extends CoreSiteWSPreSets {
    /** Whether it is there to change something, and not to read. */
    isChange?: boolean;
    shape?: unknown;
    standIn?: () => Promise<unknown>;
}

export interface CoreSiteInfoFunction {
    name: string;
    version?: string;
}

export interface CoreSiteInfoAdvancedFeature {
    name: string;
    value: number | string;
}

/** What a site says about itself and the user of a token. */
export interface CoreSiteInfo {
    sitename?: string;
    username: string;
    firstname?: string;
    lastname?: string;
    fullname?: string;
    lang?: string;
    userid: number;
    siteurl: string;
    userpictureurl?: string;
    functions?: CoreSiteInfoFunction[];
    /** The functions by name; the app's own index. */
    functionsByName?: Record<string, CoreSiteInfoFunction>;
    downloadfiles?: number;
    uploadfiles?: number;
    release?: string;
    version?: string | number;
    /** Address of the style sheet that the site gives the app. */
    mobilecssurl?: string;
    advancedfeatures?: CoreSiteInfoAdvancedFeature[];
    usercanmanageownfiles?: boolean;
    /** Bytes; 0 means that there is no quota. */
    userquota?: number;
    usermaxuploadfilesize?: number;
    /** The first page that the user chose: 0 the site home, 1 the dashboard. */
    userhomepage?: number;
    /** Opens files of the site without a token. As secret as a token. */
    userprivateaccesskey?: string;
    /** Id of the site home's course. */
    siteid?: number;
    sitecalendartype?: string;
    usercalendartype?: string;
    userissiteadmin?: boolean;
    theme?: string;
}

/** Settings of a site for the app, by name. */
export type CoreSiteConfig = Record<string, string>;

export interface CoreSiteIdentityProvider {
    id?: number;
    name: string;
    iconurl?: string;
    url: string;
}

/** What a site tells anybody, before a login. */
export interface CoreSitePublicConfig {
    wwwroot?: string;
    httpswwwroot?: string;
    sitename?: string;
    guestlogin?: number;
    rememberusername?: number;
    authloginviaemail?: number;
    registerauth?: string;
    forgottenpasswordurl?: string;
    authinstructions?: string;
    authnoneenabled?: number;
    enablewebservices?: number;
    enablemobilewebservice?: number;
    maintenanceenabled?: number;
    maintenancemessage?: string;
    logourl?: string;
    compactlogourl?: string;
    typeoflogin?: number;
    launchurl?: string;
    mobilecssurl?: string;
    tool_mobile_disabledfeatures?: string;
    tool_mobile_minimumversion?: string;
    tool_mobile_iosappid?: string;
    tool_mobile_androidappid?: string;
    tool_mobile_setuplink?: string;
    identityproviders?: CoreSiteIdentityProvider[];
    country?: string;
    agedigitalconsentverification?: boolean;
    supportname?: string;
    supportemail?: string;
    autolang?: number;
    lang?: string;
    langmenu?: number;
    langlist?: string;
    locale?: string;
}

/** What a site's extended service says about itself. */
export interface CoreSiteLocalMobileResult {
    /** How to log in; 0 when the site does not say. */
    code: number;
    /** The extended service, when the site has it. */
    service?: string;
    /** Whether the site's own mobile service works too. */
    coreSupported?: boolean;
    /** Key of a text to show. */
    warning?: string;
}
