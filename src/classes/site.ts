import { InAppBrowserOptions, InAppBrowserWindow } from '@device/in-app-browser';
import { CoreWSFileUploadOptions, CoreWSProgressListener, CoreWSUploadFileResult } from '@providers/ws';

import { CoreSiteConfig, CoreSiteInfo, CoreSiteLocalMobileResult, CoreSitePublicConfig, CoreSiteWSPreSets } from './site/records';
import { SQLiteDB } from './sqlitedb';

export * from './site/records';

/** One account: a user on a site. Only the sites factory makes them, and `CoreSitesProvider` keeps them. */
export class CoreSite {
    static readonly MINIMUM_BRELVO_VERSION = '3.1';
    static readonly CONFIG_TABLE = 'core_site_config';
    static readonly WS_CACHE_TABLE = 'wscache_2';

    // How soon an answer grows old.
    static readonly FREQUENCY_USUALLY = 0;
    static readonly FREQUENCY_OFTEN = 1;
    static readonly FREQUENCY_SOMETIMES = 2;
    static readonly FREQUENCY_RARELY = 3;

    /** How long a request waits for others to travel with, in milliseconds. */
    static readonly REQUEST_QUEUE_DELAY = 50;
    /** How many requests travel together at most. */
    static readonly REQUEST_QUEUE_LIMIT = 10;
    /** Whether a request that stayed alone is batched too. */
    static readonly REQUEST_QUEUE_FORCE_WS: boolean = false;

    infos?: CoreSiteInfo;
    db?: SQLiteDB;

    constructor(
        public id: string | undefined,
        public siteUrl: string,
        public token = '',
        info?: CoreSiteInfo,
        public privateToken?: string,
        public config?: CoreSiteConfig,
        public loggedOut = false,
    ) {
        this.infos = info;
    }

    // Who and what.

    getId(): string {
        return this.id as string;
    }

    setId(_id: string): void {
        throw new Error('Not built yet.');
    }

    getURL(): string {
        return this.siteUrl;
    }

    getToken(): string {
        return this.token;
    }

    setToken(token: string): void {
        this.token = token;
    }

    setPrivateToken(privateToken: string): void {
        this.privateToken = privateToken;
    }

    getInfo(): CoreSiteInfo | undefined {
        return this.infos;
    }

    setInfo(_info?: CoreSiteInfo): void {
        throw new Error('Not built yet.');
    }

    /** Asks the site for its information; store it with `setInfo`. */
    fetchSiteInfo(): Promise<CoreSiteInfo> {
        throw new Error('Not built yet.');
    }

    /** The account's database. A candidate without an id has none. */
    getDb(): SQLiteDB {
        throw new Error('Not built yet.');
    }

    getUserId(): number {
        throw new Error('Not built yet.');
    }

    /** Id of the site home's course. */
    getSiteHomeId(): number {
        throw new Error('Not built yet.');
    }

    getSiteName(): string {
        throw new Error('Not built yet.');
    }

    isLoggedOut(): boolean {
        return this.loggedOut;
    }

    setLoggedOut(loggedOut: boolean): void {
        this.loggedOut = loggedOut;
    }

    /** Remembers the identity provider through which the user logs in. */
    setOAuthId(_oauthId?: number | null): void {
        throw new Error('Not built yet.');
    }

    getOAuthId(): number | undefined {
        throw new Error('Not built yet.');
    }

    isOAuth(): boolean {
        throw new Error('Not built yet.');
    }

    // What the site can do.

    /** Whether the site offers a web-service function, also under the name that the extended service gives it. */
    wsAvailable(_method: string, _checkPrefix = true): boolean {
        throw new Error('Not built yet.');
    }

    canUseAdvancedFeature(_feature: string, _whenUndefined = true): boolean {
        throw new Error('Not built yet.');
    }

    canDownloadFiles(): boolean {
        throw new Error('Not built yet.');
    }

    canUploadFiles(): boolean {
        throw new Error('Not built yet.');
    }

    /** Whether the site switches a feature of the app off. */
    isFeatureDisabled(_name: string): boolean {
        throw new Error('Not built yet.');
    }

    isOfflineDisabled(): boolean {
        throw new Error('Not built yet.');
    }

    /** Whether the site is at least of a release. Of several, one must match within its major release, or the last be passed. */
    isVersionGreaterEqualThan(_versions: string | string[]): boolean {
        throw new Error('Not built yet.');
    }

    // Settings.

    setConfig(_config?: CoreSiteConfig): void {
        throw new Error('Not built yet.');
    }

    getStoredConfig(): CoreSiteConfig | undefined;
    getStoredConfig(name: string): string | undefined;
    getStoredConfig(_name?: string): CoreSiteConfig | string | undefined {
        throw new Error('Not built yet.');
    }

    /** What the site tells anybody, without a login. */
    getPublicConfig(): Promise<CoreSitePublicConfig> {
        throw new Error('Not built yet.');
    }

