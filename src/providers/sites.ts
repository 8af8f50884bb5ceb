import { inject, Service } from '@angular/core';
import { CoreSiteClock } from '@providers/site-clock';

import { CoreCanceledError } from '@classes/canceled-error';
import { CoreError } from '@classes/error';
import { CoreSiteSchema } from '@classes/schemas';
import { CoreSite, CoreSitePublicConfig, CoreSiteWSPreSets } from './site';
import { SQLiteDB } from '@classes/sqlitedb';
import { makeSingleton } from '@singletons/core.singletons';
import { whenSettled } from '@singletons/idle';
import { mayBeOfSiteBelow } from '@singletons/site-address';

import { CoreDemoSite } from '../config/types';
import { CoreEventsProvider } from './events';
import { CoreLoggerProvider } from './logger';
import { CoreSitesFactoryProvider } from './sites-factory';
import { CoreSiteAccounts } from './sites/accounts';
import { CoreSiteCheck } from './sites/check';
import { CoreSiteFinder } from './sites/finder';
import { createSiteID } from './sites/identity';
import { CoreSiteInformation } from './sites/information';
import { getReadingStrategyPreSets } from './sites/reading-strategies';
import {
    CoreSiteCheckResult,
    CoreSiteDirectoryEntry,
    CoreSiteLoginError,
    CoreSitesReadingStrategy,
    CoreSiteUserTokenResult,
    CoreStoredSite,
    CoreStoredSiteSummary,
} from './sites/records';
import { CoreSiteRegistry } from './sites/registry';
import { CoreSiteSchemas } from './sites/schemas';
import { compareSummaries, summarise } from './sites/summaries';
import { siteSchema } from './sites/tables';
import { CoreSiteUpdateNotice } from './sites/update-notice';
import { CoreSiteVersionOutcome, getReleaseNumber } from './sites/versions';
import { CoreDomUtils } from './utils/dom';
import { CoreTextUtilsProvider } from './utils/text';
import { CoreUrlUtilsProvider } from './utils/url';
import { CoreUtilsProvider } from './utils/utils';

export * from './sites/records';

/**
 * How long the first screen of an account that was never open waits for what its site says, in milliseconds. Answers that come later
 * are still acted on.
 */
const LOAD_PATIENCE = 300;

const DAY = 24 * 60 * 60 * 1000;
/** Setting of each account: when its site was last asked for the extended service, in milliseconds. */
const SERVICE_ASKED_SETTING = 'extended_service_asked';
/** How long what a site has said of itself is news, in milliseconds. */
const JUST_NOW = 60_000;

/** Owns the stored accounts (one user on one site each), and knows which of them is current. */
@Service()
export class CoreSitesProvider {
    static readonly VALID_VERSION = CoreSiteVersionOutcome.valid;
    static readonly INVALID_VERSION = CoreSiteVersionOutcome.invalid;
    static readonly BRELVO_APP = CoreSiteVersionOutcome.brelvoApp;
    static readonly VANTOR_APP = CoreSiteVersionOutcome.vantorApp;

    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitesProvider');
    private readonly events = inject(CoreEventsProvider);
    private readonly utils = inject(CoreUtilsProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);
    private readonly textUtils = inject(CoreTextUtilsProvider);
    private readonly factory = inject(CoreSitesFactoryProvider);
    private readonly accounts = inject(CoreSiteAccounts);
    private readonly registry = inject(CoreSiteRegistry);
    private readonly schemas = inject(CoreSiteSchemas);
    private readonly information = inject(CoreSiteInformation);
    private readonly siteCheck = inject(CoreSiteCheck);
    private readonly finder = inject(CoreSiteFinder);
    private readonly updateNotice = inject(CoreSiteUpdateNotice);

    private currentSite?: CoreSite;
    /** The account of which everyone was told last that it is current. */
    private announcedId?: string;
    private sessionRestored = false;
    /** Whether somebody has opened another account in another tab since this one showed its own. */
    hasRestoredOther = false;
    /** When the site of each account was last asked what it is, in milliseconds. */
    private readonly infoAsked = new Map<string, number>();

