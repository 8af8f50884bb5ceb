import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import { makeSingleton } from '@singletons/core.singletons';

const POST = 'core_xapi_statement_post';

/** Tells sites what people have done in interactive content. */
@Service()
export class CoreXAPIProvider {
    private readonly sites = inject(CoreSitesProvider);

    /** Whether a site takes statements; the current one by default. */
    canPostStatementsInSite(site = this.sites.getCurrentSite()): boolean {
        return site?.wsAvailable(POST) ?? false;
    }

    async canPostStatements(siteId?: string): Promise<boolean> {
        return this.canPostStatementsInSite(await this.sites.getSite(siteId));
    }

    /** The address under which a site knows what somebody does in a context: statements name it as their object. */
    async getUrl(contextId: number, type: string, siteId?: string): Promise<string> {
        const site = await this.sites.getSite(siteId);

        return `${site.getURL().replace(/\/$/, '')}/xapi/${type}/${contextId}`;
    }

    /** @param json The statements. */
    async postStatementsOnline(component: string, json: string, siteId?: string): Promise<void> {
        const site = await this.sites.getSite(siteId);
        await site.write(POST, { component, requestjson: json });
    }
}

export class CoreXAPI extends makeSingleton(CoreXAPIProvider) {}