    getConfig(name?: undefined, ignoreCache?: boolean): Promise<CoreSiteConfig>;
    getConfig(name: string, ignoreCache?: boolean): Promise<string>;
    getConfig(_name?: string, _ignoreCache?: boolean): Promise<CoreSiteConfig | string> {
        throw new Error('Not built yet.');
    }

    invalidateConfig(): Promise<void> {
        throw new Error('Not built yet.');
    }

    /** A setting of the app for this account. Without a default, one that is missing fails. */
    getLocalSiteConfig<T extends number | string>(_name: string, _defaultValue?: T): Promise<T> {
        throw new Error('Not built yet.');
    }

    setLocalSiteConfig(_name: string, _value: number | string): Promise<void> {
        throw new Error('Not built yet.');
    }

    deleteSiteConfig(_name: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    // Web services.

    /** Reads from the site, or from what it said before. */
    read<T = unknown>(_method: string, _data: object = {}, _preSets: CoreSiteWSPreSets = {}): Promise<T> {
        throw new Error('Not built yet.');
    }

    /** Has the site change something. */
    write<T = unknown>(_method: string, _data: object = {}, _preSets: CoreSiteWSPreSets = {}): Promise<T> {
        throw new Error('Not built yet.');
    }

    /** What `read` and `write` do, with no presets filled in. */
    request<T = unknown>(_method: string, _data: object, _preSets: CoreSiteWSPreSets): Promise<T> {
        throw new Error('Not built yet.');
    }

    // What the site said before. An invalidated answer still serves offline.

    invalidateWsCache(): Promise<void> {
        throw new Error('Not built yet.');
    }

    invalidateWsCacheForKey(_key: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    invalidateMultipleWsCacheForKey(_keys: string[]): Promise<void> {
        throw new Error('Not built yet.');
    }

    invalidateWsCacheForKeyStartingWith(_key: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    getComponentCacheSize(_component: string, _componentId?: number): Promise<number> {
        throw new Error('Not built yet.');
    }

    deleteComponentFromCache(_component: string, _componentId?: number): Promise<void> {
        throw new Error('Not built yet.');
    }

    getCacheUsage(): Promise<number> {
        throw new Error('Not built yet.');
    }

    // Addresses.

    /** Whether an absolute address belongs to this site. */
    containsUrl(_url?: string): boolean {
        throw new Error('Not built yet.');
    }

    createSiteUrl(_path: string, _params?: Record<string, unknown>, _anchor?: string): string {
        throw new Error('Not built yet.');
    }

    getDocsUrl(_page?: string): Promise<string> {
        throw new Error('Not built yet.');
    }

    /** The address with which a file of the site can be downloaded. It holds the account's key: never show or log it. */
    fixPluginfileURL(_url: string): string {
        throw new Error('Not built yet.');
    }

    /** The same, after finding out which form of such addresses the site understands. */
    checkAndFixPluginfileURL(_url: string): Promise<string> {
        throw new Error('Not built yet.');
    }

    checkTokenPluginFile(_url: string): Promise<boolean> {
        throw new Error('Not built yet.');
    }

    // Pages of the site, opened as the account's user.

    /** An address that logs the user in on the way to a page; the page's own when that cannot be had. */
    getAutoLoginUrl(_url: string, _showModal = true): Promise<string> {
        throw new Error('Not built yet.');
    }

    openInBrowserWithAutoLogin(_url: string, _alertMessage?: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    openInBrowserWithAutoLoginIfSameSite(_url: string, _alertMessage?: string): Promise<void> {
        throw new Error('Not built yet.');
    }

    openInAppWithAutoLogin(
        _url: string,
        _options?: InAppBrowserOptions,
        _alertMessage?: string,
    ): Promise<InAppBrowserWindow | undefined> {
        throw new Error('Not built yet.');
    }

    openWithAutoLogin(
        _inApp: boolean,
        _url: string,
        _options?: InAppBrowserOptions,
        _alertMessage?: string,
    ): Promise<InAppBrowserWindow | undefined> {
        throw new Error('Not built yet.');
    }

    // The extended service.

    checkLocalMobilePlugin(_retrying?: boolean): Promise<CoreSiteLocalMobileResult> {
        throw new Error('Not built yet.');
    }

    checkIfAppUsesLocalMobile(): boolean {
        throw new Error('Not built yet.');
    }

    /** Fails unless the site has the extended service and the account's token was not made for it. */
    checkIfLocalMobileInstalledAndNotUsed(): Promise<CoreSiteLocalMobileResult> {
        throw new Error('Not built yet.');
    }

    // Files and space.

    uploadFile(
        _filePath: string,
        _options: CoreWSFileUploadOptions,
        _onProgress?: CoreWSProgressListener,
    ): Promise<CoreWSUploadFileResult> {
        throw new Error('Not built yet.');
    }

    deleteFolder(): Promise<void> {
        throw new Error('Not built yet.');
    }

    getSpaceUsage(): Promise<number> {
        throw new Error('Not built yet.');
    }

    /** Files and stored answers together, in bytes. */
    getTotalUsage(): Promise<number> {
        throw new Error('Not built yet.');
    }

    deleteDB(): Promise<void> {
        throw new Error('Not built yet.');
    }
}