    constructor() {
        void this.schemas.register(siteSchema);
    }

    // The current account

    getCurrentSite(): CoreSite | undefined {
        return this.currentSite;
    }

    /** Empty while no account is current. */
    getCurrentSiteId(): string {
        return this.currentSite?.getId() ?? '';
    }

    /** 0 while no account is current. */
    getCurrentSiteUserId(): number {
        return this.currentSite?.getUserId() ?? 0;
    }

    /** The course that is the front page of the current site; 1, as on nearly all sites, while no account is current. */
    getCurrentSiteHomeId(): number {
        return this.currentSite?.getSiteHomeId() ?? 1;
    }

    isLoggedIn(): boolean {
        return !!this.currentSite;
    }

    isCurrentSite(siteId?: string): boolean {
        return !!siteId && siteId === this.getCurrentSiteId();
    }

    /** Fails with a `CoreCanceledError` once somebody else uses the app, whom nobody should ask what was to be asked in this account. */
    stopIfLeft(siteId: string): void {
        if (!this.isCurrentSite(siteId)) {
            throw new CoreCanceledError();
        }
    }

    wsAvailableInCurrentSite(method: string): boolean {
        return !!this.currentSite?.wsAvailable(method);
    }

    // One account; the current one when no id is given

    /** Fails when there is no such account. */
    async getSite(siteId = this.getCurrentSiteId()): Promise<CoreSite> {
        if (!siteId) {
            // Without a text: callers say what they could not do.
            throw new CoreError();
        }

        return this.registry.get(siteId);
    }

    async getSiteDb(siteId?: string): Promise<SQLiteDB> {
        return (await this.getSite(siteId)).getDb();
    }

    async getSiteHomeId(siteId?: string): Promise<number> {
        return (await this.getSite(siteId)).getSiteHomeId();
    }

    async isFeatureDisabled(name: string, siteId?: string): Promise<boolean> {
        return (await this.getSite(siteId)).isFeatureDisabled(name);
    }

    // Stored accounts

    async getSites(ids?: string[]): Promise<CoreStoredSiteSummary[]> {
        const accounts = await this.accounts.getAll();

        return accounts.filter(({ id }) => !ids || ids.includes(id)).map(summarise);
    }

    /** Sorted by address, then by the user's name. */
    async getSortedSites(ids?: string[]): Promise<CoreStoredSiteSummary[]> {
        return (await this.getSites(ids)).sort(compareSummaries);
    }

    getSitesIds(): Promise<string[]> {
        return this.accounts.getIds();
    }

    getLoggedInSitesIds(): Promise<string[]> {
        return this.accounts.getIds({ loggedOut: 0 });
    }

    hasSites(): Promise<boolean> {
        return this.accounts.hasAny();
    }

    /** Whether one account may be taken for another. Waits for no other tab. */
    hasSeveralSites(): Promise<boolean> {
        return this.accounts.hasSeveral();
    }

    /**
     * Whether there may be accounts, as far as can be told before the database is open. The first screen goes by it, and is put
     * right by `checkForSites`.
     */
    mayHaveSites(): boolean {
        return this.accounts.mayHaveAny();
    }

    /** Finds out whether there are accounts, and lets the next start know it at once. */
    async checkForSites(): Promise<boolean> {
        const hasSites = await this.accounts.hasAny();
        this.accounts.markAny(hasSites);

        return hasSites;
    }

    /** The first account of exactly this address. */
    async getSiteByUrl(siteUrl: string): Promise<CoreSite> {
        return this.registry.get(await this.accounts.getIdByUrl(siteUrl));
    }

