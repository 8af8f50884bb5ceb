import { inject } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { CoreConstants } from '@singletons/constants';
import { readSiteAddress } from '@singletons/site-address';
import { DeviceFileError } from '@device/files';
import { InAppBrowserOptions, InAppBrowserWindow } from '@device/in-app-browser';
import { CoreAppProvider } from './app';
import { CoreDbProvider } from './db';
import { CoreEventsProvider } from './events';
import { CoreFile } from './file';
import { CoreTextUtils } from './utils/text';
import { CoreUrlUtils } from './utils/url';
import { CoreUtils } from './utils/utils';
import {
    CoreWSAjaxPreSets,
    CoreWSError,
    CoreWSFileUploadOptions,
    CoreWSProgressListener,
    CoreWSProvider,
    CoreWSUploadFileResult,
} from './ws';

import { CoreError } from '@classes/error';
import { CoreInterceptor } from '@classes/interceptor';
import { getStoredSizes } from './filepool/stored-sizes';
import { CoreSiteAutoLogin } from './site/auto-login';
import { getPlainKey, getWrittenKey, isAmong } from './site/cache-keys';
import { CoreSiteLocalMobile } from './site/local-mobile';
import {
    CoreSiteConfig,
    CoreSiteInfo,
    CoreSiteLocalMobileResult,
    CoreSitePublicConfig,
    CoreSiteReadPreSets,
    CoreSiteRequestPreSets,
    CoreSiteWSPreSets,
} from './site/records';
import * as releases from './site/releases';
import { CoreSiteRequests } from './site/requests';
import { CoreSiteAnswerOwner, CoreSiteResponseCache, CoreStoredAnswerChange } from './site/response-cache';
import { CoreSiteSilence } from './site/silence';
import { mayLead } from './sites/identity';
import { CONFIG_TABLE, WS_CACHE_TABLE } from './site/table-names';
import { SQLiteDB, SQLiteDBStatement } from '@classes/sqlitedb';

export * from './site/records';
export type { CoreStoredAnswerChange } from './site/response-cache';

const CONFIG_CACHE_KEY = 'tool_mobile_get_config';

/** How long an answer stays fresh, in milliseconds, by its frequency. */
const UPDATE_FREQUENCIES = [
    CoreConfigConstants.cache_update_frequency_usually || 420000,
    CoreConfigConstants.cache_update_frequency_often || 1200000,
    CoreConfigConstants.cache_update_frequency_sometimes || 3600000,
    CoreConfigConstants.cache_update_frequency_rarely || 43200000,
];

/** One account: a user on a site. Only the sites factory makes them, and `CoreSitesProvider` keeps them. */
export class CoreSite {
    static readonly MINIMUM_BRELVO_VERSION = '3.1';
    static readonly CONFIG_TABLE = CONFIG_TABLE;
    static readonly WS_CACHE_TABLE = WS_CACHE_TABLE;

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

    /** Begins the names of the accounts' databases. */
    static readonly DB_PREFIX = 'Site-';

    infos?: CoreSiteInfo;
    db?: SQLiteDB;
    /** What the site said before. Absent while the account has no id. */
    responseCache?: CoreSiteResponseCache;
    /** Where the site was first, if it has moved. */
    firstUrl?: string;

    private readonly app = inject(CoreAppProvider);
    private readonly databases = inject(CoreDbProvider);
    private readonly events = inject(CoreEventsProvider);
    private readonly silence = inject(CoreSiteSilence);
    private readonly ws = inject(CoreWSProvider);
    private readonly autoLogin = new CoreSiteAutoLogin(this);
    private readonly localMobile = new CoreSiteLocalMobile(this);
    private readonly requests = new CoreSiteRequests(this, {
        delay: CoreSite.REQUEST_QUEUE_DELAY,
        limit: CoreSite.REQUEST_QUEUE_LIMIT,
        alwaysBatch: CoreSite.REQUEST_QUEUE_FORCE_WS,
    });
    /** What was last to be stored under each name. */
    private readonly latestConfig = new Map<string, number | string>();
    private oauthId?: number;
    private disabledFeatures = new Set<string>();
    /** Whether the site hands out files for the user's access key; not known before it has handed out or refused one. */
    private tokenPluginFileWorks?: boolean;
    private tokenPluginFileCheck?: Promise<void>;
    private lettingIn?: Promise<boolean>;

