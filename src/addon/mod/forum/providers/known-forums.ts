import { inject } from '@angular/core';

import { CoreCourseActivityRecordOptions, CoreCourseActivityRecords } from '@core/activity/classes/activity-records';
import { CoreSitesProvider } from '@providers/sites';

import { AddonModForumData } from './records';

/** What a site knows of forums. It answers their records as a plain list, with a name of its own for the course module. */
export class AddonModKnownForums extends CoreCourseActivityRecords<AddonModForumData> {
    private readonly siteRegistry = inject(CoreSitesProvider);

    constructor(component: string) {
        super({ type: 'forum', component, method: 'mod_forum_get_forums_by_courses', list: '' });
    }

    override async getAll(courseId: number, options: CoreCourseActivityRecordOptions = {}): Promise<AddonModForumData[]> {
        const site = await this.siteRegistry.getSite(options.siteId);
        const forums = await site.read<AddonModForumData[]>(
            'mod_forum_get_forums_by_courses',
            { courseids: [courseId] },
            {
                ...this.getCoursePreSets(courseId, options),
                shape: [{ id: 0, cmid: 0, type: '' }],
            },
        );

        return forums.map((forum) => ({ ...forum, coursemodule: forum.cmid }));
    }
}