    /**
     * The accounts whose site a URL belongs to; an address without a scheme belongs to the current one. Of sites that lie below each
     * other it is the lowest. Never fails.
     *
     * @param prioritize Whether to give the current account alone when it is one of them.
     */
    async getSiteIdsFromUrl(url: string, prioritize = false, username?: string): Promise<string[]> {
        const current = this.currentSite;
        const isPreferred = prioritize && !!current?.containsUrl(url) && (!username || current.getInfo()?.username === username);
        if (isPreferred && !mayBeOfSiteBelow(url, current!.getURL())) {
            return [current!.getId()];
        }
        if (!/^https?:\/\//i.test(url)) {
            return current && !this.urlUtils.isAbsoluteURL(url) ? [current.getId()] : [];
        }

        try {
            const ids = await this.registry.getIdsForUrl(url, username);

            return isPreferred && ids.includes(current!.getId()) ? [current!.getId()] : ids;
        } catch {
            return [];
        }
    }

    /** The accounts that a URL belongs to, and the first one's site when the URL is its root. */
    async isStoredRootURL(url: string, username?: string): Promise<{ siteIds: string[]; site?: CoreSite }> {
        const siteIds = await this.getSiteIdsFromUrl(url, true, username);
        if (!siteIds.length) {
            return { siteIds };
        }

        const site = await this.getSite(siteIds[0]);
        const address = (text: string) => this.textUtils.removeEndingSlash(this.urlUtils.removeProtocolAndWWW(text));

        return address(site.getURL()) === address(url) ? { siteIds, site } : { siteIds };
    }

    /** The account that was current last, known before the session is restored. Fails when there is none. */
    getStoredCurrentSiteId(): Promise<string> {
        return this.accounts.getCurrentId();
    }

    /** The id of a user's account on a site. */
    createSiteID(siteUrl: string, username: string): string {
        return createSiteID(siteUrl, username);
    }

    /** Deletes an account with everything that is stored for it. */
    async deleteSite(siteId: string): Promise<void> {
        this.logger.debug(`Delete site ${siteId}`);
        const site = await this.getSite(siteId);
        const isCurrent = site === this.currentSite;
        if (isCurrent) {
            this.currentSite = undefined;
        }

        try {
            await this.registry.remove(siteId);
        } catch (error) {
            if (isCurrent) {
                this.currentSite ??= site;
            }
            throw error;
        }

        // Only now, since a listener of the second may reload the app.
        this.events.trigger(CoreEventsProvider.SITE_DELETED, site, siteId);
        if (isCurrent) {
            this.announceLogout(siteId);
        }
    }

    // Logging in and out

    /** Makes an account current. Gives false when the user must log in again, or the site refuses this app. */
    async loadSite(siteId: string, pageName?: string, params?: Record<string, unknown>): Promise<boolean> {
        this.logger.debug(`Load site ${siteId}`);
        const site = await this.getSite(siteId);
        this.currentSite = site;
        this.inBackground(CoreSiteClock.instance.recall(siteId));

        if (site.isLoggedOut()) {
            return this.askToLogIn(siteId, pageName, params);
        }

        // An account that was open before shows at once what is stored, and only then asks its site.
        const isKnown = !!site.getStoredConfig();
        const turn = isKnown ? whenSettled() : Promise.resolve();
        const publicConfig = turn.then(() => site.getPublicConfig()).catch(() => undefined);
        const address = site.getURL();
        this.inBackground(publicConfig.then(() => site.getURL() !== address && this.followSite(siteId, site.getURL())));
        const needsOtherToken = turn.then(() => this.needsOtherToken(site));
        const patience = isKnown
            ? Promise.resolve(undefined)
            : new Promise<undefined>((resolve) => setTimeout(resolve, LOAD_PATIENCE));
        const [isOtherTokenNeeded, config] = await Promise.all([
            Promise.race([needsOtherToken, patience]),
            Promise.race([publicConfig, patience]),
        ]);
        if (this.currentSite !== site) {
            return false;
        }
        if (isOtherTokenNeeded) {
            return this.askToLogIn(siteId, pageName, params);
        }

        try {
            await this.checkApplication(config, siteId);
        } catch {
            return false;
        }
        if (!config) {
            this.inBackground(publicConfig.then((lateConfig) => this.checkApplication(lateConfig, siteId)));
        }
        if (isOtherTokenNeeded === undefined) {
            void needsOtherToken.then((isNeeded) => isNeeded && this.askToLogIn(siteId, pageName, params));
        }

        // The first screen asks what is enabled, which is known once the login was announced.
        await this.login(siteId);
        this.inBackground(turn.then(() => this.keepSiteInfo(siteId)));

        return true;
    }

