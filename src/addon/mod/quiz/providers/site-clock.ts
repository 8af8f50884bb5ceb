import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';

const SETTING = 'AddonModQuizClock';

/**
 * Tells the time of a site. End times of attempts are the site's, and the clock of a device may be wrong by hours. What an attempt
 * that has just been started says of its beginning shows by how much.
 */
@Service()
export class AddonModQuizClock {
    private readonly sites = inject(CoreSitesProvider);
    /** How far each site's clock is ahead of the device's, in milliseconds. */
    private readonly offsets = new Map<string, number>();
    /** What it was when the app last ran. The clock of the device may have been set since. */
    private readonly earlierOffsets = new Map<string, number>();

    /** @param time What the site's clock shows now, in seconds. */
    set(time: number, siteId = this.sites.getCurrentSiteId()): void {
        const offset = time * 1000 - Date.now();
        this.offsets.set(siteId, offset);
        void this.sites
            .getSite(siteId)
            .then((site) => site.setLocalSiteConfig(SETTING, offset))
            .catch(() => undefined);
    }

    /** Recalls what the site told before the app was started anew. Never fails. */
    async recall(siteId = this.sites.getCurrentSiteId()): Promise<void> {
        if (!this.isKnown(siteId)) {
            const site = await this.sites.getSite(siteId);
            this.earlierOffsets.set(siteId, Number(await site.getLocalSiteConfig(SETTING, 0).catch(() => 0)));
        }
    }

    /** Whether the site has told its time. If not, it has to be asked before an attempt is taken away. */
    isKnown(siteId = this.sites.getCurrentSiteId()): boolean {
        return this.offsets.has(siteId);
    }

    /** Milliseconds. */
    now(siteId = this.sites.getCurrentSiteId()): number {
        return Date.now() + (this.offsets.get(siteId) ?? this.earlierOffsets.get(siteId) ?? 0);
    }
}
