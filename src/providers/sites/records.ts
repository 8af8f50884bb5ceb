import { CoreSiteConfig, CoreSiteInfo, CoreSitePublicConfig } from '../site';

/** One account as the app keeps it between runs. */
export interface CoreStoredSite {
    id: string;
    siteUrl: string;
    /** Empty while the account is logged out. */
    token: string;
    info?: CoreSiteInfo;
    privateToken: string;
    config?: CoreSiteConfig;
    loggedOut: boolean;
    /** The identity provider that was used to log in. */
    oauthId?: number;
    /** The first address of a site that has moved since. Its files are stored under names that were made of it. */
    firstUrl?: string;
}

/** One entry of the list of accounts. */
export interface CoreStoredSiteSummary {
    id: string;
    siteUrl: string;
    /** The user's full name. */
    fullName?: string;
    siteName?: string;
    avatar?: string;
    /** The course that is the site's front page. */
    siteHomeId: number;
    /** Whether its user must log in before it opens. */
    isLoggedOut: boolean;
}

/** The warning of a check that anybody on the way could have answered. */
export const NOT_ENCRYPTED = 'core.login.connectionnotencrypted';

/** What a site check found. */
export interface CoreSiteCheckResult {
    /** The address to use from now on. */
    siteUrl: string;
    /** How the site wants its users to log in (`LoginType`). */
    code: number;
    /** Key of a text to show to the user. */
    warning?: string;
    /** The web service to ask tokens for. */
    service: string;
    config?: CoreSitePublicConfig;
}

export interface CoreSiteUserTokenResult {
    token: string;
    /** The address that gave the token. */
    siteUrl: string;
    privateToken?: string;
}

export interface CoreSiteLoginErrorDetails {
    errorcode?: string;
    /** Whether trying another address or scheme is pointless. */
    critical?: boolean;
    /** Whether the account cannot be used with this app. */
    loggedout?: boolean;
    /** What is known of why the site could not be reached, for the user. */
    reason?: string;
}

/** Why a site check, a token request or the making of an account failed. */
export class CoreSiteLoginError extends Error implements CoreSiteLoginErrorDetails {
    override readonly name = 'CoreSiteLoginError';
    readonly errorcode?: string;
    readonly critical?: boolean;
    readonly loggedout?: boolean;
    readonly reason?: string;

    /** @param error The text for the user. */
    constructor(
        readonly error: string,
        details: CoreSiteLoginErrorDetails = {},
    ) {
        super(error);
        this.errorcode = details.errorcode;
        this.critical = details.critical;
        this.loggedout = details.loggedout;
        this.reason = details.reason;
    }
}

/** A site that the site finder knows. */
export interface CoreSiteDirectoryEntry {
    url: string;
    name?: string;
    alias?: string;
    imageurl?: string;
    countrycode?: string;
    city?: string;
}

/** Whether a read prefers what is stored or what the site says now, and whether that is to be shown or changed. */
export enum CoreSitesReadingStrategy {
    OnlyCache = 0,
    PreferCache = 1,
    OnlyNetwork = 2,
    PreferNetwork = 3,
    /**
     * For a form that sends back what it was filled with: texts as people wrote them, in all languages and with placeholders for the
     * addresses of their files. The site is asked; without it, an older answer of this kind serves.
     */
    Original = 4,
    /** What the site said seconds ago will do, as to the screen from which people come. */
    JustRead = 5,
}

/** Options that the reads of all activities take. */
export interface CoreActivityWSOptions {
    /** The activity's course module; its stored answers are counted and deleted with it. */
    cmId?: number;
    readingStrategy?: CoreSitesReadingStrategy;
    /** The current account when absent. */
    siteId?: string;
}
