import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSitesProvider } from '@providers/sites';

export interface AddonModResourceResource extends CoreCourseActivityRecord {
    /** How the site shows the file: one of the constants `RESOURCELIB_DISPLAY_...`. */
    display?: number | string;
    /** What it tells of the file besides, as serialised text. */
    displayoptions?: string;
}

/** Reads resources: single files, or pages with the files that they need. */
@Service()
export class AddonModResourceProvider {
    static readonly COMPONENT = 'bvaModResource';

    private readonly sites = inject(CoreSitesProvider);
    readonly records = new CoreCourseActivityRecords<AddonModResourceResource>({
        type: 'resource',
        component: AddonModResourceProvider.COMPONENT,
        method: 'mod_resource_get_resources_by_courses',
        list: 'resources',
    });

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).canDownloadFiles();
    }

    /** @param id Of the resource, not of its course module. */
    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_resource_view_resource', { resourceid: id }, id, name, siteId);
    }
}
