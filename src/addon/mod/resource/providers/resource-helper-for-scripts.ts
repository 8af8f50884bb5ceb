import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSitesProvider } from '@providers/sites';

/** What scripts of sites find in `AddonModResourceHelperProvider` besides its own operations. */
@Service()
export class AddonModResourceHelperProviderForScripts {
    private readonly sites = inject(CoreSitesProvider);

    isNextcloudFile({ contents, contentsinfo }: CoreCourseModuleData): boolean {
        return (contentsinfo ?? contents?.[0])?.repositorytype === 'nextcloud';
    }

    /** An address for a frame: that of the page on the site, with the key that opens it. */
    async getIframeSrc({ contents }: CoreCourseModuleData): Promise<string> {
        const fileUrl = contents?.[0]?.fileurl;
        if (!fileUrl) {
            throw new CoreError();
        }

        return (await this.sites.getSite()).checkAndFixPluginfileURL(fileUrl);
    }
}
