import { Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/course/classes/activity-records';

/** Reads links that stand in a course as activities of their own. */
@Service()
export class AddonModUrlProvider {
    readonly records = new CoreCourseActivityRecords<CoreCourseActivityRecord>({
        type: 'url',
        component: 'bvaModUrl',
        method: 'mod_url_get_urls_by_courses',
        list: 'urls',
    });

    /** @param id Of the link, not of its course module. */
    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_url_view_url', { urlid: id }, id, name, siteId);
    }
}
