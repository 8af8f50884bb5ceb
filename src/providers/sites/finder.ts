/*
 * Matches typed text against two sources: the configured sites, filtered here, and an optional
 * directory, which is asked over HTTP. Demo sites are looked up separately, by exact name.
 */
import { inject, Service } from '@angular/core';

import { CoreConfigConstants } from '@configconstants';
import { foldLetters, toLowerCase } from '@providers/utils/text-functions';
import { CoreWSProvider } from '@providers/ws';

import { CoreDemoSite } from '../../config/types';
import { CoreSiteDirectoryEntry } from './records';

/** Finds sites by what people call them. */
@Service()
export class CoreSiteFinder {
    private readonly ws = inject(CoreWSProvider);

    /** Searches the edition's own sites, and its site directory when it has one. */
    async search(text: string): Promise<CoreSiteDirectoryEntry[]> {
        const words = foldLetters(text.trim());
        const { siteurl, sitedirectory } = CoreConfigConstants;
        // One field must hold the whole text: "oak london" misses a site named "Oak" in the city
        // "London". A `siteurl` that is no list gives no matches.
        const ownSites = (Array.isArray(siteurl) ? siteurl : []).filter(({ url, name, title, alias, city }) =>
            [url, name, title, alias, city].some((value) => value && foldLetters(value).includes(words)),
        );
        if (!sitedirectory) {
            return ownSites;
        }

        // If this request fails, the whole search does, own matches included.
        const response = await this.ws.sendHTTPRequest<CoreSiteDirectoryEntry[] | null>(sitedirectory, {
            method: 'get',
            params: { search: toLowerCase(text.trim()) },
        });

        return [...ownSites, ...(Array.isArray(response.body) ? response.body : [])];
    }

    getDemoSite(text: string): CoreDemoSite | undefined {
        const name = text.trim().toLowerCase();

        // Own keys only, or typing "constructor" would return an inherited function.
        return Object.hasOwn(CoreConfigConstants.demo_sites, name) ? CoreConfigConstants.demo_sites[name] : undefined;
    }
}
