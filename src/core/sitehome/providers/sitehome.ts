import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreLoggerProvider } from '@providers/logger';
import { CoreSitesProvider } from '@providers/sites';

import { CoreSiteHomeForum, CoreSiteHomeForums } from './news';

/** Whether a site has a front page for the app, and what is new there. */
@Service()
export class CoreSiteHomeProvider {
    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly forumProvider = inject(CoreSiteHomeForums);
    private readonly logger = inject(CoreLoggerProvider).getInstance('CoreSiteHomeProvider');
    private readonly sites = inject(CoreSitesProvider);

    /** Fails when there is none. */
    async getNewsForum(siteHomeId: number): Promise<CoreSiteHomeForum> {
        const forum = (await this.forumProvider.getCourseForums(siteHomeId)).find(({ type }) => type === 'news');
        if (!forum) {
            throw new CoreError();
        }

        return forum;
    }

    invalidateNewsForum(siteHomeId: number): Promise<void> {
        return this.forumProvider.invalidateForumData(siteHomeId);
    }

    /** Never fails. */
    async isAvailable(siteId?: string): Promise<boolean> {
        try {
            const site = await this.sites.getSite(siteId);
            if (this.isDisabledInSite(site)) {
                return false;
            }
            this.logger.debug('Using WS call to check if site home is available.');
            try {
                const sections = await this.courseProvider.getSections(site.getSiteHomeId(), false, true, {}, site.getId());
                if (sections.some(({ summary, modules }) => !!summary || modules?.length > 0)) {
                    return true;
                }
            } catch {
                // What the front page is set to show still tells.
            }

            return !!site.getStoredConfig('frontpageloggedin');
        } catch {
            return false;
        }
    }

    isDisabledInSite(site = this.sites.getCurrentSite()): boolean {
        return site?.isFeatureDisabled('CoreMainMenuDelegate_CoreSiteHome') ?? false;
    }
}
