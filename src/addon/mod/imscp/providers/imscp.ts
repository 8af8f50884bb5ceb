import { inject, Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreCourseContentsEntry, CoreCourseTocNode, readToc } from '@core/activity/classes/table-of-contents';
import { CoreCourseModuleContent } from '@core/course/providers/records';
import { CoreSitesProvider } from '@providers/sites';

/** Reads content packages: pages with a table of contents, made elsewhere. */
@Service()
export class AddonModImscpProvider {
    static readonly COMPONENT = 'bvaModImscp';

    private readonly sites = inject(CoreSitesProvider);
    readonly records = new CoreCourseActivityRecords<CoreCourseActivityRecord>({
        type: 'imscp',
        component: AddonModImscpProvider.COMPONENT,
        method: 'mod_imscp_get_imscps_by_courses',
        list: 'imscps',
    });

    async isPluginEnabled(siteId?: string): Promise<boolean> {
        return (await this.sites.getSite(siteId)).canDownloadFiles();
    }

    /** The pages in their order. Some entries are headings, and have no id. */
    getItems(contents?: CoreCourseModuleContent[]): CoreCourseContentsEntry[] {
        const list = (nodes: CoreCourseTocNode[], depth: number): CoreCourseContentsEntry[] =>
            nodes.flatMap(({ href, title, subitems }) => [{ id: href, title, depth }, ...list(subitems ?? [], depth + 1)]);

        return list(readToc(contents), 0);
    }

    /** @param id Of the package, not of its course module. */
    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_imscp_view_imscp', { imscpid: id }, id, name, siteId);
    }
}
