import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/course/classes/activity-records';
import { CoreCourseModuleData } from '@core/course/providers/records';
import { CoreFileProvider } from '@providers/file';
import { CoreSitesProvider } from '@providers/sites';
import { CoreMimetypeUtilsProvider } from '@providers/utils/mimetype';

export interface AddonModResourceResource extends CoreCourseActivityRecord {
    /** How the site shows the file: one of the constants `RESOURCELIB_DISPLAY_...`. */
    display?: number | string;
}

/** Reads resources: single files, or pages with the files that they need. */
@Service()
export class AddonModResourceProvider {
    private readonly files = inject(CoreFileProvider);
    private readonly mimetypes = inject(CoreMimetypeUtilsProvider);
    private readonly sites = inject(CoreSitesProvider);
    readonly records = new CoreCourseActivityRecords<AddonModResourceResource>({
        type: 'resource',
        component: 'bvaModResource',
        method: 'mod_resource_get_resources_by_courses',
        list: 'resources',
    });

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).canDownloadFiles();
    }

    /** Whether the main file is a page, which plays with the files around it. */
    isDisplayedInIframe({ contents, contentsinfo }: CoreCourseModuleData): boolean {
        const mimetype = contentsinfo
            ? contentsinfo.mimetypes?.[0]
            : this.mimetypes.getMimeType(this.mimetypes.getFileExtension(contents?.[0]?.filename ?? ''));

        return this.files.isAvailable() && (mimetype === 'text/html' || mimetype === 'application/xhtml+xml');
    }

    /** @param id Of the resource, not of its course module. */
    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_resource_view_resource', { resourceid: id }, id, name, siteId);
    }
}