    /**
     * Whether the site has the extended service, and the account's token was not made for it. Most sites lack that, and hardly any gets it
     * between two starts, so they are asked once a day.
     */
    private async needsOtherToken(site: CoreSite): Promise<boolean> {
        const askedAt = await site.getLocalSiteConfig(SERVICE_ASKED_SETTING, 0);
        if (Math.abs(Date.now() - askedAt) < DAY) {
            return false;
        }
        const isNeeded = await this.utils.promiseWorks(site.checkIfLocalMobileInstalledAndNotUsed());
        if (!isNeeded) {
            await this.utils.ignoreErrors(site.setLocalSiteConfig(SERVICE_ASKED_SETTING, Date.now()));
        }

        return isNeeded;
    }

    /** Records the account that is current now, and tells everyone. If it cannot be recorded, only the next start is without it. */
    async login(siteId: string): Promise<void> {
        await this.accounts
            .setCurrentId(siteId)
            .catch((error) => this.logger.error('The current account could not be stored', error));
        if (this.announcedId && this.announcedId !== siteId) {
            // A browser may bring somebody else than the one whose session had ended.
            const left = this.announcedId;
            await this.endSession(left);
            this.announceLogout(left);
        }
        this.announcedId = siteId;
        this.events.trigger(CoreEventsProvider.LOGIN, {}, siteId);
    }

    /** Leaves the current account, which stays stored. */
    async logout(): Promise<void> {
        const siteId = this.currentSite?.getId();
        this.currentSite = undefined;

        if (siteId) {
            // If that cannot be recorded, the next start opens the account again, or asks for its password.
            const leaving = this.accounts
                .clearCurrentId()
                .catch((error) => this.logger.error('The current account could not be left', error));
            await Promise.all([leaving, this.endSession(siteId)]);
        }
        this.announceLogout(siteId);
    }

    /**
     * Loads the account that was current when the app ran last. Works once.
     *
     * @param shownId The one that was on screen here, if any: another tab may have opened that of somebody else since. If it was logged
     * out or deleted there, it does not come back.
     */
    async restoreSession(shownId = ''): Promise<boolean | undefined> {
        if (this.sessionRestored) {
            throw new CoreError();
        }
        this.sessionRestored = true;
        this.inBackground(this.registry.finishRemovals());

        const currentId = await this.accounts.getCurrentId().catch(() => undefined);
        // The user may have been faster, and logged in to a first account.
        if (!currentId || this.currentSite) {
            return undefined;
        }
        this.hasRestoredOther = !!shownId && shownId !== currentId;
        const siteId = this.hasRestoredOther && (await this.getLoggedInSitesIds()).includes(shownId) ? shownId : currentId;
        this.logger.debug(`Restore session in site ${siteId}`);

        return this.loadSite(siteId);
    }

    /** Forgets which account is current, without logging it out. */
    unsetCurrentSite(): void {
        this.currentSite = undefined;
    }

    /** Logging out erases the token. */
    async setSiteLoggedOut(siteId: string, loggedOut: boolean): Promise<void> {
        try {
            await this.registry.setLoggedOut(siteId, loggedOut);
        } finally {
            if (loggedOut) {
                this.events.trigger(CoreEventsProvider.SITE_LOGGED_OUT, {}, siteId);
            }
        }
    }

