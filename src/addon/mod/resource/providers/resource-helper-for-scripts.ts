import { inject, Service } from '@angular/core';

import { CoreError } from '@classes/error';
import { CoreCoursePackagePages, getContentPath } from '@core/activity/providers/package-pages';
import type { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreSitesProvider } from '@providers/sites';

/** What scripts of sites find in `AddonModResourceHelperProvider` besides its own operations. */
@Service()
export class AddonModResourceHelperProviderForScripts {
    private readonly pages = inject(CoreCoursePackagePages);
    private readonly sites = inject(CoreSitesProvider);

    isNextcloudFile({ contents, contentsinfo }: CoreCourseModuleData): boolean {
        return (contentsinfo ?? contents?.[0])?.repositorytype === 'nextcloud';
    }

    /** An address for a frame: on the device, or else on the site. */
    async getIframeSrc(module: CoreCourseModuleData): Promise<string> {
        const [file] = module.contents ?? [];
        if (!file) {
            throw new CoreError();
        }

        return this.pages.getAddress(module, getContentPath(file), this.sites.getCurrentSiteId());
    }
}
