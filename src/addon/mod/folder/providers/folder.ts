import { Service } from '@angular/core';

import { CoreCourseActivityRecord, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';

/** Reads folders: files that a teacher shares, in a tree. */
@Service()
export class AddonModFolderProvider {
    static readonly COMPONENT = 'bvaModFolder';

    readonly records = new CoreCourseActivityRecords<CoreCourseActivityRecord>({
        type: 'folder',
        component: AddonModFolderProvider.COMPONENT,
        method: 'mod_folder_get_folders_by_courses',
        list: 'folders',
    });

    /** @param id Of the folder, not of its course module. */
    logView(id: number, name?: string, siteId?: string): Promise<void> {
        return this.records.logView('mod_folder_view_folder', { folderid: id }, id, name, siteId);
    }
}