    /** Stores what a new login of a known user gave, and logs in. */
    async updateSiteToken(siteUrl: string, username: string, token: string, privateToken = ''): Promise<void> {
        const siteId = this.findSiteId(siteUrl, username);
        await this.updateSiteTokenBySiteId(siteId, token, privateToken);
        await this.login(siteId);
    }

    updateSiteTokenBySiteId(siteId: string, token: string, privateToken = ''): Promise<void> {
        return this.registry.setToken(siteId, token, privateToken);
    }

    /** Whether a token that a site gave for a name is that of the account's user: schools give old names to new people. */
    async isTokenOf(siteId: string, siteUrl: string, token: string): Promise<boolean> {
        const known = (await this.getSite(siteId)).getInfo()?.userid;

        return !known || (await this.information.getUserId(siteUrl, token)) === Number(known);
    }

    /**
     * Has an account go with its site to another address, to which the site itself has led. Gives whether the user's session goes on
     * there.
     */
    async followSite(siteId: string, siteUrl: string): Promise<boolean> {
        const site = await this.getSite(siteId);
        const token = site.getToken();
        if (!token || !(await this.isTokenOf(siteId, siteUrl, token))) {
            return false;
        }
        await this.registry.move(siteId, siteUrl);

        return true;
    }

    /** Asks the site again what it is and can do. Only a site that this app cannot use any more makes it fail. */
    async updateSiteInfo(siteId: string): Promise<void> {
        const site = await this.getSite(siteId);
        this.infoAsked.set(siteId, Date.now());
        try {
            const info = await this.information.refresh(site);
            if (info) {
                this.events.trigger(CoreEventsProvider.SITE_UPDATED, { ...info }, siteId);
            } else {
                this.infoAsked.delete(siteId);
            }
        } catch (error) {
            if (error instanceof CoreSiteLoginError) {
                await this.setSiteLoggedOut(siteId, true);
            }
            throw error;
        }
    }

    /** The same, unless that was done just now: at a start, what is done from time to time is mostly due too. */
    async keepSiteInfo(siteId: string): Promise<void> {
        if (Math.abs(Date.now() - (this.infoAsked.get(siteId) ?? 0)) > JUST_NOW) {
            await this.updateSiteInfo(siteId);
        }
    }

    async updateSiteInfoByUrl(siteUrl: string, username: string): Promise<void> {
        await this.updateSiteInfo(this.findSiteId(siteUrl, username));
    }

    // Adding an account

    /** Finds out whether an address is a site, and how to log in there. */
    checkSite(siteUrl: string, protocol?: string): Promise<CoreSiteCheckResult> {
        return this.siteCheck.checkSite(siteUrl, protocol);
    }

    getUserToken(siteUrl: string, username: string, password: string, service?: string): Promise<CoreSiteUserTokenResult> {
        return this.siteCheck.getUserToken(siteUrl, username, password, service);
    }

    /** The web service to ask a site's tokens for. */
    determineService(siteUrl: string): string {
        return this.siteCheck.determineService(siteUrl);
    }

    /**
     * Makes the account that a token belongs to, or renews it.
     *
     * @param login Whether to make it current.
     * @param renewedId The account that it was asked for, whose site may have moved to this address. Somebody else's token does not
     * change it.
     * @return Its id.
     */
    async newSite(
        siteUrl: string,
        token: string,
        privateToken = '',
        login = true,
        oauthId?: number,
        renewedId?: string,
    ): Promise<string> {
        return this.addAccount(await this.readAccount(siteUrl, token, privateToken, oauthId, renewedId), login);
    }

    /** Finds out whose account a token is, and stores nothing. The parameters are those of `newSite`. */
    readAccount(
        siteUrl: string,
        token: string,
        privateToken = '',
        oauthId?: number,
        renewedId?: string,
    ): Promise<CoreStoredSite> {
        return this.information.readAccount(siteUrl, token, privateToken, oauthId, renewedId);
    }

