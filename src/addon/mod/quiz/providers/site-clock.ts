import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

/**
 * Tells the time of a site. End times of attempts are the site's, and the clock of a device may be wrong by hours. What an attempt
 * that has just been started says of its beginning shows by how much.
 */
@Service()
export class AddonModQuizClock {
    private readonly sites = inject(CoreSitesProvider);
    /** How far each site's clock is ahead of the device's, in milliseconds. */
    private readonly offsets = new Map<string, number>();

    /** @param time What the site's clock shows now, in seconds. */
    set(time: number, siteId = this.sites.getCurrentSiteId()): void {
        this.offsets.set(siteId, time * 1000 - Date.now());
    }

    /** Whether the site has told its time. If not, it has to be asked before an attempt is taken away. */
    isKnown(siteId = this.sites.getCurrentSiteId()): boolean {
        return this.offsets.has(siteId);
    }

    /** Milliseconds. */
    now(siteId = this.sites.getCurrentSiteId()): number {
        return Date.now() + (this.offsets.get(siteId) ?? 0);
    }
}
