import { inject, Service } from '@angular/core';

import type { NavController } from '@navigation/nav-controller';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';
import { CoreUrlUtilsProvider } from '@providers/utils/url';
import { makeSingleton } from '@singletons/core.singletons';
import { CoreSitePageAddress, readSiteAddress } from '@singletons/site-address';

/** Opens one kind of address of a site inside the app. */
export interface CoreContentLinksHandler {
    name: string;
    /** Actions of a higher priority come first. */
    priority?: number;
    /** Whether two accounts of one site can differ in what `isEnabled` answers. */
    checkAllUsers?: boolean;
    /** The feature with which a site switches the handler off. */
    featureName?: string;
    pattern?: RegExp;
    /** @param siteIds The accounts that can open the address; never empty. */
    getActions(
        siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
        data?: unknown,
    ): CoreContentLinksAction[] | Promise<CoreContentLinksAction[]>;
    handles(url: string): boolean;
    /** The part of the address that names the site. */
    getSiteUrl(url: string): string | undefined;
    isEnabled?(siteId: string, url: string, params: Record<string, string>, courseId?: number): boolean | Promise<boolean>;
}

export interface CoreContentLinksAction {
    /** Key of the action's text. */
    message?: string;
    icon?: string;
    /** The accounts in which it can run. */
    sites?: string[];
    /** Without an account it runs in the current one; without a stack it opens its page through the main menu. */
    action(siteId?: string, navCtrl?: NavController): void | Promise<void>;
}

/** An action as the delegate gives it, with nothing left open. */
export type CoreContentLinksFullAction = Required<CoreContentLinksAction>;

/** Of longer addresses no page of a site has any. Each handler would look through them, and together they would need minutes. */
const MAX_LENGTH = 8000;

/** Asks the features which of them can open a link. */
@Service()
export class CoreContentLinksDelegate {
    private readonly handlers = new Map<string, CoreContentLinksHandler>();
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreContentLinksDelegate');
    private readonly sitesProvider = inject(CoreSitesProvider);
    private readonly urlUtils = inject(CoreUrlUtilsProvider);

    /** Gives false when a handler of that name is there already. */
    registerHandler(handler: CoreContentLinksHandler): boolean {
        if (this.handlers.has(handler.name)) {
            this.logger.log(`Addon '${handler.name}' already registered`);

            return false;
        }
        this.logger.log(`Registered addon '${handler.name}'`);
        this.handlers.set(handler.name, handler);

        return true;
    }

    /** What can be done with a link, best first. Never fails: a handler that does is left out. */
    async getActionsFor(
        url?: string,
        courseId?: number,
        username?: string,
        data?: unknown,
    ): Promise<CoreContentLinksFullAction[]> {
        if (!url || url.length > MAX_LENGTH) {
            return [];
        }
        const siteIds = await this.sitesProvider.getSiteIdsFromUrl(url, true, username).catch(() => []);
        const site = siteIds.length ? await this.sitesProvider.getSite(siteIds[0]).catch(() => undefined) : undefined;
        const address = readSiteAddress(url, site?.getURL());
        if (!site || address?.kind !== 'page') {
            return [];
        }
        const params = this.urlUtils.extractUrlParams(address.url);
        const groups: { priority: number; actions: CoreContentLinksFullAction[] }[] = [];

        await Promise.allSettled(
            [...this.handlers.values()].map(async (handler) => {
                const sites = isFor(handler, address)
                    ? await this.getEnabledSites(handler, siteIds, address.url, params, courseId)
                    : [];
                const actions = sites.length ? await handler.getActions(sites, address.url, params, courseId, data) : [];
                if (actions?.length) {
                    groups.push({
                        priority: handler.priority ?? 0,
                        actions: actions.map((action) => ({
                            message: action.message || 'core.view',
                            icon: action.icon || 'eye',
                            sites: action.sites?.length ? action.sites : sites,
                            action: (siteId, navCtrl) => action.action(siteId, navCtrl),
                        })),
                    });
                }
            }),
        );

        return groups.sort((a, b) => b.priority - a.priority).flatMap((group) => group.actions);
    }

    /** The address of the site that a link leads into, when some feature knows the link. */
    getSiteUrl(url?: string): string | undefined {
        if (!url || url.length > MAX_LENGTH || readSiteAddress(url)?.kind === 'file') {
            return undefined;
        }

        return [...this.handlers.values()]
            .map((handler) => handler.getSiteUrl(url))
            .find((siteUrl) => {
                const address = siteUrl && readSiteAddress(url, siteUrl);

                return address && address.kind === 'page' && address.url.startsWith(`${siteUrl}/`) && !!address.path;
            });
    }

    private async getEnabledSites(
        handler: CoreContentLinksHandler,
        siteIds: string[],
        url: string,
        params: Record<string, string>,
        courseId?: number,
    ): Promise<string[]> {
        const isEnabled = async (siteId: string): Promise<boolean> => {
            try {
                return (
                    !(handler.featureName && (await this.sitesProvider.isFeatureDisabled(handler.featureName, siteId))) &&
                    ((await handler.isEnabled?.(siteId, url, params, courseId)) ?? true)
                );
            } catch {
                return false;
            }
        };

        if (!handler.checkAllUsers) {
            return siteIds.length && (await isEnabled(siteIds[0])) ? siteIds : [];
        }
        const enabled = await Promise.all(siteIds.map(isEnabled));

        return siteIds.filter((_, index) => enabled[index]);
    }
}

/** Whether a handler knows the page, and not something that is only mentioned behind it. */
function isFor(handler: CoreContentLinksHandler, { url, siteUrl }: CoreSitePageAddress): boolean {
    return handler.handles(url) && [siteUrl, undefined].includes(handler.getSiteUrl(url));
}

export class CoreContentLinks extends makeSingleton(CoreContentLinksDelegate) {}