    /** Stores an account that was read, or renews it, and gives its id. */
    async addAccount(account: CoreStoredSite, login = true): Promise<string> {
        const site = await this.registry.store(account);

        if (login) {
            this.currentSite = site;
        }
        this.events.trigger(CoreEventsProvider.SITE_ADDED, { ...account.info }, account.id);
        if (login) {
            await this.login(account.id);
        }

        return account.id;
    }

    /**
     * Fails, after telling the user, when a site needs a newer app.
     *
     * @param siteId The stored account whose site it is, if any: it is logged out then, unless somebody is in the middle of something
     * there. No other account is touched.
     */
    async checkApplication(config?: CoreSitePublicConfig, siteId?: string): Promise<void> {
        if (!config || !this.updateNotice.isNeeded(config)) {
            return;
        }
        if (this.isCurrentSite(siteId) && (await this.updateNotice.mustWait())) {
            return;
        }

        void this.updateNotice.show(config, !!siteId);
        if (siteId) {
            // The token goes first: leaving the current account may reload the app.
            await this.setSiteLoggedOut(siteId, true);
            if (this.isCurrentSite(siteId)) {
                await this.logout();
            }
        }

        throw new CoreCanceledError();
    }

    /** The release number, such as "3.9", with which a release text begins. */
    getReleaseNumber(rawRelease?: string): string {
        return getReleaseNumber(rawRelease);
    }

    /** What a site tells anybody, before a login. */
    getSitePublicConfig(siteUrl: string): Promise<CoreSitePublicConfig> {
        return this.factory.makeSite(undefined, siteUrl).getPublicConfig();
    }

    /** Searches the site finder for at least 3 characters. */
    findSites(search: string): Promise<CoreSiteDirectoryEntry[]> {
        return this.finder.search(search);
    }

    /** The demo account that a text typed as a site's address names. */
    getDemoSiteData(search: string): CoreDemoSite | undefined {
        return this.finder.getDemoSite(search);
    }

    // Tables and presets

    /**
     * Gives every account's database, now and later, the tables of a schema. Whoever gets an account's site or database after
     * this was called finds them there.
     */
    registerSiteSchema(schema: CoreSiteSchema): Promise<void> {
        return this.schemas.register(schema, this.currentSite);
    }

    /** The tables of an account whose rows may be deleted to free space. */
    getSiteTableSchemasToClear(site: CoreSite): string[] {
        return this.schemas.getTablesToClear(site);
    }

    /** The presets to lay over those of a read. */
    getReadingStrategyPreSets(strategy?: CoreSitesReadingStrategy): CoreSiteWSPreSets {
        return getReadingStrategyPreSets(strategy);
    }

    /** Ends the session of an account that is left, where its site wants that. Never fails. */
    private async endSession(siteId: string): Promise<void> {
        try {
            if ((await this.getSite(siteId)).endsOnLeaving()) {
                await this.setSiteLoggedOut(siteId, true);
            }
        } catch (error) {
            // Whoever comes next must not find the account open without a word.
            void CoreDomUtils.instance.showErrorModalDefault(error, 'core.errordevicefull', true);
        }
    }

    private announceLogout(siteId?: string): void {
        this.announcedId = undefined;
        this.events.trigger(CoreEventsProvider.LOGOUT, {}, siteId);
    }

    private askToLogIn(siteId: string, pageName?: string, params?: Record<string, unknown>): false {
        this.events.trigger(CoreEventsProvider.SESSION_EXPIRED, { pageName, params }, siteId);

        return false;
    }

    /** The account that callers mean by what its site information says. */
    private findSiteId(siteUrl: string, username: string): string {
        const info = this.currentSite?.getInfo();

        // A site that moved, or a user who was renamed, keeps the account's first id.
        return info?.siteurl === siteUrl && info.username === username
            ? this.getCurrentSiteId()
            : this.createSiteID(siteUrl, username);
    }

    private inBackground(work: Promise<unknown>): void {
        work.catch((error) => this.logger.debug('Background work ended early', error));
    }
}

export class CoreSites extends makeSingleton(CoreSitesProvider) {}
