import { inject, Service } from '@angular/core';

import { CoreSitesProvider } from '@providers/sites';
import type { CoreActivityWSOptions } from '@providers/sites/records';

import { AddonModLtiLauncher } from './launcher';
import { AddonModLtiLti, AddonModLtiParam, AddonModLtiProvider } from './lti';

/** What scripts of sites find in `AddonModLtiProvider` besides its own operations. */
@Service()
export class AddonModLtiProviderForScripts {
    private readonly launcher = inject(AddonModLtiLauncher);
    private readonly lti = inject(AddonModLtiProvider);
    private readonly sites = inject(CoreSitesProvider);

    getLti(courseId: number, cmId: number, options?: CoreActivityWSOptions): Promise<AddonModLtiLti> {
        return this.lti.records.get(courseId, cmId, options);
    }

    invalidateLti(courseId: number): Promise<void> {
        return this.lti.records.invalidate(courseId);
    }

    /** Nothing of it is stored. */
    async invalidateLtiLaunchData(): Promise<void> {}

    async generateLauncher(url: string, params: AddonModLtiParam[]): Promise<string> {
        return this.launcher.generateLauncher(url, params);
    }

    deleteLauncher(): Promise<void> {
        return this.launcher.deleteLauncher();
    }

    async launch(url: string, params: AddonModLtiParam[]): Promise<void> {
        await this.launcher.launch(url, params);
    }

    async isOpenInAppBrowserDisabled(siteId?: string): Promise<boolean> {
        return this.lti.isOpenInAppBrowserDisabledInSite(await this.sites.getSite(siteId));
    }
}
