import { inject, Service } from '@angular/core';

import type { CoreSite } from '@providers/site';
import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreCourseProvider } from '@core/course/providers/course';
import { CoreFilepoolFiles } from '@providers/filepool/files';
import { CoreSitesProvider } from '@providers/sites';
import { CoreActivityWSOptions } from '@providers/sites/records';
import { CoreUtilsProvider } from '@providers/utils/utils';

export interface AddonModPagePage extends CoreCourseActivityRecord {
    name: string;
    /** HTML. */
    intro?: string;
    /** How the site shows the page, as serialised text. */
    displayoptions?: string;
    /** Seconds; 0 if it is not known. */
    timemodified?: number;
}

/** What `displayoptions` holds. What is missing is shown. */
export interface AddonModPageDisplayOptions {
    printintro?: string | number;
    printlastmodified?: string | number;
}

/** Reads pages: texts that stand alone, with their pictures and films. */
@Service()
export class AddonModPageProvider {
    static readonly COMPONENT = 'bvaModPage';

    private readonly courseProvider = inject(CoreCourseProvider);
    private readonly filepool = inject(CoreFilepoolFiles);
    private readonly sites = inject(CoreSitesProvider);
    private readonly utils = inject(CoreUtilsProvider);
    readonly records = new CoreCourseActivityRecords<AddonModPagePage>({
        type: 'page',
        component: AddonModPageProvider.COMPONENT,
        method: 'mod_page_get_pages_by_courses',
        list: 'pages',
    });

    /** The text of a page is a file. */
    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).canDownloadFiles();
    }

    /** Whether the site tells more of its pages than their courses do. */
    isGetPageWSAvailable(site?: CoreSite): boolean {
        return this.records.isAvailable(site);
    }

    getPageData(courseId: number, moduleId: number, options?: CoreActivityWSOptions): Promise<AddonModPagePage> {
        return this.records.find(courseId, 'coursemodule', moduleId, options);
    }

    invalidatePageData(courseId: number, siteId?: string): Promise<void> {
        return this.records.invalidate(courseId, siteId);
    }

    /** Makes old all that the screen of a page shows. */
    invalidateContent(moduleId: number, courseId: number, siteId = this.sites.getCurrentSiteId()): Promise<void> {
        return this.utils.allPromises([
            this.invalidatePageData(courseId, siteId),
            this.courseProvider.invalidateModule(moduleId, siteId, 'page'),
            this.filepool.invalidateFilesByComponent(siteId, AddonModPageProvider.COMPONENT, moduleId),
        ]);
    }

    /** @param id Of the page, not of its course module. */
    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_page_view_page', { pageid: id }, id, name, siteId);
    }
}
