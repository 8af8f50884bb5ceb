import { inject, Service } from '@angular/core';

import { CoreSite } from '../site';
import { CoreFeatures } from '@providers/features';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesFactoryProvider } from '@providers/sites-factory';

import { CoreSiteAccounts } from './accounts';
import { CoreLostAccounts } from './lost-accounts';
import { CoreSiteMoves } from './moves';
import { CoreStoredSite } from './records';
import { CoreSiteSchemas } from './schemas';

/** The one site object of each account, made on first use, with all tables in its database. */
@Service()
export class CoreSiteRegistry {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitesProvider');
    private readonly accounts = inject(CoreSiteAccounts);
    private readonly lostAccounts = inject(CoreLostAccounts);
    private readonly moves = inject(CoreSiteMoves);
    private readonly schemas = inject(CoreSiteSchemas);
    private readonly features = inject(CoreFeatures);
    private readonly factory = inject(CoreSitesFactoryProvider);
    /** Those of the accounts that were used since the start, by their ids. */
    readonly sites = new Map<string, CoreSite>();
    /** Look-ups under way, so that no account ever gets two objects. */
    private readonly lookUps = new Map<string, Promise<CoreSite>>();
    private readonly removals = new Map<string, Promise<void>>();

    /** Fails when there is no such account. */
    async get(siteId: string): Promise<CoreSite> {
        const site =
            this.sites.get(siteId) ?? (await this.lookUp(siteId, async () => this.make(await this.accounts.get(siteId))));
        await this.schemas.whenReady(siteId);

        return site;
    }

    /** Stores a new account, or renews one that is there, and gives its object. */
    async store(account: CoreStoredSite): Promise<CoreSite> {
        const { id } = account;
        for (let running; (running = this.lookUps.get(id));) {
            await running.catch(() => undefined);
        }

        const existing = this.sites.get(id);
        if (existing) {
            await this.takeAlong(existing, account.siteUrl);
            await this.accounts.save({ ...account, firstUrl: existing.firstUrl });
            existing.setToken(account.token);
            existing.setPrivateToken(account.privateToken);
            existing.setInfo(account.info);
            existing.setConfig(account.config);
            existing.setOAuthId(account.oauthId);
            existing.setLoggedOut(account.loggedOut);

            return existing;
        }

        return this.lookUp(id, async () => {
            if ((await this.accounts.getRemovedIds()).includes(id)) {
                await this.removeLeftovers(id).catch(() => undefined);
            }
            // Should this not come to its end, the database that it makes goes at the next start.
            await this.accounts.markUnsaved(id);
            const site = await this.make(account);
            await this.accounts.save(account);

            return site;
        });
    }

    /** Logging out erases the token. */
    async setLoggedOut(siteId: string, loggedOut: boolean): Promise<void> {
        const site = await this.get(siteId);
        site.setLoggedOut(loggedOut);
        if (loggedOut) {
            site.setToken('');
        }
        await this.accounts.update(siteId, loggedOut ? { loggedOut, token: '' } : { loggedOut });
    }

    async setToken(siteId: string, token: string, privateToken: string): Promise<void> {
        const site = await this.get(siteId);
        site.setToken(token);
        site.setPrivateToken(privateToken);
        site.setLoggedOut(false);
        await this.accounts.update(siteId, { token, privateToken, loggedOut: false });
    }

    /** Notes that an account's site has another address now, and takes all along that is stored of it. */
    async move(siteId: string, siteUrl: string): Promise<void> {
        const site = await this.get(siteId);
        await this.takeAlong(site, siteUrl);
        await this.accounts.update(siteId, { siteUrl, firstUrl: site.firstUrl });
    }

    /**
     * Deletes an account with its database and files. The account is gone once it is off the lists; what cannot be deleted now
     * is deleted at the next start.
     */
    async remove(siteId: string): Promise<void> {
        const site = await this.get(siteId);
        await this.accounts.remove(siteId);
        this.sites.delete(siteId);
        await this.removeLeftovers(siteId, site).catch(() => undefined);
    }

    /** Finishes deletions that did not come to their end when the app ran before. */
    async finishRemovals(): Promise<void> {
        for (const siteId of await this.accounts.getRemovedIds()) {
            // The user may have added the account again meanwhile.
            if (!this.sites.has(siteId) && !this.lookUps.has(siteId)) {
                await this.removeLeftovers(siteId).catch(() => undefined);
            }
        }
    }

    /** The accounts, in the order in which they are stored, whose site a URL belongs to. */
    async getIdsForUrl(url: string, username?: string): Promise<string[]> {
        const accounts = await this.accounts.getAll();
        const found = accounts.filter(({ id, siteUrl, info }) => {
            // An object without an id opens no database, so that asking for a link does not open those of all accounts.
            const site = this.sites.get(id) ?? this.factory.makeSite(undefined, siteUrl, undefined, info);

            return site.containsUrl(url) && (!username || site.getInfo()?.username === username);
        });
        const depthOf = ({ siteUrl }: CoreStoredSite): number => new URL(siteUrl).pathname.replace(/\/+$/, '').length;
        const lowest = Math.max(...found.map(depthOf));

        return found.filter((account) => depthOf(account) === lowest).map(({ id }) => id);
    }

    private async takeAlong(site: CoreSite, siteUrl: string): Promise<void> {
        // The site itself may have told the object already.
        const { siteUrl: from } = await this.accounts.get(site.getId());
        if (from !== siteUrl) {
            if (!site.firstUrl && !(await this.moves.hasFilesOf(site, from, siteUrl))) {
                // Noted first: the rewriting may be stopped, and takes away what tells this.
                site.firstUrl = from;
                await this.accounts.update(site.getId(), { firstUrl: from });
            }
            await this.moves.rewrite(site, from, siteUrl);
            site.firstUrl ??= siteUrl;
        }
        site.siteUrl = siteUrl;
    }

    private lookUp(siteId: string, find: () => Promise<CoreSite>): Promise<CoreSite> {
        const running = this.lookUps.get(siteId);
        if (running) {
            return running;
        }

        const lookUp = find()
            .then((site) => {
                this.sites.set(siteId, site);

                return site;
            })
            .finally(() => this.lookUps.delete(siteId));
        this.lookUps.set(siteId, lookUp);

        return lookUp;
    }

    private async make(account: CoreStoredSite): Promise<CoreSite> {
        const { id, siteUrl, token, info, privateToken, config, loggedOut, oauthId, firstUrl } = account;
        const site = this.factory.makeSite(id, siteUrl, token, info, privateToken, config, loggedOut);
        site.setOAuthId(oauthId);
        site.firstUrl = firstUrl;
        // They have tables in its database, and follow its login.
        await this.features.load();
        await this.schemas.migrate(site);
        this.lostAccounts
            .noteIdentity(site.getDb(), account)
            .catch((error) => this.logger.error(`The database of ${id} does not tell whose it is`, error));

        return site;
    }

    private removeLeftovers(siteId: string, site = this.factory.makeSite(siteId, '')): Promise<void> {
        const running = this.removals.get(siteId);
        if (running) {
            return running;
        }

        const removal = (async () => {
            this.schemas.forget(siteId);
            await site.deleteDB();
            await site.deleteFolder();
            await this.accounts.forgetRemoved(siteId);
        })()
            .catch((error) => {
                this.logger.error(`The data of ${siteId} could not be deleted yet`, error);
                throw error;
            })
            .finally(() => this.removals.delete(siteId));
        this.removals.set(siteId, removal);

        return removal;
    }
}
