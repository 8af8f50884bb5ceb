import { inject, Service } from '@angular/core';
import { TranslateService } from '@ngx-translate/core';

import { CoreSite, CoreSiteInfo } from '../site';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesFactoryProvider } from '@providers/sites-factory';
import { CoreWSError } from '@providers/ws';

import { CoreSiteAccounts } from './accounts';
import { createSiteID, isSameSite, withOwnAddress } from './identity';
import { CoreStoredSite } from './records';
import { CoreSiteRegistry } from './registry';
import { CoreSiteVersionOutcome, CoreSiteVersions } from './versions';

/** Asks sites what they are and can do, and keeps that with their accounts. */
@Service()
export class CoreSiteInformation {
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSitesProvider');
    private readonly accounts = inject(CoreSiteAccounts);
    private readonly registry = inject(CoreSiteRegistry);
    private readonly factory = inject(CoreSitesFactoryProvider);
    private readonly translate = inject(TranslateService);
    private readonly versions = inject(CoreSiteVersions);

    /** All that makes up the account of a token. Stores nothing. */
    async readAccount(
        siteUrl: string,
        token: string,
        privateToken: string,
        oauthId?: number,
        renewedId?: string,
    ): Promise<CoreStoredSite> {
        const candidate = this.factory.makeSite(undefined, siteUrl, token, undefined, privateToken);
        const info = withOwnAddress(await this.fetchFirstInfo(candidate), siteUrl);
        this.versions.require(info);
        candidate.setInfo(info);

        const id = await this.findId(info, siteUrl, renewedId);
        const known = await this.registry.get(id).catch(() => undefined);
        // Not every site has settings for the app.
        const config = candidate.wsAvailable('tool_mobile_get_config')
            ? await candidate.getConfig(undefined, true).catch((error) => {
                  if (!known) {
                      throw error;
                  }

                  return known.getStoredConfig();
              })
            : {};

        return { id, siteUrl, token, privateToken, info, config, oauthId, loggedOut: false };
    }

    /** Whose token it is, by the user's id on the site. */
    async getUserId(siteUrl: string, token: string): Promise<number> {
        return Number((await this.fetchFirstInfo(this.factory.makeSite(undefined, siteUrl, token))).userid);
    }

    /**
     * Brings what is known of an account's site up to date. Gives nothing when the site does not answer; fails when this app
     * cannot use the site any more.
     */
    async refresh(site: CoreSite): Promise<CoreSiteInfo | undefined> {
        // Without a token the site would only say that the session has ended.
        const answer = site.isLoggedOut() ? undefined : await site.fetchSiteInfo().catch(() => undefined);
        if (!answer) {
            return undefined;
        }

        const info = withOwnAddress(answer, site.getURL());
        site.setInfo(info);
        this.versions.require(info);

        const config = await site.getConfig(undefined, true).catch(() => undefined);
        if (config) {
            site.setConfig(config);
        }
        await this.accounts
            .update(site.getId(), { info, config, loggedOut: site.isLoggedOut() })
            .catch((error) => this.logger.error('The site information could not be stored', error));

        return info;
    }

    /**
     * An account belongs to the user's id on the site: people are given other names, and their old ones go to others, who must not find
     * the work of somebody else.
     */
    private async findId(info: CoreSiteInfo, siteUrl: string, renewedId?: string): Promise<string> {
        const id = createSiteID(info.siteurl, info.username);
        const accounts = await this.accounts.getAll();
        const namesake = accounts.find((account) => account.id === id);
        this.refuseImpostor(namesake?.info, info);

        const own = accounts.filter(
            (account) => (account.id === renewedId || isSameSite(account.siteUrl, siteUrl)) && isSameUser(account.info, info),
        );
        if (own.length) {
            return (own.find(({ id: known }) => known === renewedId) ?? own.find((account) => account === namesake) ?? own[0]).id;
        }

        return namesake?.info ? createSiteID(info.siteurl, `${info.username} ${info.userid}`) : id;
    }

    /**
     * The id joins address and name without a border, so "school.co" could take over an account of "school.com" with a name that
     * begins with "m".
     */
    private refuseImpostor(known: CoreSiteInfo | undefined, info: CoreSiteInfo): void {
        const isSameText = known && known.siteurl + known.username === info.siteurl + info.username;
        if (isSameText && known.siteurl !== info.siteurl) {
            throw CoreWSError.refused(this.translate.instant('core.unexpectederror'));
        }
    }

    private async fetchFirstInfo(candidate: CoreSite): Promise<CoreSiteInfo> {
        try {
            return await candidate.fetchSiteInfo();
        } catch (error) {
            throw (error as CoreWSError).errorcode === 'invaliddevice'
                ? this.versions.getError(CoreSiteVersionOutcome.vantorApp)
                : error;
        }
    }
}

/** A site that was set up anew gives the ids to other people, of whom nothing is as it was. */
function isSameUser(known: CoreSiteInfo | undefined, info: CoreSiteInfo): boolean {
    return (
        Number(known?.userid) === Number(info.userid) &&
        (['username', 'fullname', 'userprivateaccesskey'] as const).some((name) => !!info[name] && known?.[name] === info[name])
    );
}