    constructor(
        public id: string | undefined,
        public siteUrl: string,
        public token = '',
        info?: CoreSiteInfo,
        public privateToken?: string,
        public config?: CoreSiteConfig,
        public loggedOut = false,
    ) {
        this.setInfo(info);
        this.setConfig(config);
        if (id) {
            this.setId(id);
        }
    }

    // Who and what.

    getId(): string {
        return this.id as string;
    }

    setId(id: string): void {
        this.id = id;
        this.db = this.databases.getDB(CoreSite.DB_PREFIX + id);
        this.responseCache = new CoreSiteResponseCache(this.db);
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

    setInfo(info?: CoreSiteInfo): void {
        this.infos = info && {
            ...info,
            functionsByName: info.functions && Object.fromEntries(info.functions.map((entry) => [entry.name, entry])),
        };
    }

    /** Asks the site for its information; store it with `setInfo`. */
    fetchSiteInfo(): Promise<CoreSiteInfo> {
        // The site may have learnt to store more since the last login.
        this.requests.cleanUnicode = false;

        return this.read(
            'core_webservice_get_site_info',
            {},
            {
                getFromCache: false,
                saveToCache: false,
                skipQueue: true,
                shape: { userid: 0, username: '', 'functions?': [{ name: '' }] },
            },
        );
    }

    /** Whether the site still lets the user in. Asks it once for all who want to know at the same time. */
    letsIn(): Promise<boolean> {
        this.lettingIn ??= CoreUtils.instance.promiseWorks(this.fetchSiteInfo()).finally(() => (this.lettingIn = undefined));

        return this.lettingIn;
    }

    /** The account's database. A candidate without an id has none. */
    getDb(): SQLiteDB {
        if (!this.db) {
            throw new CoreError('Site DB not initialized');
        }

        return this.db;
    }

    getUserId(): number {
        return this.infos?.userid as number;
    }

    /** Id of the site home's course. */
    getSiteHomeId(): number {
        return this.infos?.siteid || 1;
    }

    getSiteName(): string {
        return CoreConfigConstants.sitename || this.infos?.sitename || '';
    }

    isLoggedOut(): boolean {
        return this.loggedOut;
    }

    setLoggedOut(loggedOut: boolean): void {
        this.loggedOut = loggedOut;
    }

    /** Remembers the identity provider through which the user logs in. */
    setOAuthId(oauthId?: number | null): void {
        this.oauthId = oauthId ?? undefined;
    }

    getOAuthId(): number | undefined {
        return this.oauthId;
    }

    isOAuth(): boolean {
        return this.oauthId !== undefined;
    }

    // What the site can do.

    /** Whether the site offers a web-service function, also under the name that the extended service gives it. */
    wsAvailable(method: string, checkPrefix = true): boolean {
        const functions = this.infos?.functionsByName;
        const names = checkPrefix ? [method, CoreConstants.WS_PREFIX + method] : [method];

        return names.some((name) => !!functions && Object.hasOwn(functions, name));
    }

    canUseAdvancedFeature(feature: string, whenUndefined = true): boolean {
        const features = this.infos?.advancedfeatures;
        if (!features) {
            return whenUndefined;
        }

        return !features.some(({ name, value }) => name === feature && parseInt(String(value), 10) === 0);
    }

    canDownloadFiles(): boolean {
        return !!this.infos?.downloadfiles;
    }

    canUploadFiles(): boolean {
        return !!this.infos?.uploadfiles;
    }

    /** Whether the site switches a feature of the app off. */
    isFeatureDisabled(name: string): boolean {
        return this.disabledFeatures.has(name);
    }

    isOfflineDisabled(): boolean {
        return this.isFeatureDisabled('NoDelegate_CoreOffline');
    }

    /** Whether the site is at least of a release. Of several, one must match within its major release, or the last be passed. */
    isVersionGreaterEqualThan(versions: string | string[]): boolean {
        return releases.isVersionGreaterEqualThan(parseInt(String(this.infos?.version), 10), versions);
    }

    // Settings.

    setConfig(config?: CoreSiteConfig): void {
        const features = CoreTextUtils.instance.treatDisabledFeatures(config?.['tool_mobile_disabledfeatures']);
        this.config = config;
        this.disabledFeatures = new Set(features.split(',').map((name) => name.trim()));
    }

    getStoredConfig(): CoreSiteConfig | undefined;
    getStoredConfig(name: string): string | undefined;
    getStoredConfig(name?: string): CoreSiteConfig | string | undefined {
        return name === undefined ? this.config : this.config?.[name];
    }

    /** Whether the site says that a setting is off. It sends most settings as texts, so "0" is off too; a missing one is not. */
    isSettingOff(name: string): boolean {
        const value: unknown = this.config?.[name];

        return value === '' || CoreUtils.instance.isFalseOrZero(value);
    }

    /** Whether the session ends when the account is left. */
    endsOnLeaving(): boolean {
        return this.getStoredConfig('tool_mobile_forcelogout') === '1';
    }

    /** What the site tells anybody, without a login. */
    async getPublicConfig(): Promise<CoreSitePublicConfig> {
        const read = (preSets: Partial<CoreWSAjaxPreSets> = {}): Promise<CoreSitePublicConfig> =>
            this.ws.callAjax('tool_mobile_get_public_config', {}, { siteUrl: this.siteUrl, ...preSets });
        const config = await read().catch((error: CoreWSError) => {
            // Since 3.8 some sites refuse this at the endpoint of those who are logged in.
            const isNew = !!this.infos && this.isVersionGreaterEqualThan('3.8');
            if (error.errorcode !== 'codingerror' || (this.infos && !isNew)) {
                throw error;
            }

            return read({ noLogin: true, useGet: true }).catch((secondError) => {
                throw isNew ? secondError : error;
            });
        });
        const address = CoreTextUtils.instance.removeEndingSlash(config.httpswwwroot ?? '');
        if (address && (!this.token || mayLead(this.siteUrl, address))) {
            this.siteUrl = address;
        }

        return config;
    }

    getConfig(name?: undefined, ignoreCache?: boolean): Promise<CoreSiteConfig>;
    getConfig(name: string, ignoreCache?: boolean): Promise<string>;
    async getConfig(name?: string, ignoreCache = false): Promise<CoreSiteConfig | string> {
        const preSets = {
            cacheKey: CONFIG_CACHE_KEY,
            shape: { settings: [{ name: '' }] } as const,
            ...(ignoreCache && { getFromCache: false, emergencyCache: false }),
        };
        const { settings } = await this.read<{ settings: { name: string; value: string }[] }>(
            'tool_mobile_get_config',
            {},
            preSets,
        );
        if (name === undefined) {
            return Object.fromEntries(settings.map((setting) => [setting.name, setting.value]));
        }
        const setting = settings.find((entry) => entry.name === name);

        return setting ? setting.value : Promise.reject();
    }

    invalidateConfig(): Promise<void> {
        return this.invalidateWsCacheForKey(CONFIG_CACHE_KEY);
    }

    /** A setting of the app for this account. Without a default, one that is missing fails. */
    async getLocalSiteConfig<T extends number | string>(name: string, defaultValue?: T): Promise<T> {
        try {
            return (await this.getDb().getRecord<{ value: T }>(CoreSite.CONFIG_TABLE, { name })).value;
        } catch (error) {
            if (defaultValue === undefined) {
                throw error;
            }

            return defaultValue;
        }
    }

    /** Writes only what is new: screens say at each start what stands there already, and what is read after a write waits for it. */
    async setLocalSiteConfig(name: string, value: number | string): Promise<void> {
        this.latestConfig.set(name, value);
        const known = await this.getLocalSiteConfig(name).catch(() => undefined);
        // Who has changed it again meanwhile compares with the same value, and has the last word.
        if (known !== value && this.latestConfig.get(name) === value) {
            await this.getDb().insertRecord(CoreSite.CONFIG_TABLE, { name, value });
        }
    }

    async deleteSiteConfig(name: string): Promise<void> {
        await this.getDb().deleteRecords(CoreSite.CONFIG_TABLE, { name });
    }

    // Web services.

    /** Reads from the site, or from what it said before. */
    read<T = unknown>(method: string, data: object = {}, preSets: CoreSiteReadPreSets<NoInfer<T>> = {}): Promise<T> {
        const { cacheKey, filter } = preSets;

        return this.request<T>(method, data, {
            ...preSets,
            // What changes the answers that are shown must not find its way into texts that go back to the site.
            cacheKey: cacheKey && filter === false ? getWrittenKey(cacheKey) : cacheKey,
            getFromCache: preSets.getFromCache ?? true,
            saveToCache: preSets.saveToCache ?? true,
            reusePending: preSets.reusePending ?? true,
        });
    }

    /** Has the site change something. */
    write<T = unknown>(method: string, data: object = {}, preSets: CoreSiteWSPreSets = {}): Promise<T> {
        return this.request<T>(method, data, {
            ...preSets,
            getFromCache: preSets.getFromCache ?? false,
            saveToCache: preSets.saveToCache ?? false,
            emergencyCache: preSets.emergencyCache ?? false,
            isChange: true,
        });
    }

    /**
     * Does some work, and calls the listener each time before a request of this account leaves meanwhile that changes something. From then
     * on the site may have it, though no answer comes.
     */
    watchChanges<T>(listener: () => Promise<void>, work: () => Promise<T>): Promise<T> {
        return this.requests.watchChanges(listener, work);
    }

    /**
     * Whether the site keeps people waiting for too long for something that it was asked. Completes with false when the answer is
     * there.
     */
    async outlasts(answer: Promise<unknown>, patience?: number): Promise<boolean> {
        return this.silence.outlasts(this.siteUrl, answer, patience);
    }

    /** Whether somebody waited for it in vain a short while ago. */
    isSilent(): boolean {
        return this.silence.isSilent(this.siteUrl);
    }

    /** What `read` and `write` do, with no presets filled in. */
    request<T = unknown>(method: string, data: object, preSets: CoreSiteRequestPreSets): Promise<T> {
        return this.requests.request<T>(method, data ?? {}, preSets);
    }

    /** For how many milliseconds an answer stays fresh. Where data may cost money, it is longer. */
    getExpirationDelay(updateFrequency?: number): number {
        const lifetime = UPDATE_FREQUENCIES[updateFrequency ?? CoreSite.FREQUENCY_USUALLY] ?? UPDATE_FREQUENCIES[0];

        return this.app.isNetworkAccessLimited() ? lifetime * 1.5 : lifetime;
    }

    // What the site said before. An invalidated answer still serves offline. A key means what is shown of an answer, and the same as
    // people wrote it.

    /**
     * Looks for something in the stored answers whose keys begin alike, the newest first: for the `standIn` of another question.
     *
     * @param text What an answer that has it holds, such as an id.
     * @param pick Gives what is wanted of an answer, if it has it.
     */
    async findStored<Answer, Found>(
        keyStart: string,
        text: string,
        pick: (answer: Answer, cacheKey: string) => Found | undefined,
    ): Promise<Found | undefined> {
        return this.getCache().find(keyStart, text, pick as (answer: unknown, cacheKey: string) => Found | undefined);
    }

    async invalidateWsCache(): Promise<void> {
        this.requests.forget(() => true);
        try {
            await this.getCache().invalidate();
        } finally {
            this.events.trigger(CoreEventsProvider.WS_CACHE_INVALIDATED, {}, this.id);
        }
    }

    async invalidateWsCacheForKey(key: string): Promise<void> {
        if (key) {
            this.requests.forget((cacheKey) => cacheKey === key);
            await this.getCache().invalidate('key IN (?, ?)', [key, getWrittenKey(key)]);
        }
    }

    async invalidateMultipleWsCacheForKey(keys: string[]): Promise<void> {
        await Promise.all((keys ?? []).map((key) => this.invalidateWsCacheForKey(key)));
    }

    async invalidateWsCacheForKeyStartingWith(key: string): Promise<void> {
        if (key) {
            this.requests.forget((cacheKey) => cacheKey.startsWith(key));
            await this.getCache().invalidate('(key LIKE ? OR key LIKE ?)', [`${key}%`, `${getWrittenKey(key)}%`]);
        }
    }

    /**
     * Makes answers old that were stored longer ago than this. Gives whether there are any.
     *
     * @param age In milliseconds.
     */
    async invalidateOlder(cacheIds: readonly string[], age: number): Promise<boolean> {
        const ids = cacheIds.map(() => '?').join();

        return this.getCache().invalidate(`id IN (${ids}) AND expirationTime < ?`, [...cacheIds, Date.now() - age]);
    }

    /**
     * Enters what the site has just taken into the stored answers of a key, so that they tell it without a connection too. They are
     * old from then on. Work that passed an outbox does this by itself: see `updateStored` there.
     */
    async changeStored<T>(cacheKey: string, change: (answer: T) => void): Promise<void> {
        const changes = [{ cacheKey, change: change as CoreStoredAnswerChange['change'] }];
        await this.enterChanges(changes, async (statements) => {
            await this.getDb().executeBatch(statements);
        });
    }

    /**
     * @param write Writes the changes, in one transaction with what belongs to them.
     * @param outdated Keys of answers that only become old: see `CoreConcernedAnswersProvider`.
     */
    enterChanges<T>(
        changes: readonly CoreStoredAnswerChange[],
        write: (statements: readonly SQLiteDBStatement[]) => Promise<T>,
        outdated: readonly string[] = [],
    ): Promise<T> {
        if (outdated.length) {
            this.requests.forget((cacheKey) => isAmong(cacheKey, outdated));
        }
        const keys = new Set(changes.map(({ cacheKey }) => getPlainKey(cacheKey)));
        if (keys.size) {
            this.requests.forget((cacheKey) => keys.has(cacheKey), 'overtaken');
        }

        return this.getCache().change(changes, write, outdated);
    }

    async getComponentCacheSize(component: string, componentId?: number): Promise<number> {
        return this.getCache().getSize(component, componentId);
    }

    async deleteComponentFromCache(component: string, componentId?: number): Promise<void> {
        if (!component) {
            return;
        }
        if (!this.responseCache) {
            throw new CoreError('Site DB not initialized');
        }
        await this.responseCache.deleteComponents([{ component, componentId }]);
    }

    /** The same for many at once: nobody else can read or write anything before each deletion is over. */
    async deleteComponentsFromCache(owners: readonly CoreSiteAnswerOwner[]): Promise<void> {
        await this.getCache().deleteComponents(owners);
    }

    async getCacheUsage(): Promise<number> {
        return this.getCache().getSize();
    }

    // Addresses.

    /** Whether an absolute address belongs to this site. */
    containsUrl(url?: string): boolean {
        // A path may be one of any site.
        return !!url && !!URL.parse(url) && ['file', 'page'].includes(readSiteAddress(url, this.siteUrl)?.kind ?? '');
    }

    /** The address that a file of the site would have if the site had never moved. */
    getFirstUrl(url: string): string {
        return this.firstUrl && url.startsWith(`${this.siteUrl}/`) ? this.firstUrl + url.slice(this.siteUrl.length) : url;
    }

    createSiteUrl(path: string, params?: Record<string, unknown>, anchor?: string): string {
        const query = params ? CoreInterceptor.serialize(params) : '';

        return this.siteUrl + path + (query && `?${query}`) + (anchor ? `#${anchor}` : '');
    }

    getDocsUrl(page?: string): Promise<string> {
        return CoreUrlUtils.instance.getDocsUrl(this.infos?.release, page);
    }

    /** The address with which a file of the site can be downloaded. It holds the account's key: never show or log it. */
    fixPluginfileURL(url: string): string {
        return this.fixUrlOfFile(url, this.tokenPluginFileWorks !== false);
    }

    /** The same for who is about to fetch it: the first time, the site is asked whether it takes the user's access key. */
    async checkAndFixPluginfileURL(url: string): Promise<string> {
        await this.checkTokenPluginFile(url);

        return this.fixPluginfileURL(url);
    }

    /** Whether a file is had with the user's access key in its address, and not with the token, which opens the whole account. */
    async checkTokenPluginFile(url: string): Promise<boolean> {
        if (!CoreUrlUtils.instance.canUseTokenPluginFile(url, this.siteUrl, this.infos?.userprivateaccesskey)) {
            return false;
        }
        if (this.tokenPluginFileWorks === undefined && this.app.isOnline()) {
            // Nobody waits for a silent site, which would not hand out the file either.
            await this.outlasts((this.tokenPluginFileCheck ??= this.tryTokenPluginFile(url)));
        }

        return this.tokenPluginFileWorks !== false;
    }

    // Pages of the site, opened as the account's user.

    /**
     * An address that logs the user in on the way to a page; the page's own when that cannot be had. Sites give out few, and browsers
     * forget in frames who was logged in: they are for windows. A file is saved at it, and never shown.
     */
    getAutoLoginUrl(url: string, showModal = true): Promise<string> {
        return this.autoLogin.getUrl(url, showModal);
    }

    /** An address for a frame. Fails, with a text for the user, when the page would open as somebody else who uses the app. */
    getFrameUrl(url: string): Promise<string> {
        return this.autoLogin.getFrameUrl(url);
    }

    async openInBrowserWithAutoLogin(url: string, alertMessage?: string): Promise<void> {
        await this.openWithAutoLogin(false, url, undefined, alertMessage);
    }

    async openInBrowserWithAutoLoginIfSameSite(url: string, alertMessage?: string): Promise<void> {
        if (this.containsUrl(url)) {
            await this.openInBrowserWithAutoLogin(url, alertMessage);
        } else {
            CoreUtils.instance.openInBrowser(url);
        }
    }

    openInAppWithAutoLogin(
        url: string,
        options?: InAppBrowserOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserWindow | undefined> {
        return this.openWithAutoLogin(true, url, options, alertMessage);
    }

    openWithAutoLogin(
        inApp: boolean,
        url: string,
        options?: InAppBrowserOptions,
        alertMessage?: string,
    ): Promise<InAppBrowserWindow | undefined> {
        return this.autoLogin.open(inApp, url, options, alertMessage);
    }

    // The extended service.

    checkLocalMobilePlugin(retrying?: boolean): Promise<CoreSiteLocalMobileResult> {
        return this.localMobile.check(retrying);
    }

    checkIfAppUsesLocalMobile(): boolean {
        return !!this.infos?.functions?.some(({ name }) => name.includes(CoreConstants.WS_PREFIX));
    }

    /** Fails unless the site has the extended service and the account's token was not made for it. */
    async checkIfLocalMobileInstalledAndNotUsed(): Promise<CoreSiteLocalMobileResult> {
        const result = this.checkIfAppUsesLocalMobile() ? undefined : await this.checkLocalMobilePlugin();

        return result?.service ? result : Promise.reject();
    }

    // Files and space.

    async uploadFile(
        filePath: string,
        options: CoreWSFileUploadOptions,
        onProgress?: CoreWSProgressListener,
    ): Promise<CoreWSUploadFileResult> {
        const underWay = setInterval(() => this.silence.noteFilePiece(this.siteUrl), 1000);
        try {
            return await this.ws.uploadFile(filePath, options, { siteUrl: this.siteUrl, wsToken: this.token }, onProgress);
        } finally {
            clearInterval(underWay);
        }
    }

    async deleteFolder(): Promise<void> {
        if (this.id && CoreFile.instance.isAvailable()) {
            await CoreFile.instance.removeDir(CoreFile.instance.getSiteFolder(this.id)).catch((error) => {
                if (!(error instanceof DeviceFileError && error.code === DeviceFileError.NOT_FOUND)) {
                    throw error;
                }
            });
        }
    }

    async getSpaceUsage(): Promise<number> {
        if (!this.id || !CoreFile.instance.isAvailable()) {
            return 0;
        }

        const known = await getStoredSizes(this.getDb());

        return CoreFile.instance.getDirectorySize(CoreFile.instance.getSiteFolder(this.id), known).catch(() => 0);
    }

    /** Files and stored answers together, in bytes. */
    async getTotalUsage(): Promise<number> {
        const [files, answers] = await Promise.all([this.getSpaceUsage(), this.getCacheUsage()]);

        return files + answers;
    }

    async deleteDB(): Promise<void> {
        const db = this.getDb();
        await this.databases.deleteDB(db.name);
    }

    private fixUrlOfFile(url: string, withAccessKey: boolean): string {
        const accessKey = withAccessKey ? this.infos?.userprivateaccesskey : undefined;

        return CoreUrlUtils.instance.fixPluginfileURL(url, this.token, this.siteUrl, accessKey);
    }

    /** Only a file that is refused with the key, and comes with the token, speaks against the key. One that is missing says nothing. */
    private async tryTokenPluginFile(url: string): Promise<void> {
        const getStatus = (withAccessKey: boolean): Promise<number> =>
            this.ws.performHead(this.fixUrlOfFile(url, withAccessKey)).then(
                // Some sites say so in place of a file that they refuse.
                ({ headers, status }) => (headers.get('Content-Type')?.includes('json') ? 403 : status),
                (error?: { status?: number }) => error?.status ?? 0,
            );
        const isGiven = (status: number): boolean => status >= 200 && status < 300;
        const status = await getStatus(true);
        if (isGiven(status)) {
            this.tokenPluginFileWorks = true;
        } else if (status >= 400 && status < 500 && status !== 429 && isGiven(await getStatus(false))) {
            this.tokenPluginFileWorks = false;
        }
        this.tokenPluginFileCheck = undefined;
    }

    private getCache(): CoreSiteResponseCache {
        if (!this.responseCache) {
            throw undefined;
        }

        return this.responseCache;
    }
}
